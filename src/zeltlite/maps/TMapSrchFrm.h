#pragma once

#include <QDialog>

#include "zeltlite/maps/SiteMaps.h"

class QLabel;
class QPushButton;
class RowTable;

// Lets the operator choose a map of the current system, by its picture or the beginning of its name.
class TMapSrchFrm : public QDialog {
  Q_OBJECT

 public:
  static constexpr int kNewMap = Accepted + 1;  // a third result: the operator wants to make one first

  TMapSrchFrm(TDataModule1& site, QWidget* from);

  int SelectedMapId() const;

 private:
  void showCurrent();
  void find(const QString& start);

  TDataModule1& site_;
  QLabel* preview_;
  RowTable* list_;
  QPushButton* ok_;
};
