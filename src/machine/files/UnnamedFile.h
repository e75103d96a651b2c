#pragma once

#include <QDateTime>
#include <QFile>
#include <functional>
#include <stdexcept>

// A file can't be written or read. Its text is for the operator.
struct FileError : std::runtime_error {
  explicit FileError(const QString& text) : std::runtime_error(text.toStdString()) {}
  FileError(const QString& what, const QString& file) : FileError(what + ": " + file) {}
};

// A new file that gets its name only when it is whole, on disk and read back. Until then an older file of that name
// stays as it is; without a name it goes with this object.
class UnnamedFile {
 public:
  // It has the group and mode of another file, usually the database. Without one it is for its owner and group alone.
  UnnamedFile(const QString& folder, const QString& accessOf);
  ~UnnamedFile();
  Q_DISABLE_COPY_MOVE(UnnamedFile)

  using Meanwhile = std::function<void()>;  // called between blocks; ends the work by throwing

  qint64 size() const { return size_; }
  void write(QByteArrayView bytes);
  void copy(QIODevice& source, qint64 count, const Meanwhile& meanwhile);

  void finish(const Meanwhile& meanwhile);  // puts it on disk and reads it back
  void name(const QString& name);           // after finish(); replaces what bears that name in the folder

  // Removes the named file again, unless its disk was changed for another.
  void withdraw();

 private:
  [[noreturn]] void fail(const QString& reason) const;

  const QString folder_;
  QFile file_;
  qint64 size_ = 0;
  quint32 checksum_ = 0;
  QString named_;
  QDateTime written_;
};

// Of a file or a folder.
bool putOnDisk(const QString& name);

// Gives a file the group and mode of another, and its owner where that is allowed.
void giveAccessOf(const QString& model, const QString& file);

// Copies a file by way of an UnnamedFile, over what bears that name.
void copyToDisk(const QString& from, const QString& to, const QString& accessOf);

// The same for a few bytes.
void writeToDisk(const QString& path, QByteArrayView bytes, const QString& accessOf);

// All of a file. Throws FileError.
QByteArray readFile(const QString& path);

// Throws FileError, with both sizes, unless the folder's disk has so many bytes free.
void requireRoom(const QString& folder, qint64 bytes);
