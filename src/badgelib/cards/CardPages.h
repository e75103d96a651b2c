#pragma once

#include "badgelib/cards/CardLayout.h"
#include "database/Row.h"
#include "reports/windows/PageJob.h"

// From a layout and a user to what is drawn, the same for designer, preview and paper.

inline const QString kPhotoField = "PICTURE";

// The room that the item takes for this user: one that sizes itself follows its text or its picture.
QRectF shownPlace(const CardItem& item, const Row& user, const QRectF& card);

Page cardPage(const CardLayout& layout, int side, const Row& user);

// Front and back, at true size.
PageJob cardJob(const CardLayout& layout, const Row& user, const QString& title);
