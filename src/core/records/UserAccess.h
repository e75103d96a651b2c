#pragma once

#include <optional>

#include "core/records/PanelModel.h"
#include "database/Row.h"

// Who is let in, and when. Rules on rows, for the codec, the downloads and the editor alike.

// STATUS of a user, which is stored as a digit.
enum class UserStatus { Active = 1, Void, Lost, Expired };
UserStatus statusOf(const Row& user);
QString statusText(UserStatus status);  // as stored

// STATUS of a card.
enum class CardStatus { Undefined, Active, InValid, Disabled, ReAssigned, Void, Lost, Expired };
QString cardStatusName(CardStatus status);

inline constexpr int kActiveCard = 0;          // RECTYPE of the card that a panel gets
inline constexpr int kLastUserWithPin = 1000;  // in panels without a memory module

QString fullNameOf(const Row& user);

// Invalid when the user has no such date.
QDateTime startOf(const Row& user);
QDateTime endOf(const Row& user);

// Panels that know his dates keep him out after his end, and he stays Active here.
bool hasEnded(const Row& user, UserStatus status = UserStatus::Active);

// Whether a panel itself keeps users out before their start and after their end. The system must want that, and only
// the long record of newer panels has room for it. Other panels are sent the user anew at these times.
bool isToldPeriod(const std::optional<Row>& system, PanelModel model, bool hasMemoryModule);

// Whether a user goes to a panel with his groups. The card is his row for that panel, if he has one.
bool getsGroups(const Row& user, const std::optional<Row>& card, bool panelIsToldPeriod, const QDateTime& now);

// Void or Lost. He stays so when his start comes, and at his end too: once Expired, new dates would let him in again.
bool isShutOut(const Row& user);

// The data of downloads that send the user as he is by then, or delete him if he is gone. Where he has lost a right he
// is sent once ahead of the transfers. A change that its panel has missed is sent once more.
inline const QString kAhead = "Ahead", kMissedChange = "Missed";

// The data of an upload of one user who was deleted at the panel itself. If he isn't there, he isn't let in there.
inline const QString kDeletedAtPanel = "Deleted";
