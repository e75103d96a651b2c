#pragma once

#include "base/CardFormats.h"
#include "database/Row.h"

// The card of a user on a panel with a memory module, as the fields RAWCARDDATA, SITECODE and CARDNO. The panel is its
// row of DROVA. What is no card of that panel is a UserRefusal.

inline const QString kUndefinedNumber = "<undefined>";

Row cardOfNumbers(const Row& panel, const QString& siteCode, const QString& cardNumber);  // both empty: no card
Row cardOfRawData(const Row& panel, const QString& typed);                                // empty or zeros: no card

bool takesNumbers(const Row& panel);  // the layout of its format is known
QString rawDataOf(const Row& card);   // empty: there is no card
std::optional<CardNumber> numbersOf(const Row& card);
bool isSameCard(const Row& card, const Row& other);  // a panel without a module knows its numbers alone
