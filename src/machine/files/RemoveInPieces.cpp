#include "machine/files/RemoveInPieces.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <thread>

namespace {

constexpr off_t kCutAtOnce = 8 << 20;
constexpr std::chrono::milliseconds kRest{10};

}  // namespace

// The name goes first, so that no half file is ever found. What has another name too stays whole.
void removeInPieces(const QString& file) {
  const int handle = ::open(QFile::encodeName(file).constData(), O_WRONLY | O_NOFOLLOW | O_CLOEXEC);
  QFile::remove(file);
  if (handle < 0) return;
  if (struct stat facts{}; ::fstat(handle, &facts) == 0 && facts.st_nlink == 0)
    for (off_t size = facts.st_size - kCutAtOnce; size > 0 && ::ftruncate(handle, size) == 0; size -= kCutAtOnce)
      std::this_thread::sleep_for(kRest);
  ::close(handle);
}
