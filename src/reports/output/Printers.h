#pragma once

#include <QStringList>
#include <functional>

class QObject;

// Printing goes through the programs lp and lpstat. Qt's own printer classes wait for a silent print server on the
// window's thread, and report no job that a printer refuses.

struct PrinterList {
  QStringList names;
  QString usual;    // the default printer, if there is one
  QString failure;  // why the print server said nothing
};

struct PrinterSetup {
  static constexpr const char* kPdfFile = "PDF file";

  QString printer = {};  // empty: a PDF file
  int copies = 1;
  bool twoSided = false;
  int firstPage = 1, lastPage = 0;  // 0: to the end

  QString name() const { return printer.isEmpty() ? kPdfFile : printer; }
};

// All answer later, and never once the context is gone; its end also ends the program that they have started.
// A print server that stays silent for some seconds has no printers.
void askPrinters(QObject* context, std::function<void(const PrinterList&)> answered);
const PrinterList& latestPrinters();  // the last answer in this program; none before the first
void askPaper(QObject* context, const QString& printer, std::function<void(QSizeF paper)> answered);  // A4 or Letter
void askIfStopped(QObject* context, const QString& printer, std::function<void(bool isStopped)> answered);
// The error is empty when the printer has taken the file. The options are further arguments of lp.
void sendToPrinter(QObject* context, const QString& pdf, const QString& title, const PrinterSetup& setup,
                   const QStringList& options, std::function<void(const QString& error)> sent);
