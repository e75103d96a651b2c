/*
 * Gives statuses and periods their names and works out which histories a job covers, and over what
 * span.
 */
#include "backupkeeper/jobs/Job.h"

#include <QDir>

// nameOf uses the enum's value as the index, so the order must follow JobStatus: Failed is 4 and
// finds "Failed".
const QStringList& statusNames() {
  static const QStringList names{"Waiting", "Executing", "Suspended", "Ok", "Failed", "Cancelled", "Aborted"};
  return names;
}

const QStringList& periodNames() {
  static const QStringList names{"Once", "Daily", "Weekly", "Monthly", "Quarterly", "Half Yearly", "Yearly"};
  return names;
}

QString nameOf(JobStatus status) {
  return statusNames().at(int(status));
}

QString nameOf(RunPeriod period) {
  return periodNames().at(int(period));
}

QString TJob::archiveToRead() const {
  return QDir(Folder).filePath(ArchiveName);
}

std::vector<History> TJob::histories() const {
  std::vector<History> all;
  // Both differs from either single kind, so it passes both tests.
  if (Kind != HistoryKind::Journals) all.push_back(History::Events);
  if (Kind != HistoryKind::Events) all.push_back(History::Journal);
  return all;
}

std::vector<HistorySelection> TJob::selections() const {
  const bool purges = kind == JobKind::Purge;
  // A purge has no start, only UpTo as its end. With AllHistory both times are null.
  const QDateTime from = AllHistory || purges ? QDateTime() : FromTime.moment();
  const QDateTime to = AllHistory ? QDateTime() : (purges ? UpTo : ToTime).moment();
  std::vector<HistorySelection> all;
  for (const History history : histories()) all.push_back({history, SystemNo, from, to});
  return all;
}
