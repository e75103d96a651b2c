#pragma once

#include <QMap>

#include "database/longwork/LongJob.h"

// The work of the pack program, for the thread of a long job on the alias. A database on a server, one that is missing
// and one of another version are refused.
namespace TPack {

using Sizes = QMap<QString, qint64>;  // bytes of each table with its indexes

Sizes measure(LongJob::Worker& worker, const DatabaseAlias& alias);

// Packs the file, which only works as a whole, and tells its size before and after. Until the packed copy has taken the
// old file's place it can be cancelled. `copying` is told where that copy grows.
struct Packed {
  qint64 before = 0, after = 0;
};
Packed Execute(LongJob::Worker& worker, const DatabaseAlias& alias,
               const std::function<void(const QString& copy)>& copying);

}  // namespace TPack
