#pragma once

#include <QFile>

// A log that never outgrows its slots: once they are full, each message takes the place of the oldest. The file is four
// little-endian numbers of 32 bits, as in Header, and then the slots in use. Messages are bytes. For one thread.
class TLogger {
 public:
  TLogger() = default;
  TLogger(const QString& file, int maxLines, int lineLength, const QString& textFile) {
    OpenForWriting(file, maxLines, lineLength, textFile);
  }
  ~TLogger() { Close(); }

  // Both close the file that is open. The text file, when one is named, gets a copy of the slots at the closing.
  bool OpenForWriting(const QString& file, int maxLines, int lineLength, const QString& textFile = {});
  bool OpenForReading(const QString& file);
  void Close();

  // With the date and time before it, cut to a slot. It is on disk when this returns.
  void LogMessage(const QByteArray& message);
  void LogMessage(const QByteArray& first, const QByteArray& second) { LogMessage(first + second); }

  // So many bytes from the start of a slot, as far as the file has them; no zero is added.
  void ReadLine(int index, char* buffer, int length);

  int GetTotalLogLines() const { return header_.Count; }
  int GetLogLineLength() const { return header_.LineLength; }
  qint64 FileSize() const { return file_.isOpen() ? file_.size() : 0; }
  bool Flush();

 private:
  struct Header {
    qint32 MaxLines = 0, Count = 0, LineLength = 0, NextIndex = 0;
  };

  qint64 offsetOf(int slot) const;
  bool readHeader();
  bool writeHeader();
  void writeTextCopy();
  void drop();

  Header header_;  // all 0 while no file is open
  QFile file_;
  QString textFile_;
};
