#pragma once

#include <QDialog>

// What went wrong in a run.
class TError_Form : public QDialog {
  Q_OBJECT

 public:
  TError_Form(const QStringList& errors, QWidget* parent);
};
