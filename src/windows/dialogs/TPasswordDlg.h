#pragma once

#include <QDialog>

class QLineEdit;

// Asks who is there. It stays above all windows and closes by its buttons only.
class TPasswordDlg : public QDialog {
  Q_OBJECT

 public:
  explicit TPasswordDlg(const QString& caption = "Morva", const QString& banner = "Morva Security System",
                        QWidget* parent = nullptr);

  void hideCancel();
  void warn(const QString& text);
  void setName(const QString& name);
  void refuse(const QString& name);  // which was typed into the last one, with its password
  QString name() const;
  QString password() const;

  void accept() override;
  void reject() override;

 private:
  QLineEdit* Name;
  QLineEdit* Password;
  QPushButton* Cancel;
};
