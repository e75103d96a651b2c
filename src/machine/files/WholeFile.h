#pragma once

#include <QSaveFile>

// A file that replaces the one of its name only when all of it was written. QSaveFile alone takes a write that a full
// disk cuts short for a success.
class WholeFile : public QSaveFile {
 public:
  using QSaveFile::QSaveFile;

  // A full disk may take a part at first; only the next attempt is told why not more. QSaveFile forgets it on closing.
  bool commit() {
    const bool isWritten = flush() || flush();
    const QString why = errorString();
    if (isWritten && QSaveFile::commit()) return true;
    if (error() == NoError) setErrorString(why);
    return false;
  }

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
