#pragma once

#include <QVariantList>
#include <optional>

#include "core/records/RecordTypes.h"

class TMyDatabase;

// The lowest number in the range that no record has as its last key field, below the given first ones. The numbers of
// the gap are passed over. Nothing when all are used.
std::optional<int> firstFreeNumber(TMyDatabase& database, const QString& table, const QVariantList& prefix,
                                   NumberRange range, NumberRange gap = {0, -1});
