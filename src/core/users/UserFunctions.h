#pragma once

#include <functional>
#include <map>

#include "database/Row.h"

class TMyDatabase;

// What keeps USERSCARDS in step with users and panels. It needs a database and no running site, so that the maintenance
// programs can use it too.

inline constexpr int kNobody = -1;
inline constexpr int kLastUser = 65'535;

// Another user who has this card on the panel. One that was re-assigned is no longer his, nor is one of a removed panel
// that had the same number.
int FindUserByRawCardData(TMyDatabase& database, int system, const QString& rawCardData, int user, int panel);
// "On Drovanteer 2 this card belongs to user 7 (Nora Berg)"
QString ownerOfCard(TMyDatabase& database, int system, int owner, int panel);
// The same of whoever else gets in with it, on whichever panel that is; empty: nobody.
QString otherOwnerOfCard(TMyDatabase& database, int system, const QString& rawCardData, int user);

// Whether the panel, a row of DROVA, is sent this stored PIN for both the user and another one.
bool isPinTaken(TMyDatabase& database, const Row& panel, const QString& storedPin, int user);
bool doesPinReach(const Row& panel, int user);

// A panel, whose row has the memory module by now, is sent the PINs of all users from then on. Those that it wasn't
// sent before become the users' own; nobody gets one that another has there. It gives the users who are left without.
// Cards that were their users' numbers have the panel's site code, also where it has changed since they were stored.
QList<int> takeCardsIntoModule(TMyDatabase& database, const Row& panel);

int GetNextCardId(TMyDatabase& database, int system, int user);          // among the user's own
QString GetPanelSiteCode(TMyDatabase& database, int system, int panel);  // "0" when it has none
QString siteCodeOfCards(TMyDatabase& database, const Row& panel);        // the same without leading zeros

// Their cards become void, and replace those that were voided earlier under the same panel number. A panel that is just
// being made doesn't count as removed.
void MarkCardsOfRemovedPanels(TMyDatabase& database, int system, int firstUser = 1, int lastUser = kLastUser);

// Gives the users first to last what they lack on a panel where they have groups, and whose row of DROVA need not be
// stored yet: the card of their number under the panel's site code, and their PIN. What a row holds stays, and a card
// that was taken away doesn't come back.
void BuildUserCards(TMyDatabase& database, const Row& panel, int first = 1, int last = kLastUser);

// The same for many panels of a system, in one pass over its users.
struct PanelWithCards {
  Row record;  // of DROVA
  QString siteCode;
};
std::map<int, PanelWithCards> panelsWithCards(TMyDatabase& database, const Rows& panels);  // by number
// The users first to last whose card BuildUserCards would make or change, by panel.
std::map<int, QList<int>> usersLackingCards(TMyDatabase& database, const std::map<int, PanelWithCards>& panels,
                                            int first, int last);
// Gives the system's users a card on each panel where they have groups and no card. These are numbered on from the
// system's highest. `progress` may throw: what is stored by then stays.
void AddMissingUserCards(TMyDatabase& database, int system, const std::function<void(int done, int total)>& progress);

QString PinCardNumber(int user);  // four digits that follow from the number alone
