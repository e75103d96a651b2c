#pragma once

#include "core/records/RecordTypes.h"

class Row;
class TMyDatabase;

// What a panel holds of a record type is unknown here until that was uploaded, or cleared for a download of all. Such a
// download would delete it unseen. The unknown types stand in the panel's record, in the field UNSEEN.

QString unseenAtFirst();              // of a panel that was just added
inline const QString kAllSeen = "|";  // an empty text would be stored as nothing, and that says that nobody knows

// A panel's users become unknown when they may be others than those of its system: by a copy, an import or a restore,
// while another system with the same panels is live, and when somebody changes them at the panel itself.
QString unseenWithUsers(const Row& panel);                                       // UNSEEN with the users added
void forgetUsersOfPanels(TMyDatabase& database, int system = 0, int panel = 0);  // 0: all there are
// Where a repair has lost some of a table's records, which the panels still have.
void forgetRecordsOfPanels(TMyDatabase& database, const QString& table);
// For the panels of a site that is older than the field. All have timers: where these are missing here, so may be
// whatever else is.
void forgetNeverUploaded(TMyDatabase& database);

bool isUnseen(const Row& panel, RecordType type);
bool wasUploaded(const Row& panel, RecordType type);  // neither is sure for a site that is older than the field
// Whether a download of this record may replace what nobody has seen here. An empty row: of one that isn't stored.
bool mayHoldUnseen(const Row& panel, RecordType type, const Row& record);
// Whether only its users are unseen, as after a restore: the panel may hold newer programming than the database.
bool mayBeRestored(const Row& panel);
void markSeen(TMyDatabase& database, int system, int panel, RecordType type);

// Settings that every panel has, and that opening an editor fills in here. Such a row has no TAG until it is uploaded,
// saved or downloaded, and that tells of each what UNSEEN tells of all records of a type.
inline constexpr const char* kFilledInTables[] = {"SYSOPT", "COMMDEVICE", "COMMPATH"};
bool isFilledIn(const QString& table);
bool isFilledIn(RecordType type);

// Doors, lifts and macros are read for each of their controllers, so that no upload is one of all.
bool belongsToControllers(RecordType type);
