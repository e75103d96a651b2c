/*
 * Holds the window that lists events in a grid and runs its slow work as two long jobs, one for a
 * query and one for opening a backup. Each job has a method of its own that takes its outcome at
 * the end, and the window counts as busy while either one runs. The request, the databases and the
 * grid's model are members too, so they last as long as the window.
 */
#pragma once

#include <QMainWindow>

#include "histview/EventGridModel.h"
#include "histview/HistoryRequest.h"
#include "machine/programs/InstanceLock.h"
#include "machine/programs/WindowMessages.h"
#include "reports/windows/PageWindows.h"

class EventGrid;
class QLabel;
class QProgressBar;
class QPushButton;
class THistorySrchDlg;

// The history program's window: the events that a query has found in the log or in a backup.
class THistQryFrm : public QMainWindow {
  Q_OBJECT

 public:
  explicit THistQryFrm(const QStringList& arguments);  // throws what the operator is to be told
  ~THistQryFrm() override;

  void SetAndExecuteQuery(const QueryValues& values);
  void openBackup(const QString& file);
  bool isBusy() const { return query_.isRunning() || opening_.isRunning(); }

 protected:
  void showEvent(QShowEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  enum class Result { Whole, Cancelled, Failed };

  QLayout* grid();
  QLayout* buttons();
  void bOpenClick();
  void bPrintClick();
  void bCloseClick();
  void DBGrid1DblClick();
  void queryEnded(const LongJob::Outcome& outcome);
  void openingEnded(const LongJob::Outcome& outcome);
  void endSession();
  void received(qint64 message, qint64 wParam, qint64 lParam);
  void tellCaller(int what, qint64 about) const;
  void tellError(const QString& text);
  void showState();
  void showProgress(const LongJob::Progress& progress);

  HistoryRequest request_;
  TMyDatabase site_;
  EventGridModel events_;
  QueryValues shown_;
  Result result_ = Result::Whole;
  QString openingFile_;
  std::optional<EventSource> opened_;  // until its job has ended
  // Members are destroyed in reverse order, so the jobs go before the request, the databases and
  // the model declared above them. Keep the jobs below those.
  LongJob query_, opening_;
  std::optional<InstanceLock> queryRuns_;
  WindowMessages messages_;
  PageWindows pages_{this};
  bool wasShown_ = false;

  THistorySrchDlg* conditions_;
  EventGrid* DBGrid1;
  QLabel *hint_, *InfoLabel, *sourceName_;
  QProgressBar* Gauge1;
  QPushButton *bOpen, *bRestrict, *bPrint, *bClose;
};
