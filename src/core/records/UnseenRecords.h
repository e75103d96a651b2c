#pragma once

#include "core/records/RecordTypes.h"

class Row;
class TMyDatabase;

// What a panel holds of a record type is unknown here until it was uploaded, or cleared for a download of all: such a
// download would delete it unseen. The types that are unknown stand in the panel's record, in the field UNSEEN.

// Of a panel that was just added, and of one that is a copy: its programming was copied to go there, but the system's
// users are others than its own.
QString unseenAtFirst();
QString unseenInCopy(const Row& source);

bool isUnseen(const Row& panel, RecordType type);
void markSeen(TMyDatabase& database, int system, int panel, RecordType type);

// Settings that every panel has, and that opening an editor fills in here. Such a row has no TAG until it is uploaded,
// saved or downloaded, and that tells of each what UNSEEN tells of all records of a type.
inline constexpr const char* kFilledInTables[] = {"SYSOPT", "COMMDEVICE", "COMMPATH"};
bool isFilledIn(RecordType type);

// Doors, lifts and macros are read for each of their controllers, so that no upload is one of all.
bool belongsToControllers(RecordType type);
