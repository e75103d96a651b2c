#pragma once

#include <QLineEdit>
#include <optional>

#include "core/records/ValueKinds.h"
#include "windows/widgets/bound/BoundControl.h"

// A single-line edit. With a value kind it takes a whole number, tells its range as a hint, and refuses what is no such
// number when it is left: the last valid text comes back. Free text has the kind VFT_NONE.
//
// With a pick function it has a button at its end that opens a list of records to choose from, as a double click and
// the right mouse button do.
class TVEdit : public QLineEdit, public BoundControl {
  Q_OBJECT

 public:
  explicit TVEdit(const ValueKind& kind = VFT_NONE, ValueUse use = ValueUse::Plain);

  const ValueKind& kind() const { return kind_; }
  void SetValidateNo(const ValueKind& kind);  // keeps the width that an earlier kind needed
  void setMandatory(bool mandatory) { mandatory_ = mandatory; }
  void setRefusal(const QString& text) { refusal_ = text; }  // in place of the kind's own message
  void setEmptiedByZero() { isEmptiedByZero_ = true; }       // where it would be refused
  void setSecret(bool secret) { setEchoMode(secret ? PasswordEchoOnEdit : Normal); }  // readable only while typed
  void setPick(std::function<void()> pick);                                           // an empty one takes it away
  bool canPick() const { return pick_ && !isReadOnly(); }
  void pick() const { pick_(); }

  std::optional<int> number() const;
  void setNumber(int number) { setText(QString::number(number)); }
  bool hasWords() const;  // which are mostly corrected, while a number or date is typed anew
  bool isTouched() const { return text() != given_; }  // since setValue()

  // The last valid text, which comes back after a refusal.
  void RememberText() { remembered_ = text(); }
  void RestoreText() { setText(remembered_); }

  // What leaving the edit does. False when the text was refused; the operator has been told and is back in the edit.
  virtual bool finish();
  // The same before a save, when a mandatory edit must not be empty.
  virtual bool ValidateValue();
  void finishLater();  // finish(), before the next key or click

  void setValue(const QVariant& value) override;
  QVariant value() const override { return text().isEmpty() ? QVariant() : text(); }
  void setReadOnlyState(bool readOnly) override { setReadOnly(readOnly); }

  QSize sizeHint() const override;
  QSize minimumSizeHint() const override { return sizeHint(); }

 signals:
  void left();  // with another valid text than it was entered with

 protected:
  void changeEvent(QEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  bool showsDots() const { return echoMode() == PasswordEchoOnEdit && displayText() != text(); }
  bool accept(Blank blank);
  void leaveLater();

  ValueKind kind_;
  int digits_ = 4;
  ValueUse use_;
  bool mandatory_ = false;
  QString refusal_;
  bool isEmptiedByZero_ = false;
  QString given_;
  QString remembered_;
  bool isFresh_ = false;  // nothing was clicked or typed since the keyboard or the value came
  std::function<void()> pick_;
  QAction* pickButton_ = nullptr;
  QMetaObject::Connection away_;  // while another window has the keyboard
};
