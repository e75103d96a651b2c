#pragma once

#include <QDialog>

struct TDataModule1;

// "Action taken": one event with its instructions and the operator's response.
class TActionFrm : public QDialog {
 public:
  TActionFrm(TDataModule1& site, int event, QWidget* parent);
};
