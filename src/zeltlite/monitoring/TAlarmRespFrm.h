#pragma once

#include <QDeadlineTimer>
#include <QDialog>
#include <optional>

#include "database/Row.h"

class QLabel;
class QPlainTextEdit;
class QPushButton;
class Workspace;
struct TDataModule1;

// Deals with pending alarms one by one. It shows one alarm with all that helps to decide, and takes the operator's
// response, which is stored with the alarm's event whatever happens next. The alarm stays until the operator goes on,
// also when others come or another workplace deals with it. What is pending, PendingAlarms knows.
class TAlarmRespFrm : public QDialog {
  Q_OBJECT

 public:
  explicit TAlarmRespFrm(Workspace& workspace);
  ~TAlarmRespFrm() override;

  void comeForward();  // without the keyboard
  bool makeRoom();     // for a new alarm; false: somebody is dealing with the one that is shown

 private:
  enum class Place { First, Previous, Next, Last };

  void go(Place place);
  void goOn();
  void showAlarm(int number);
  void showCount();
  void showUser(const Row& alarm);
  bool event(QEvent* event) override;
  bool eventFilter(QObject* window, QEvent* event) override;
  bool hasJustCome() const;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void reject() override;
  std::optional<int> shownNumber() const;
  bool isPending() const;
  void LogAlarmResponse();
  void storeResponse(const QString& text);
  void showResponse(const QString& text);
  bool keepResponse();
  void acknowledge(const std::vector<int>& numbers);
  void acknowledged();
  void showOnMap();
  void leaveInSight();
  void alarmsChanged();

  Workspace& workspace_;
  TDataModule1& site_;
  std::optional<Row> alarm_;
  QString known_;          // its response as it was stored
  int newestSeen_ = 0;     // of the alarms that had been told of when this one was shown, and this one
  QDeadlineTimer unread_;  // until somebody can have read it, if it came by itself
  QDeadlineTimer unseen_;  // until somebody can have seen the window, if it came by itself

  QLabel* date_;
  QLabel* details_;
  QLabel* photo_;
  QPlainTextEdit* help_;
  QPlainTextEdit* response_;
  QPushButton* ack_;
  QPushButton* ackAll_;
  QPushButton* map_;
};
