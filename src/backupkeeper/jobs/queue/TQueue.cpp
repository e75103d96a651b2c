/*
 * Holds the waiting jobs sorted by run time and the rows of the log, and mirrors both in text
 * files. Changes by callers end in publish, which saves and tells the listeners. finish moves a
 * job to the log and inserts its next run; interrupt does the same or puts the job back to
 * waiting. load has to come first, since a save before it would write over the files. What fails
 * to save stays marked for the next save.
 */
#include "backupkeeper/jobs/queue/TQueue.h"

#include <QDir>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/JobKinds.h"
#include "backupkeeper/jobs/JobTexts.h"
#include "backupkeeper/jobs/queue/Schedule.h"
#include "machine/files/UnnamedFile.h"

namespace {

const QString kQueueFile = "JobQueue.txt", kHistoryFile = "JobHistory.txt", kBadLinesFile = "JobQueue.bad.txt";
constexpr int kColumns = 4;

const QString kCutShort =
    "This program ended in the midst of a restore. The database may be the old one or the restored one, and may lack "
    "some card layouts, help files and maps: please restore again.\n\n" +
    kStartMorvaUnlessItRuns;

bool isExecuting(const TJob& job) {
  return job.Status == JobStatus::Executing;
}

}  // namespace

// The log's file has these fields in this order, and kColumns has to match their number.
QStringList TQueue::columns(const TJob& job) {
  return {job.RunTime.text(), job.Description, nameOf(job.Status), nameOf(job.Period)};
}

int TQueue::AddJob(TJob job) {
  const int id = insert(std::move(job));
  publish();
  return id;
}

void TQueue::SetStatus(int id, JobStatus status) {
  const auto job = findIdle(id);
  if (job == jobs_.end()) return;
  job->Status = status;
  publish();
}

// A cancelled job gets no next run, even if it repeats: Reschedule isn't asked.
void TQueue::CancelJob(int id) {
  if (findIdle(id) == jobs_.end()) return;
  AddToHistory(RemoveJob(id), JobStatus::Cancelled);
  publish();
}

void TQueue::ClearAll() {
  std::erase_if(jobs_, std::not_fn(isExecuting));
  publish();
}

void TQueue::ClearHistory() {
  history_.clear();
  isHistorySaved_ = false;
  publish();
}

std::optional<TJob> TQueue::NextDueJob(const WallTime& now, const Filter& mayRun) const {
  // The list is sorted, so the first match is the earliest. A job whose time equals now isn't due
  // yet.
  for (const TJob& job : jobs_)
    if (job.Status == JobStatus::Waiting && job.RunTime < now && mayRun(job)) return job;
  return {};
}

void TQueue::finish(int id, JobStatus status, const WallTime& now, const QString& reason) {
  TJob job = RemoveJob(id);
  // Reschedule reads the final status: after a backup that was Ok, the next one begins where it
  // ended.
  job.Status = status;
  AddToHistory(job, status, reason);
  if (const auto next = Reschedule(job, now)) insert(*next);
  publish();
}

void TQueue::interrupt(int id, const WallTime& now) {
  TJob& job = *find(id);
  if (job.kind == JobKind::Restore) return finish(id, JobStatus::Aborted, now, whatRestoreTakesBack());
  // A job that only reads can run again, so it keeps its Id and place. For others this run is
  // over, and a repeating one goes on with its next time.
  if (!specOf(job.kind).onlyReads) return finish(id, JobStatus::Aborted, now);
  AddToHistory(job, JobStatus::Aborted);
  job.Status = JobStatus::Waiting;
  publish();
}

QString TQueue::whatRestoreTakesBack() const try {
  const QStringList lines = read(kRestoreReport);
  return lines.isEmpty() ? QString() : "If the database is the restored one: " + lines.join(' ');
} catch (const FileError&) {
  return {};
}

void TQueue::clockWasSetBack(const WallTime& now) {
  // Loops over a copy, since removing and inserting change the list. A moved job gets a new Id.
  for (const TJob& job : std::vector(jobs_))
    if (const TJob earlier = broughtBackTo(now, job); !isExecuting(job) && earlier != job) {
      RemoveJob(job.Id);
      insert(earlier);
    }
  publish();
}

std::vector<TJob>::iterator TQueue::find(int id) {
  return std::ranges::find(jobs_, id, &TJob::Id);
}

std::vector<TJob>::iterator TQueue::findIdle(int id) {
  const auto job = find(id);
  if (job != jobs_.end() && isExecuting(*job)) throw JobError("You can not change the status of a job being executed.");
  return job;
}

// The id must be one in the queue.
TJob TQueue::RemoveJob(int id) {
  const auto place = find(id);
  TJob job = std::move(*place);
  jobs_.erase(place);
  return job;
}

// Behind those of the same time.
int TQueue::insert(TJob job) {
  // Jobs read from disk are numbered anew too, so an Id holds for one run of the program.
  job.Id = ++lastId_;
  const auto place = std::ranges::upper_bound(jobs_, job.RunTime, {}, &TJob::RunTime);
  jobs_.insert(place, std::move(job));
  return lastId_;
}

void TQueue::AddToHistory(TJob job, JobStatus status, const QString& reason) {
  job.Status = status;
  // The semicolon divides the fields of the file and a line break its rows, so neither may stay in
  // a reason: "disk full;retry" becomes "disk full,retry".
  if (!reason.isEmpty()) job.Description += ": " + reason.simplified().replace(';', ',');
  history_ += columns(job);
  isHistorySaved_ = false;
}

void TQueue::publish() {
  isQueueSaved_ = false;
  save();
  emit changed();
}

// The log first: a kill between the two then loses no job's line.
void TQueue::save() try {
  if (!isHistorySaved_) SaveHistory();
  if (!isQueueSaved_) SaveQueue();
  trouble_.clear();
} catch (const FileError& error) {
  // Told once, until a save succeeds and clears the text; otherwise the thread's poll, which saves
  // too, would repeat it.
  if (trouble_.isEmpty())
    emit troubled(trouble_ =
                      "The job queue can't be saved. Its jobs still run, but changes are lost if this program "
                      "ends now.\n\n" +
                      QString::fromUtf8(error.what()));
}

void TQueue::load(const WallTime& now) {
  LoadHistory();
  LoadQueue();
  for (const TJob& job : std::vector(jobs_)) {
    if (!isExecuting(job)) continue;
    interrupt(job.Id, now);
    if (job.kind == JobKind::Restore) emit troubled(kCutShort);
  }
  save();
  emit changed();
}

void TQueue::LoadHistory() {
  for (const QString& line : read(kHistoryFile)) {
    history_ += line.split(';');
    // A row is written with a semicolon at its end, which splits into a fifth, empty field. That
    // is cut off here, and a short line is filled up.
    history_.last().resize(kColumns);
  }
}

void TQueue::LoadQueue() {
  QStringList bad, reasons;
  for (const QString& line : read(kQueueFile)) {
    try {
      TJob job = LoadFromString(line);
      checkFields(job);
      // It may have waited for long, and would take back all that the database has gained since.
      if (job.kind == JobKind::Restore && !isExecuting(job)) job.Status = JobStatus::Suspended;
      insert(job);
    } catch (const JobError& error) {
      bad += line;
      reasons += line.section(';', 1, 1) + ": " + QString::fromUtf8(error.what());
    }
  }
  if (!bad.isEmpty()) keepBadLines(bad, reasons);
}

void TQueue::keepBadLines(const QStringList& lines, const QStringList& reasons) {
  constexpr int kMostReasons = 10;
  try {
    // The side file comes first, then the mark that lets the queue's file be written without these
    // lines. A kill between the two leaves them in both.
    write(kBadLinesFile, read(kBadLinesFile) + lines);
    isQueueSaved_ = false;
  } catch (const FileError&) {
    unkeptLines_ = lines;
  }
  emit troubled(QString("These jobs of the queue can't be read and will not run. Their lines are kept in %1.\n\n%2")
                    .arg(QDir(folder_).filePath(unkeptLines_.isEmpty() ? kBadLinesFile : kQueueFile),
                         reasons.mid(0, kMostReasons).join('\n')));
}

void TQueue::SaveHistory() {
  QStringList lines;
  for (const QStringList& row : std::as_const(history_)) lines += row.join(';') + ';';
  write(kHistoryFile, lines);
  isHistorySaved_ = true;
  const auto isRestoring = [](const TJob& job) { return job.kind == JobKind::Restore && isExecuting(job); };
  // The report goes after the log is written, since an interrupted restore has its words in there
  // by then. While a restore is executing, it has to stay for whatRestoreTakesBack.
  if (std::ranges::none_of(jobs_, isRestoring)) QFile::remove(QDir(folder_).filePath(kRestoreReport));
}

void TQueue::SaveQueue() {
  QStringList lines;
  for (const TJob& job : jobs_) lines += SaveToString(job);
  write(kQueueFile, lines + unkeptLines_);
  isQueueSaved_ = true;
}

QStringList TQueue::read(const QString& name) const {
  const QString path = QDir(folder_).filePath(name);
  // A missing file counts as an empty one.
  if (!QFile::exists(path)) return {};
  return QString::fromUtf8(readFile(path)).remove('\r').split('\n', Qt::SkipEmptyParts);
}

void TQueue::write(const QString& name, const QStringList& lines) const {
  const QString text = lines.isEmpty() ? QString() : lines.join("\r\n") + "\r\n";
  writeToDisk(QDir(folder_).filePath(name), text.toUtf8(), accessOf_);
}
