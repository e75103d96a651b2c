#pragma once

#include <QMessageBox>
#include <functional>

// Y and N answer its question. Where it comes unasked somebody may be typing: no letter answers it then, and Enter
// doesn't agree.
class Box : public QMessageBox {
 public:
  using QMessageBox::QMessageBox;

  void comesUnasked();
  void addAboveButtons(QWidget* widget);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  bool takesLetters_ = true;
};

// A box for the operator that nobody waits for: the answer comes through the callback. Closed unanswered it is Cancel,
// No, or the only button. Boxes come one after the other, and news that already waits to be read isn't told again.
// Those of a disabled window wait until it is enabled. A box may come up while somebody types, so Enter doesn't agree.
// What is chosen in a control of the caller's can still be read in the callback.
void showBox(QWidget* parent, QMessageBox::Icon icon, const QString& text,
             QMessageBox::StandardButtons buttons = QMessageBox::Ok,
             std::function<void(QMessageBox::StandardButton)> answered = {}, QWidget* control = nullptr);

// To be called when a window has been enabled.
void openNextBox();

// All of them, unanswered.
void closeBoxes();

// To be called when another window has come: nothing else takes a click. Xfce gives the keyboard to whatever is raised,
// so a question that doesn't have it stays where it is.
void keepQuestionInFront();

// To be called when the keyboard comes to an open question while somebody types in another program. Neither Enter, a
// space nor a letter answers it then.
void guardOpenQuestion();
