#pragma once

#include <QByteArray>
#include <QString>

// A firmware image in memory, with what its header tells: the version and the board it is made for.
class TFileHandling {
 public:
  TFileHandling(const QString& fileName, const QByteArray& image);

  bool isEmpty() const { return Data.isEmpty(); }
  quint8 GetByte(qsizetype position) const { return position < Data.size() ? quint8(Data[position]) : 0; }

  // Reading on from where the last block ended.
  QByteArrayView Next(qsizetype count);
  bool HasMore() const { return at_ < Data.size(); }
  void Rewind() { at_ = 0; }
  qsizetype Position() const { return at_; }

  const QString FileName;
  const QByteArray Data;
  const QString VersionText;  // 12 characters, such as "V10-06.12250"
  const QString BoardCode;    // 7 characters, such as "BRD7301"

 private:
  qsizetype at_ = 0;
};
