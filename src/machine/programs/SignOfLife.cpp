#include "machine/programs/SignOfLife.h"

#include <fcntl.h>
#include <unistd.h>

#include <QFile>

static struct flock byteLock(short type, qint64 number) {
  struct flock lock = {};
  lock.l_type = type;
  lock.l_whence = SEEK_SET;
  lock.l_start = number;
  lock.l_len = 1;
  return lock;
}

// The lock belongs to this descriptor and not to the process, so that closing the folder elsewhere doesn't end it.
SignOfLife::SignOfLife(const QString& folder, qint64 number)
    : folder_(::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
  struct flock lock = byteLock(F_RDLCK, number);
  isGiven_ = ::fcntl(folder_, F_OFD_SETLK, &lock) == 0;
}

SignOfLife::~SignOfLife() {
  if (folder_ >= 0) ::close(folder_);
}

bool SignOfLife::isGivenByOther(qint64 number) const {
  struct flock lock = byteLock(F_WRLCK, number);
  return ::fcntl(folder_, F_OFD_GETLK, &lock) != 0 || lock.l_type != F_UNLCK;
}
