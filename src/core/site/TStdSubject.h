#pragma once

#include <QObject>

// Tells whoever connects that a panel has been read to the end: all records of a type have been uploaded.
class TStdSubject : public QObject {
  Q_OBJECT

 signals:
  void Notify();
};
