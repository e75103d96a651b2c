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

void PageFile::append(const Page& page) {
  QByteArray bytes;
  QDataStream stream(&bytes, QIODevice::WriteOnly);
  stream << page;
  bytes = qCompress(bytes, 1);

  const QMutexLocker lock(&mutex_);
  if (!file_.isOpen()) open();
  if (!file_.seek(ends_.empty() ? 0 : ends_.back()) || file_.write(bytes) != bytes.size()) fail();
  ends_.push_back(file_.pos());
}

void PageFile::truncate(int count) {
  const QMutexLocker lock(&mutex_);
  ends_.resize(std::min(ends_.size(), size_t(count)));
}

int PageFile::count() const {
  const QMutexLocker lock(&mutex_);
  return int(ends_.size());
}

Page PageFile::page(int index) const {
  QMutexLocker lock(&mutex_);
  const qint64 end = ends_.at(index), begin = index == 0 ? 0 : ends_[index - 1];
  const QByteArray bytes = file_.seek(begin) ? file_.read(end - begin) : QByteArray();
  if (bytes.size() != end - begin) fail();
  lock.unlock();

  Page page;
  QDataStream stream(qUncompress(bytes));
  stream >> page;
  return page;
}
