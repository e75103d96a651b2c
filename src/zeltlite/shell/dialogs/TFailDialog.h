#pragma once

#include <QDialog>

class QListWidget;

// A list of one-line notices above all other windows. The main window shows it with every new line, which leaves the
// keyboard where it is, and "Ok" empties and hides it.
class TFailDialog : public QDialog {
  Q_OBJECT

 public:
  TFailDialog(const QString& caption, const QString& label, QWidget* parent);

  void add(const QString& line);
  void remove(const QString& line);
  void clear();
  bool contains(const QString& line) const;

  void reject() override;  // also by "Ok" and Escape

 signals:
  void added();

 protected:
  void showEvent(QShowEvent* event) override;

 private:
  QListWidget* ListBox1;
};
