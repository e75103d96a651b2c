#pragma once

#include <QPointer>

#include "reports/output/Printers.h"
#include "reports/output/SavePages.h"
#include "reports/windows/PageJob.h"

class Delivery;

// The way from a job to preview, paper or file, and the windows on that way. Nothing here waits: what needs an answer
// goes on when that has come, unless closeAll() came first.
class PageWindows : public QObject {
  Q_OBJECT

 public:
  // Where the main window has an area for child windows, previews open in it, so that they cover no alarm.
  explicit PageWindows(QWidget* mainWindow);
  ~PageWindows() override;  // what was sent to print or to a file goes on until the main window goes

  QWidget* mainWindow() const { return mainWindow_; }

  // Where previews stand. Gives the adopted window: this one, or its frame in the area.
  QWidget* show(QWidget* window);
  void preview(const PageJob& job);
  void printOrPreview(const PageJob& job);  // the preview when there is no printer, or it refuses the job
  // For a PDF file it asks for the name, and all jobs go into that one file. `made` are the pages of the one job.
  void print(const QList<PageJob>& jobs, const PrinterSetup& setup, std::shared_ptr<PageFile> made = {},
             QWidget* from = nullptr);
  void save(QWidget* from, const PageJob& job, std::shared_ptr<PageFile> made);  // asks for name and format

  // The printer that Setup has chosen in this run of the program, else the default printer, else nothing. Copies, pages
  // and "PDF file" count only for the window that they were chosen in: a muster list must come whole, and on paper.
  void withPrinter(QObject* context, std::function<void(const std::optional<PrinterSetup>&)> then);
  // Without a printer the operator chooses one, or a file. `answered` comes when the print server has.
  void printOrAsk(QWidget* from, const PageJob& job, std::shared_ptr<PageFile> made = {},
                  std::function<void()> answered = {});
  void setUp(QWidget* from, std::function<void(const PrinterSetup&)> chosen = {});

  void adopt(QWidget* window);  // it closes with the others, and is deleted when it closes
  // What was sent to print or to a file goes on to its end.
  void closeAll();
  bool isDelivering() const;

 signals:
  void delivered();  // all that was sent

 private:
  Delivery* start(Delivery* delivery);
  std::optional<PrinterSetup> setupOf(const QObject* window) const;
  void askFile(QWidget* from, const QString& title, const QList<PageFormat>& formats, int pages,
               std::function<void(SaveRequest)> chosen);

  QPointer<QWidget> mainWindow_;
  QList<QPointer<QWidget>> windows_;
  std::unique_ptr<QObject> questions_ = std::make_unique<QObject>();
  std::optional<PrinterSetup> printer_;
  PrinterSetup chosen_;
  QPointer<QObject> chosenIn_;
  QString folder_ = QDir::homePath();  // where the last file went
};
