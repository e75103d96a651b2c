#pragma once

#include <QSaveFile>

// A file that replaces the one of its name only when all of it was written. QSaveFile alone takes a write that a full
// disk cuts short for a success.
class WholeFile : public QSaveFile {
 public:
  using QSaveFile::QSaveFile;

  bool commit() { return flush() && QSaveFile::commit(); }

 protected:
  qint64 writeData(const char* data, qint64 size) override {
    const qint64 written = QSaveFile::writeData(data, size);
    if (written >= 0 && written < size) {
      cancelWriting();
      setErrorString("There is no room on the disk");
    }
    return written;
  }
};
