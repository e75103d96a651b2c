#include "machine/files/WriteBehind.h"

#include <fcntl.h>

#include <QFile>

namespace {

constexpr qint64 kWrittenAtOnce = 4 << 20;
constexpr qint64 kStillFilling = 160 << 20;  // Firebird lets its file grow by up to 128 MB before it writes there
constexpr std::chrono::milliseconds kLookAgain{10};

// A failure is the writer's to find, on a handle of its own.
void writeOut(int file, qint64 from, qint64 to) {
  for (; from < to; from += kWrittenAtOnce)
    ::sync_file_range(file, from, std::min(kWrittenAtOnce, to - from),
                      SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER);
}

void follow(const std::stop_token& isWritten, const QString& name) {
  QFile file(name);
  qint64 done = 0;
  for (bool isLast = false; !isLast; std::this_thread::sleep_for(kLookAgain)) {
    isLast = isWritten.stop_requested();
    if (!file.isOpen() && !file.open(QIODevice::ReadOnly)) continue;
    const qint64 size = file.size();
    writeOut(file.handle(), done, size);
    done = std::max<qint64>(0, size - kStillFilling);
  }
}

}  // namespace

WriteBehind::WriteBehind(const QString& file) : thread_(follow, file) {}
