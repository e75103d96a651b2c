/*
 * Starts a job with or without a database, and falls back on a plain message box and the default
 * permissions where the job brings nothing else.
 */
#include "reports/windows/PageJob.h"

#include "reports/output/SavePages.h"
#include "windows/program/Box.h"

void PageJob::start(LongJob& job, LongJob::Work work) const {
  database ? job.start(*database, std::move(work)) : job.start(std::move(work));
}

void PageJob::tellFailure(const DatabaseError& error, QWidget* parent) const {
  failed ? failed(error) : showBox(parent, QMessageBox::Critical, error.message());
}

QFileDevice::Permissions PageJob::permissions() const {
  // Only an embedded database has a file whose permissions can be added to the defaults.
  const bool isFile = database && database->isEmbedded() && QFile::exists(database->database);
  return SaveRequest().permissions | (isFile ? QFile::permissions(database->database) : QFile::Permissions());
}
