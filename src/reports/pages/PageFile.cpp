/*
 * Packs each page with qCompress and puts it behind the earlier ones in a single file, while
 * pages_ keeps where each begins and how long it is. The lock covers the list and the file
 * position, which reading and writing share; packing and unpacking happen outside it, so threads
 * don't wait for each other's work.
 */
#include "reports/pages/PageFile.h"

#include <QDataStream>
#include <stdexcept>

#include "machine/files/Folders.h"

PageFile::~PageFile() {
  if (!folder_.isEmpty()) QDir(folder_).removeRecursively();
}

void PageFile::open() {
  if (folder_.isEmpty()) folder_ = GetFreeTempDir();
  file_.setFileName(QDir(folder_).filePath("pages"));
  if (!file_.open(QIODevice::ReadWrite | QIODevice::Unbuffered)) fail();
}

void PageFile::fail() const {
  throw std::runtime_error(("The temporary file of the pages failed: " + file_.errorString()).toStdString());
}

PageFile::Stored PageFile::write(const QByteArray& bytes) {
  if (!file_.isOpen()) open();
  // end_ moves on only after a complete write, so the next page goes over the remains of a failed
  // one.
  if (!file_.seek(end_) || file_.write(bytes) != bytes.size()) fail();
  return {.begin = std::exchange(end_, end_ + bytes.size()), .size = bytes.size()};
}

void PageFile::append(const Page& page) {
  constexpr qint64 kMostInMemory = 32 << 20;  // thousands of pages without photos
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream << page;
  bytes = qCompress(bytes, 1);

  const QMutexLocker lock(&mutex_);
  try {
    pages_.push_back(write(bytes));
  } catch (const std::runtime_error&) {
    if (inMemory_ + bytes.size() > kMostInMemory) throw;
    inMemory_ += bytes.size();
    pages_.push_back({.inMemory = bytes});
  }
}

void PageFile::truncate(int count) {
  const QMutexLocker lock(&mutex_);
  // Only the list gets shorter: the bytes stay in the file, and later pages go behind them.
  pages_.resize(std::min(pages_.size(), size_t(count)));
}

int PageFile::count() const {
  const QMutexLocker lock(&mutex_);
  return int(pages_.size());
}

Page PageFile::page(int index) const {
  QMutexLocker lock(&mutex_);
  const Stored& stored = pages_.at(index);
  QByteArray bytes = stored.inMemory;
  if (bytes.isEmpty()) {
    if (file_.seek(stored.begin)) bytes = file_.read(stored.size);
    if (bytes.size() != stored.size) fail();
  }
  // From here on only the copy in bytes may be used, since an append can move the elements of
  // pages_.
  lock.unlock();

  Page page;
  QDataStream stream(qUncompress(bytes));
  stream >> page;
  return page;
}
