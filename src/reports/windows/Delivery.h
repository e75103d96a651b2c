#pragma once

#include <QDialog>
#include <variant>

#include "reports/output/Printers.h"
#include "reports/output/SavePages.h"
#include "reports/windows/PageJob.h"

class QLabel;
class QProgressBar;

// Brings pages to a printer, job after job, or all of them into one file, and shows how far that is. Not modal. Nothing
// of a job that fails or is cancelled arrives; after a failure the next job goes on. Jobs that make no page are named
// at its end, when it deletes itself.
class Delivery : public QDialog {
  Q_OBJECT

 public:
  using Destination = std::variant<PrinterSetup, SaveRequest>;

  // With pages that are made already, the one job only names them.
  Delivery(QList<PageJob> jobs, std::shared_ptr<PageFile> made, Destination destination, QWidget* parent);

  void done(int result) override;

 signals:
  // The printer hasn't taken a job, or not in time, or it is stopped. Once for a job.
  void refused();

 private:
  void takeNext();
  void make();
  void made(const LongJob::Outcome& outcome);
  void write(SaveRequest request);
  void written(const LongJob::Outcome& outcome);
  void sent(const QString& error);
  void lookAtPrinter(bool wasInTime);
  void showProgress();
  void tell(const QString& error);
  bool isForPrinter() const { return std::holds_alternative<PrinterSetup>(destination_); }

  QList<PageJob> waiting_;
  PageJob current_;
  const Destination destination_;
  std::shared_ptr<PageFile> pages_;
  int pagesBefore_ = 0;  // of earlier jobs in the same file
  QStringList empty_;    // jobs without a page
  std::shared_ptr<class SpoolFile> spool_;
  std::unique_ptr<LongJob> making_ = std::make_unique<LongJob>(), writing_ = std::make_unique<LongJob>();
  std::unique_ptr<QObject> sending_ = std::make_unique<QObject>();
  QLabel* title_;
  QLabel* step_;
  QProgressBar* gauge_;
  QTimer counting_, waitingForPrinter_;
  std::optional<bool> sentInTime_;  // the last job; nothing: the printer has taken none
};
