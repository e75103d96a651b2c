#pragma once

#include <QDialog>

#include "reportlib/ReportSpec.h"

class QListWidget;
struct PrinterSetup;

// Prints the ticked reports one after the other, each for every panel and number.
class TReportAllDialog : public QDialog {
  Q_OBJECT

 public:
  TReportAllDialog(QWidget* parent, int system);

 private:
  void fillList();
  void tickAll(Qt::CheckState state);
  QList<const ReportSpec*> ticked() const;
  void confirmprinting(const PrinterSetup& printer);
  void print(const PrinterSetup& printer, QSizeF paper);

  const int system_;
  QList<const ReportSpec*> reports_;
  QListWidget* ListView1;
};
