// unluckyjob kill|full STEP LINE
//
// Runs the job of a queue line on the site's database, and meets with bad luck at one of its steps: it is killed, or
// the disks are full from then on. A step is whatever makes something last: a sync, a link, a new name. It prints the
// job's status and texts, and ends with 0 only if the job had fewer steps. Replacing counts as confirmed.

#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <fcntl.h>
#include <QCoreApplication>
#include <atomic>
#include <csignal>
#include <cstdio>

#include "backupkeeper/jobs/JobFiles.h"
#include "backupkeeper/jobs/JobLine.h"
#include "backupkeeper/jobs/JobRun.h"
#include "machine/DatabaseAliases.h"

namespace {

std::atomic<int> stepsLeft = std::numeric_limits<int>::max();
bool kills = false;

void step() {
  if (--stepsLeft == 0 && kills) raise(SIGKILL);
}

bool isFull(int file) {
  struct stat status {};
  if (stepsLeft > 0 || fstat(file, &status) != 0 || !S_ISREG(status.st_mode)) return false;
  errno = ENOSPC;
  return true;
}

}  // namespace

// In place of the C library's. Nothing is really synced: the computer goes on.
extern "C" {
int fsync(int file) {
  step();
  return isFull(file) ? -1 : 0;
}
int fdatasync(int file) {
  return fsync(file);
}
int link(const char* from, const char* to) noexcept {
  step();
  return int(syscall(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0));
}
int rename(const char* from, const char* to) noexcept {
  step();
  return int(syscall(SYS_renameat2, AT_FDCWD, from, AT_FDCWD, to, 0));
}
ssize_t write(int file, const void* bytes, size_t count) {
  return isFull(file) ? -1 : syscall(SYS_write, file, bytes, count);
}
ssize_t pwrite64(int file, const void* bytes, size_t count, off64_t offset) {
  return isFull(file) ? -1 : syscall(SYS_pwrite64, file, bytes, count, offset);
}
}

int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  const QStringList arguments = application.arguments();
  const DatabaseAlias alias = siteDatabase();
  TJob job = LoadFromString(arguments.value(3));
  confirmReplacing(job);
  kills = arguments.value(1) == "kill";
  stepsLeft = arguments.value(2).toInt();

  JobResult result;
  LongJob thread;
  QObject::connect(&thread, &LongJob::finished, &application, &QCoreApplication::quit);
  thread.start(alias, [&](LongJob::Worker& worker) { result = Execute(job, worker, alias); });
  application.exec();
  std::puts(qPrintable((QStringList{nameOf(result.status), result.error} + result.told).join('\n')));
  return stepsLeft.exchange(std::numeric_limits<int>::max()) > 0 ? 0 : 1;
}
