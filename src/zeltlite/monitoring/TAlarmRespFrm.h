#pragma once

#include <QDeadlineTimer>
#include <QDialog>
#include <QElapsedTimer>
#include <QTimer>
#include <optional>

#include "database/Row.h"

class QLabel;
class QPlainTextEdit;
class QPushButton;
class Workspace;
struct TDataModule1;

// Deals with pending alarms one by one. It shows the current alarm with all that helps to decide, and takes the
// operator's response. What was typed is kept with the alarm's event whatever happens next.
class TAlarmRespFrm : public QDialog {
  Q_OBJECT

 public:
  explicit TAlarmRespFrm(Workspace& workspace);
  ~TAlarmRespFrm() override;

  bool makesRoom();  // for another alarm: nobody is dealing with the one that it shows

 private:
  enum class Place { First, Previous, Next, Last };

  void go(Place place);
  void showAlarm(int number);
  void showCount();
  void enableButtons();
  void showUser(const Row& alarm);
  bool eventFilter(QObject* receiver, QEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;
  void reject() override;
  std::optional<int> shownNumber() const;
  void LogAlarmResponse();
  void storeResponse(const QString& text);
  void showResponse(const QString& text);
  bool keepResponse();
  void acknowledge(const std::vector<int>& numbers);
  void showOnMap();
  void leaveAlarmInSight();
  bool takesText(const QObject* receiver, QKeyEvent* event);
  void alarmsChanged();
  void goOn();

  Workspace& workspace_;
  TDataModule1& site_;
  int newestSeen_ = 0;  // of the alarms that had been told of when this one was shown, and this one
  std::optional<Row> alarm_;
  bool isGone_ = false;    // it was dealt with elsewhere
  bool isNews_ = false;    // the window has come by itself, and nobody has pressed anything since
  QString known_;          // its response as it was stored
  QDeadlineTimer unread_;  // until somebody can have read the one that followed
  QElapsedTimer typed_;    // since a letter came from elsewhere
  QTimer moment_;          // after it has come by itself
  QTimer left_{this};      // since its alarm was dealt with elsewhere or somebody typed

  QLabel* date_;
  QLabel* details_;
  QLabel* photo_;
  QPlainTextEdit* help_;
  QPlainTextEdit* response_;
  QPushButton* ack_;
  QPushButton* ackAll_;
  QPushButton* map_;
};
