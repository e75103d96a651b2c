#pragma once

#include <QDialog>

class Row;

// "Action taken": one event with its instructions and the operator's response.
class TActionFrm : public QDialog {
 public:
  TActionFrm(const Row& event, const QString& help, QWidget* parent);
};
