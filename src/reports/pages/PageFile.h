#pragma once

#include <QFile>
#include <QMutex>

#include "reports/pages/Page.h"

// The pages of one run, in a temporary file that goes with the object: a report of any length needs the memory of one
// page. One thread may add pages while others read them. Failures are exceptions.
class PageFile {
 public:
  PageFile() = default;
  ~PageFile();

  void append(const Page& page);
  void truncate(int count);  // takes back the pages behind so many
  int count() const;
  Page page(int index) const;  // from 0

 private:
  void open();
  [[noreturn]] void fail() const;

  mutable QMutex mutex_;
  mutable QFile file_;
  QString folder_;
  std::vector<qint64> ends_;
};
