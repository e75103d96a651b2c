#pragma once

#include <QObject>

// Tells that the system wants the program to end: the machine shuts down, the desktop session closes, an administrator
// stops it. The program then closes its ports and its database and quits, without questions.
class SessionEnd : public QObject {
  Q_OBJECT

 public:
  explicit SessionEnd(QObject* parent = nullptr);

 signals:
  void asked();
};
