#pragma once

#include <QString>

class QWidget;

// Boxes that the operator has to answer. They belong to the main window. Whatever closes windows first closes an open
// box as unanswered, so the caller may be gone when one of these returns: look before you go on.
enum class Answer { Yes, No, Cancel };

void showInformation(const QWidget* from, const QString& text);
void showWarning(const QWidget* from, const QString& text);
void showError(const QWidget* from, const QString& text);
// Every question whose Yes destroys something is asked with NoByDefault: a hasty Enter then does no harm.
enum class Buttons { YesNo, OkCancel, NoByDefault };
bool confirmed(const QWidget* from, const QString& question, Buttons buttons = Buttons::YesNo);  // Escape is no
Answer askYesNoCancel(const QWidget* from, const QString& question, Buttons buttons = Buttons::YesNo);

// While it lives, questions come up that nothing the operator did has led to. He may be typing, so Enter doesn't agree
// to them.
class UnexpectedQuestions {
 public:
  UnexpectedQuestions();
  ~UnexpectedQuestions();
  Q_DISABLE_COPY_MOVE(UnexpectedQuestions)
};
