#pragma once

#include <QFile>
#include <QMutex>

#include "reports/pages/Page.h"

// The pages of one run, in a temporary file that goes with the object: a report of any length needs the memory of one
// page. Where the disk takes none, they are kept in memory as far as that is reasonable. One thread may add pages while
// others read them. Failures are exceptions.
class PageFile {
 public:
  PageFile() = default;
  ~PageFile();

  void append(const Page& page);
  void truncate(int count);  // takes back the pages behind so many
  int count() const;
  Page page(int index) const;  // from 0

 private:
  struct Stored {
    qint64 begin = 0, size = 0;  // in the file
    QByteArray inMemory = {};    // instead
  };

  void open();
  Stored write(const QByteArray& bytes);
  [[noreturn]] void fail() const;

  mutable QMutex mutex_;
  mutable QFile file_;
  QString folder_;
  std::vector<Stored> pages_;
  qint64 end_ = 0, inMemory_ = 0;
};
