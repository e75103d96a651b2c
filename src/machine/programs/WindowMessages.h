#pragma once

#include <QLocalServer>

// Messages of three numbers between the programs of one user and one site. A program's handle is its process id. While
// this object lives, the program receives what is posted to its handle, in the order of posting.
class WindowMessages : public QObject {
  Q_OBJECT

 public:
  explicit WindowMessages(QObject* parent = nullptr);

  static qint64 ownHandle();

  // Never waits, and it is no error when nobody listens. Nothing is posted to the handle 0.
  static void post(qint64 handle, qint64 message, qint64 wParam, qint64 lParam);

 signals:
  void received(qint64 message, qint64 wParam, qint64 lParam);

 private:
  void admit();
  void deliver();

  QLocalServer server_;
  QList<QLocalSocket*> callers_;  // each brings one message
};
