/*
 * Verifies or repairs the tables of one database on the thread of a long job, and tells what
 * happens through signals. run() first checks that the database may be worked on, then empties the
 * command queue or goes through the batch. A repair treats each table by itself, and afterwards
 * copies the database into a new file if needsRenewal_ was set on the way. suspects_ gathers the
 * tables to verify again at the end; losses_ feeds the report, and unlogged_ holds the losses that
 * still have to reach the event log.
 */
#include "tools/tablerepair/TableRepair.h"

#include <QScopeGuard>

#include "core/site/Marks.h"
#include "core/site/NoShell.h"
#include "core/site/Session.h"
#include "core/site/queue/CommandQueue.h"
#include "core/work/RepairReport.h"
#include "core/work/transfers/LostTimedCommands.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "database/repair/ReplaceDatabase.h"
#include "database/repair/TableCheck.h"
#include "tools/common/FileDamage.h"

namespace {

using Kind = DatabaseError::Kind;

// Rebuilding a table isn't enough at these levels: both make repairTable() ask for a new file, and
// the higher one also skips the index check.
constexpr int kDamagedPages = 2, kDamagedFile = 4;
const QString kWholeFile = "(file)";
const QString kMarkOfLoss = "RepairLoss";  // of a table that was rebuilt, until the whole repair is done

QString verifyStatus(int level) {
  return "Verifying Status          : " + (level == 0 ? "Table OK" : QString("Table Damaged (Level %1)").arg(level));
}

// A loss without a count is an unknown number; a count of 3 gives "3 records were lost".
QString lossText(const LostRecords& loss) {
  const QString count = !loss.count       ? "An unknown number of records was"
                        : loss.count == 1 ? "1 record was"
                                          : QString("%1 records were").arg(*loss.count);
  return count + " lost";
}

}  // namespace

TableRepair::TableRepair(LongJob::Worker& worker, const DatabaseAlias& alias)
    : TUtilityVerReb(alias), worker_(worker), alias_(alias), IdxUtl1(alias) {}

void TableRepair::run(Task task, const QStringList& batch) {
  // Before the guard below, so that a refusal leaves by its exception without a report.
  requireDatabase(task != Task::VerifyOnly);
  if (task == Task::ClearCommandQueue) return clearCommandQueue();
  batch_ = batch;
  batch_.sort(Qt::CaseInsensitive);
  // Runs when an exception leaves run(), and still delivers what was gathered, with a line saying
  // that the work is incomplete.
  auto unfinished = qScopeGuard([this] {
    findings_.push_back({kWholeFile, "The work was not finished"});
    emit found(report());
  });
  if (task == Task::VerifyOnly)
    verifyOnly();
  else
    repair(task);
  // Before the regular report, or found() would be emitted twice.
  unfinished.dismiss();
  emit found(report());
}

void TableRepair::requireDatabase(bool toWrite) {
  if (!databaseExists(alias_)) throw DatabaseError(Kind::Other, "There is no database " + alias_.database);
  const DatabaseVersion version = checkDatabaseVersion(alias_);
  // A newer database is refused even for verifying. An older one is accepted, but isOlder_ then
  // limits what is compared, stored and logged.
  if (version.age == DatabaseVersion::Age::Newer) throw DatabaseError(Kind::Other, version.refusal());
  isOlder_ = version.age == DatabaseVersion::Age::Older;
  if (toWrite) requireAlone(alias_);
}

void TableRepair::clearCommandQueue() {
  TMyDatabase& database = worker_.database();
  NoShell shell;
  const Session session;
  CommandQueue queue(database, shell, session);
  // The lost commands and the emptied queues are committed together, and success is logged only
  // after that.
  Transaction transaction(database);
  markTimedCommandsLostAtRest(database);  // first, since what still waits tells which panels were away
  for (const Row& row : database.select("CMDQUE", R"(SELECT DISTINCT "SYSTEMNO" FROM "CMDQUE")"))
    queue.removeAll(row.integer("SYSTEMNO"));
  transaction.commit();
  emit logged("The command queue is empty.");
  emit logged("Download all users to all Drovanteers: those that weren't told yet still let in lost cards.");
}

void TableRepair::verifyOnly() {
  emit logged("STARTING VERIFY ONLY PROCESSING OF THE BATCH");
  forEachTable([this] {
    emit logged("Verifying Table           :" + table_.name);
    attempt(table_.name, [this] {
      if (!isOutdated()) emit logged(verifyStatus(TUtilityVerReb.Verify()));
    });
  });
  // The result isn't needed, as hasFileDamage() adds its findings itself. The file is checked only
  // after a full batch that found nothing.
  if (batch_.size() == qsizetype(Schema::instance().tables().size()) && report().empty()) hasFileDamage();
  emit logged("VERIFY ONLY PROCESSING - COMPLETE");
}

void TableRepair::repair(Task task) {
  if (task == Task::RebuildOnly) emit logged("STARTING REBUILD ONLY PROCESSING OF THE BATCH");
  TUtilityVerReb.AlwaysRebuild = task == Task::AlwaysRebuild;
  // Losses that an interrupted repair left behind join this report. Failing to read them must not
  // stop the repair.
  attempt(kWholeFile, [this] { readStoredLosses(); });
  forEachTable([&] {
    if (!attempt(table_.name, [&] { repairTable(task); })) suspects_.insert(table_.name);
  });
  // Pages that belong to no table, and those of a table that was set aside, aren't seen by the tables' checks.
  const bool isAll = batch_.size() == qsizetype(Schema::instance().tables().size());
  // Skipped when a new file is needed anyway. With 3 of 40 tables checked and all of them sound,
  // the file isn't examined; one rebuilt table among them is enough to have it done.
  if (!needsRenewal_ && (isAll || !suspects_.empty())) needsRenewal_ = hasFileDamage();
  // Without a renewal the remaining losses are logged here; with one, renew() logs them into the
  // new file. If the renewal fails, they go into the log of the present file, and the marks stay
  // for the next repair.
  if (!needsRenewal_)
    attempt(kWholeFile, [this] { logRemaining(worker_.database(), {}); });
  else if (!attempt(kWholeFile, [this] { renew(); }) && !unlogged_.empty())
    attempt(kWholeFile, [this] { logInEvents(worker_.database(), {.losses = unlogged_}); });
  verifyAgain();
}

void TableRepair::repairTable(Task task) {
  if (isOutdated()) return;
  bool wasRebuilt = false;
  // Ends the connection when the method returns or throws; the connected function refers to a
  // local variable.
  const QObject meanwhile;
  connect(&TUtilityVerReb, &TTUtility::rebuilt, &meanwhile, [&] { wasRebuilt = true; });
  std::optional<LostRecords> loss;
  bool isStored = true;
  // Called by the utility with the count, or without one if it isn't known. The loss is stored at
  // once, and kept for later logging if that can't be done yet.
  TUtilityVerReb.noteLoss = [&](TMyDatabase& database, std::optional<int> count) {
    loss = {table_.name, count};
    isStored = storeLoss(database, *loss);
  };
  if (task == Task::RebuildOnly) {
    emit logged("Rebuilding " + table_.name);
    TUtilityVerReb.Rebuild();
  } else {
    TUtilityVerReb.VerifyAndRebuild();
  }
  const int level = TUtilityVerReb.ErrorLevel();
  // A table that was rebuilt is verified again even at level 0, for example after AlwaysRebuild on
  // a sound one.
  if (level > 0 || wasRebuilt) suspects_.insert(table_.name);
  needsRenewal_ |= level == kDamagedPages || level == kDamagedFile;
  if (loss) losses_.push_back(*loss);
  // isStored turns false only after noteLoss has set loss, so there is a value to read.
  if (!isStored) unlogged_.push_back(*loss);
  if (level != kDamagedFile) checkIndexes();
}

void TableRepair::renew() {
  emit logged("The file has damaged pages. All that can be read is copied into a new one.");
  // The worker's own connection must not hold the file that is about to be replaced.
  worker_.closeDatabase();
  const auto progress = [this](const QString& table, int percent) {
    // The copying takes long, so it can be stopped here as well as between tables.
    worker_.stopIfCancelled();
    worker_.report(table);
    worker_.report(percent, 100);
  };
  const auto log = [this](TMyDatabase& fresh, const Renewed& renewed) { logRemaining(fresh, renewed); };
  // The log is written into the fresh database before it takes the old one's place.
  const RenewalSteps steps{.progress = progress, .beforeSwap = log};
  Renewed renewed = isOlder_ ? renewOlderDatabase(alias_, steps) : renewDatabase(alias_, steps);
  losses_.insert(losses_.end(), renewed.losses.begin(), renewed.losses.end());
  // From here the losses of the table rebuilds and of the copying are told as one result.
  renewed.losses = losses_;
  emit logged(repairResult(renewed));
  findings_.clear();  // of a file that is gone
  TUtilityVerReb.clearErrors();
}

// Last: what isn't in the log yet.
void TableRepair::logRemaining(TMyDatabase& database, Renewed renewed) {
  // The losses of the rebuilds go before those of the copying. A renewal is noted even when
  // nothing was lost.
  renewed.losses.insert(renewed.losses.begin(), unlogged_.begin(), unlogged_.end());
  const bool isRenewedWithoutLoss = !renewed.oldFile.isEmpty() && losses_.empty();
  if (!renewed.losses.empty() || isRenewedWithoutLoss) logInEvents(database, renewed);
  if (isOlder_) return;
  Marks marks(database);
  // Only after the logging: if that throws, the marks remain and the next repair reads them.
  for (const Mark& mark : marks.all(kMarkOfLoss)) marks.remove(mark.kind, mark.subject);
}

// The event log of an older version may not take today's events, which must not keep its database from being repaired.
void TableRepair::logInEvents(TMyDatabase& database, const Renewed& renewed) try {
  logRepair(database, renewed);
} catch (const DatabaseError& error) {
  // Damage is passed on even for an older version, so that attempt() can report it.
  if (!isOlder_ || error.kind() != Kind::Other) throw;
  emit logged("The repair can't be noted in the event log of this older version.");
}

// The report tells what is damaged now, not what was.
void TableRepair::verifyAgain() {
  // Drops the errors of the first pass; Verify() below fills them anew, and report() reads them.
  TUtilityVerReb.clearErrors();
  for (const QString& table : suspects_) {
    worker_.stopIfCancelled();
    TUtilityVerReb.SetTableName(table);
    attempt(table, [this] { TUtilityVerReb.Verify(); });
  }
}

void TableRepair::forEachTable(const std::function<void()>& work) {
  for (int place = 0; const QString& name : std::as_const(batch_)) {
    worker_.stopIfCancelled();
    TUtilityVerReb.SetTableName(name);
    // Set after SetTableName(), which the counts depend on, and before work(), which reads table_.
    // The second of three tables has place 2 and tables 3.
    table_ = {.name = name,
              .place = ++place,
              .tables = int(batch_.size()),
              .records = TUtilityVerReb.RecordCount(),
              .fields = TUtilityVerReb.FieldCount(),
              .recordSize = TUtilityVerReb.RecordSize()};
    emit tableBegins(table_);
    work();
  }
}

// An error goes into the log and the report, and the batch goes on.
bool TableRepair::attempt(const QString& table, const std::function<void()>& work) try {
  work();
  return true;
} catch (const DatabaseError& error) {
  emit logged(error.message());
  // Only damage asks for a new file and gets a level; other database errors are listed with level
  // 0. Exceptions of other types pass through and end the run.
  const bool isDamage = error.kind() == Kind::Damaged;
  needsRenewal_ |= isDamage;
  findings_.push_back({table, error.message(), isDamage ? kDamagedFile : 0, error.engineCode()});
  return false;
}

// In an older database another structure is no damage, and only the update knows where its values belong.
bool TableRepair::isOutdated() {
  if (!isOlder_) return false;
  TMyDatabase database(alias_);
  const TableCheck check = checkTable(database, Schema::instance().table(table_.name));
  // A missing table counts as outdated too. Damage in such a table is still reported below and
  // still leads to a new file.
  if (!check.isMissing && check.isAsDeclared) return false;
  emit logged(table_.name + " is of an older version, and is left to dbupgrader.");
  for (const QString& message : check.damage) findings_.push_back({table_.name, message, kDamagedPages});
  needsRenewal_ |= !check.damage.isEmpty();
  return true;
}

void TableRepair::checkIndexes() {
  IdxUtl1.SetTableName(table_.name);
  emit logged("Checking Secondary Index's on " + table_.name);
  if (IdxUtl1.CheckIndexes()) {
    emit logged("Secondary Index's on " + table_.name + " ok");
    return;
  }
  IdxUtl1.RegenIndexes();
  emit logged("Re-Build Secondary Index's on " + table_.name + " Complete");
}

bool TableRepair::hasFileDamage() {
  emit logged("Verifying the file as a whole");
  QStringList damage;
  attempt(kWholeFile, [&] { damage = fileDamage(worker_.database().connection()); });
  for (const QString& message : damage) findings_.push_back({kWholeFile, message, kDamagedPages});
  // needsRenewal_ counts as well: if the check itself runs into damage, attempt() sets it and the
  // list stays empty.
  return !damage.isEmpty() || needsRenewal_;
}

// At once, in the transaction that rebuilds the table: after a kill the next repair would find nothing wrong with it.
// False when that needs a table which isn't repaired yet, or which an older version lacks.
bool TableRepair::storeLoss(TMyDatabase& database, const LostRecords& loss) try {
  Transaction transaction(database);
  logRepair(database, {.losses = {loss}});
  // An unknown count is stored as empty text, and readStoredLosses() turns it back: "5" becomes 5,
  // empty text no count.
  Marks(database).set(kMarkOfLoss, loss.table, loss.count ? QString::number(*loss.count) : QString());
  transaction.commit();
  return true;
} catch (const DatabaseError& error) {
  // Damage is thrown on to the rebuild that called this; false is only for a loss that can be
  // logged later.
  if (error.kind() != Kind::Other) throw;
  return false;
}

void TableRepair::readStoredLosses() {
  if (isOlder_) return;
  for (const Mark& mark : Marks(worker_.database()).all(kMarkOfLoss))
    losses_.push_back({mark.subject, mark.data.isEmpty() ? std::nullopt : std::optional(mark.data.toInt())});
}

std::vector<Finding> TableRepair::report() const {
  std::vector<Finding> report;
  // Losses come first and have level 0, as they are no damage that remains.
  for (const LostRecords& loss : losses_) report.push_back({loss.table, lossText(loss)});
  for (const VerifyError& error : TUtilityVerReb.errors()) report.push_back({error.table, error.message, error.level});
  report.insert(report.end(), findings_.begin(), findings_.end());
  return report;
}
