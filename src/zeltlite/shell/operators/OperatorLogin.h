#pragma once

#include <QDialog>
#include <QPointer>
#include <functional>

#include "database/Row.h"

class TMyDatabase;

// Asks until somebody has logged in. In a new database, which has no operator, it first makes the master operator.
class OperatorLogin : public QObject {
  Q_OBJECT

 public:
  explicit OperatorLogin(TMyDatabase& database) : database_(database) {}
  ~OperatorLogin() override { delete dialog_; }

  void start(bool mayCancel);
  void warn(const QString& text);  // in the place of the last warning, here and in the next logins; empty: nothing
  void stop();                     // the program ends: asks no more

 signals:
  void loggedOn(const Row& user);
  void cancelled();

 private:
  bool hasOperators();
  void askForMaster();
  void ask(const QString& name = {}, bool isWrong = false);
  void show(QDialog* dialog, std::function<void()> accepted, std::function<void()> again);

  TMyDatabase& database_;
  QPointer<QDialog> dialog_;
  bool mayCancel_ = true;
  QString warning_;
};
