#pragma once

#include <QTimer>
#include <QWidget>

#include "reports/windows/PageJob.h"

class PageView;
class PageWindows;
class QLabel;
class QSpinBox;
class QToolBar;

// Shows the pages of a job while they are being made. Only a complete report can be printed or saved.
class TQRStandardPreview : public QWidget {
  Q_OBJECT

 public:
  TQRStandardPreview(const PageJob& job, PageWindows& windows);

  QSize sizeHint() const override { return {860, 900}; }

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  QAction* addCommand(const QIcon& picture, const QString& name, const QList<QKeySequence>& keys,
                      const std::function<void()>& command);
  void createPageCommands();
  void createViewCommands();
  void createOutputCommands();
  void goTo(int number);
  void countPages();
  void finished(const LongJob::Outcome& outcome);
  void showState();
  void print();
  void closeWindow();

  const PageJob job_;
  PageWindows& windows_;
  const std::shared_ptr<PageFile> pages_ = std::make_shared<PageFile>();
  std::unique_ptr<LongJob> making_ = std::make_unique<LongJob>();
  enum class State { Making, Complete, Incomplete } state_ = State::Making;
  bool isAskingPrinter_ = false;
  int count_ = 0, shown_ = 0;
  QTimer counting_;

  QToolBar* tools_;
  QLabel* warning_;
  PageView* view_;
  QSpinBox* number_;
  QLabel* status_;
  QAction *first_, *prior_, *next_, *last_, *print_, *save_, *stop_;
};
