#pragma once

#include <QString>
#include <optional>
#include <set>
#include <span>

#include "core/records/RecordTypes.h"

struct TDataModule1;

// The panels in use, or the one that is meant, of which this table has nothing. A download of all its records would
// delete what they hold and put nothing in its place. Records up to the given number don't count.
std::set<int> panelsWithoutRecords(TDataModule1& site, const QString& table, int panel = 0, int fixed = -1);

// Whether any above the given number were made here. Those that an upload has brought have a TAG.
bool hasOwnRecords(TDataModule1& site, const QString& table, int panel, int fixed);

// The panels in use for which an editor has merely filled in settings, among these numbers: such a row has no TAG until
// it is uploaded, saved or downloaded. So has one that was copied from another panel.
std::set<int> panelsWithDefaults(TDataModule1& site, const QString& table, std::optional<NumberRange> numbers = {});

// The panels in use, or the one that is meant, that have records of these types which were never uploaded.
std::set<int> panelsWithUnseen(TDataModule1& site, std::span<const RecordType> types, int panel = 0);

// Those, and the panels from which such records are still to be uploaded: the installer may have changed them. A
// download of all that is queued behind the upload would undo that.
std::set<int> panelsToUploadFirst(TDataModule1& site, std::span<const RecordType> types, int panel = 0);
