/*
 * Carries text, progress and questions from the run's thread to the window by posting functions
 * that do the work there. Text and progress are sent without waiting. A question holds up the run
 * in ask() until a callback from the dialog fulfils its promise, or until the run is told to stop.
 */
#include "dbupgrader/window/WindowOperator.h"

#include <future>

#include "dbupgrader/run/UpdateContext.h"
#include "dbupgrader/window/TCardSelectDlg.h"
#include "dbupgrader/window/TMorvaDatabaseUpdate.h"
#include "dbupgrader/window/UpdateHelp.h"
#include "windows/dialogs/TPwd_Form.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"

namespace {

constexpr std::chrono::milliseconds kLookForStop(50);

// Opens the dialog, and gives what is read from it, or nothing when it is declined.
template <class Dialog>
void openDialog(Dialog* dialog, auto read, auto answer) {
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  const auto finished = [=](int result) {
    // Declining must answer too, with nothing, or ask() would go on waiting.
    answer(result == QDialog::Accepted ? std::optional(std::invoke(read, dialog)) : std::nullopt);
  };
  // A promise takes one value and throws at a second, so the connection ends after its first
  // signal.
  QObject::connect(dialog, &QDialog::finished, dialog, finished, Qt::SingleShotConnection);
  dialog->open();
}

}  // namespace

template <class Answer>
Answer WindowOperator::ask(auto open) {
  // Shared with the callback, because ask() can leave by UpdateStopped while the dialog is still
  // open. A late answer then still finds its promise.
  const auto promise = std::make_shared<std::promise<Answer>>();
  auto answer = promise->get_future();
  worker_.post([open, promise] { open([promise](const Answer& given) { promise->set_value(given); }); });
  while (answer.wait_for(kLookForStop) != std::future_status::ready)
    if (wantsToStop()) throw UpdateStopped();
  return answer.get();
}

void WindowOperator::showStatus(const QString& line) {
  worker_.post([window = window_, line] { window->ShowStatus(line); });
}

void WindowOperator::showProgress(Gauge gauge, qint64 done, qint64 total) {
  // 1 of 3 gives 33, and 7 of 5 is held at 100. Without a total the percentage is unknown.
  const int percent = total > 0 ? int(100 * std::min(done, total) / total) : TMorvaDatabaseUpdate::kUnknown;
  // Only a changed percentage is posted, so copying a million records doesn't flood the window
  // with a million messages.
  if (std::exchange(percents_[size_t(gauge)], percent) != percent)
    worker_.post([window = window_, gauge, percent] { window->showProgress(gauge, percent); });
}

std::optional<QString> WindowOperator::askMasterPassword(const QString& whyAgain) {
  return ask<std::optional<QString>>([window = window_, whyAgain](auto answer) {
    auto* form = new TPwd_Form(whyAgain, window);
    offerHelp(form, kUpdateHelp);
    openDialog(form, &TPwd_Form::password, answer);
  });
}

std::optional<CardChoice> WindowOperator::askCardOptions(const QString& format) {
  return ask<std::optional<CardChoice>>([window = window_, format](auto answer) {
    openDialog(new TCardSelectDlg(format, window), &TCardSelectDlg::choice, answer);
  });
}

bool WindowOperator::askToFlushImages(const QString& question) {
  return ask<bool>([window = window_, question](auto answer) {
    showBox(window, QMessageBox::Warning, question, QMessageBox::Yes | QMessageBox::Abort,
            [answer](auto button) { answer(button == QMessageBox::Yes); });
  });
}
