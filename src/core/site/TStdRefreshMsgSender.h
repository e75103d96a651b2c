#pragma once

#include <QList>
#include <QObject>

// Tells every open window that records have changed, so that what it shows is true. Windows connect to refresh(); it
// arrives after the sender's work is done, and a burst of equal notices arrives once.
class TStdRefreshMsgSender : public QObject {
  Q_OBJECT

 public:
  using QObject::QObject;

  // (0, 0): records changed, reload. (5000, code): a notice code for editors, such as 6002 and 6003.
  void Send(int kind = 0, int code = 0) { SendExcept(nullptr, kind, code); }
  void SendExcept(const QObject* sender, int kind, int code);

 signals:
  void refresh(const QObject* sender, int kind, int code);  // receivers pass over their own

 private:
  struct Notice {
    const QObject* sender;
    int kind;
    int code;
    bool operator==(const Notice&) const = default;
  };
  QList<Notice> waiting_;
};
