/*
 * Builds the dialog and starts its job in the constructor, without waiting for a button. The job
 * sets the permissions and posts the log to the window, where showLog writes it and either closes
 * the dialog or leaves it open. An error that ends the job takes the same way, as a log of one
 * line.
 */
#include "tools/permsetter/TPermsetter_Form.h"

#include "tools/common/HelpTopics.h"
#include "tools/common/LogView.h"
#include "tools/permsetter/Permissions.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"

TPermsetter_Form::TPermsetter_Form(bool& isDone)
    : isDone_(isDone), state_(new QLabel("Setting the permissions...")), M_PermLog(new LogView) {
  setWindowTitle("Set Permissions");
  offerHelp(this, kPermissionsHelp);
  auto* buttons = dialogButtons(this, QDialogButtonBox::Close);
  auto* column = new QVBoxLayout(this);
  column->addWidget(state_);
  column->addWidget(M_PermLog);
  column->addWidget(buttons);
  resize(720, 320);

  connect(&job_, &LongJob::finished, this, [this](const LongJob::Outcome& outcome) {
    if (outcome.error) showLog({.lines = {outcome.error->message()}, .hasFailed = true});
  });
  job_.start([this](LongJob::Worker& worker) {
    worker.post([this, log = setPermissions([&] { worker.stopIfCancelled(); })] { showLog(log); });
  });
}

void TPermsetter_Form::showLog(const PermissionLog& log) {
  M_PermLog->add(log.lines.join('\n'));
  // This is the caller's variable, which outlives the dialog and decides the exit code.
  isDone_ = !log.hasFailed;
  if (isDone_)
    close();
  else
    state_->setText("<b>Not everything could be done.</b> Other accounts may be unable to use this site.");
}
