#pragma once

#include <QDialog>

class QCheckBox;
class QComboBox;
class TVEdit;
struct TDataModule1;

// Makes a new system out of an existing one.
class TCloneSysFrm : public QDialog {
 public:
  TCloneSysFrm(TDataModule1& site, QWidget* from);

  int newSystem() const { return newSystem_; }  // 0: none was made

 private:
  void listSources();
  void clone();

  TDataModule1& site_;
  QComboBox* source_;
  QCheckBox* onlyDefaults_;
  TVEdit* number_;
  TVEdit* description_;
  int newSystem_ = 0;
};
