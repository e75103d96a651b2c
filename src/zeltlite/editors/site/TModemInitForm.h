#pragma once

#include <QDialog>

class RecordGrid;
class TMyDatabase;

// The known modem initialisation strings: to choose one, and to edit them.
class TModemInitForm : public QDialog {
 public:
  TModemInitForm(TMyDatabase& database, QWidget* from);

  QString GetInitString() const { return chosen_; }  // empty: none chosen
  void done(int result) override;

 private:
  bool attempt(const std::function<void()>& step);
  void insert();
  void remove();
  void choose();

  TMyDatabase& database_;
  RecordGrid* grid_;
  QString chosen_;
};
