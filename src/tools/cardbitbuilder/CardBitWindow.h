#pragma once

#include <QDialog>

class QLineEdit;

// Shows the raw data of a 34-bit card for its site code and number.
class CardBitWindow : public QDialog {
 public:
  CardBitWindow();

 private:
  void build();

  QLineEdit *ESiteCode, *EUserNo, *EData;
};
