#include "zeltlite/shell/operators/OperatorLogin.h"

#include <QApplication>
#include <QTimer>

#include "core/site/rights/Operators.h"
#include "core/site/rights/Rights.h"
#include "database/TMyDatabase.h"
#include "machine/secrets/OperatorPassword.h"
#include "windows/dialogs/TPasswordDlg.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "zeltlite/shell/operators/TMasterPasswordDlg.h"

void OperatorLogin::start(bool mayCancel) {
  mayCancel_ = mayCancel;
  if (hasOperators())
    ask();
  else
    askForMaster();
}

void OperatorLogin::warn(const QString& text) {
  if (std::exchange(warning_, text) == text) return;
  if (auto* dialog = qobject_cast<TPasswordDlg*>(dialog_)) dialog->warn(text);
}

// A server that is away must not leave the screen without a way in: it may be back before the name is typed.
bool OperatorLogin::hasOperators() try { return database_.exists("ALUSER", {}); } catch (const DatabaseError& error) {
  if (error.kind() == DatabaseError::Kind::Damaged) throw;
  return true;
}

void OperatorLogin::stop() {
  if (!dialog_) return;
  dialog_->disconnect(this);
  dialog_->deleteLater();
  dialog_.clear();
}

// A database that is busy or full must not leave the screen without a way in.
void OperatorLogin::show(QDialog* dialog, std::function<void()> accepted, std::function<void()> again) {
  dialog_ = dialog;
  connect(dialog, &QDialog::finished, this, [this, dialog, accepted, again](int result) {
    dialog->deleteLater();
    dialog_.clear();
    if (result != QDialog::Accepted) return emit cancelled();
    try {
      accepted();
    } catch (const DatabaseError& error) {
      if (error.kind() == DatabaseError::Kind::Damaged) throw;
      again();
      showBox(dialog_, QMessageBox::Critical, error.message());
    }
  });
  dialog->show();
  dialog->activateWindow();
  // The second half of a double click on "Log off" goes to the desktop, and the keyboard with it.
  QTimer::singleShot(QApplication::doubleClickInterval(), dialog, [dialog] {
    if (dialog->isVisible() && !QApplication::activeWindow()) bringToFront(dialog);
  });
}

void OperatorLogin::askForMaster() {
  auto* dialog = new TMasterPasswordDlg;
  const auto accepted = [this, dialog] {
    Transaction transaction(database_);
    database_.insert("ALUSER", {{"USERID", kMasterOperator},
                                {"NAME", kMasterName},
                                {"PASSWD", HashOperatorPassword(operatorPassword(dialog->password()))},
                                {"OPTIONS", 1}});
    Rights(database_).RebuildMenuRights();
    transaction.commit();
    ask(kMasterName);
  };
  show(dialog, accepted, [this] { askForMaster(); });
}

void OperatorLogin::ask(const QString& name, bool isWrong) {
  auto* dialog = new TPasswordDlg;
  isWrong ? dialog->refuse(name) : dialog->setName(name);
  if (!mayCancel_) dialog->hideCancel();
  dialog->warn(warning_);
  const auto accepted = [this, dialog] {
    if (const auto user = FindOperator(database_, dialog->name(), dialog->password()))
      emit loggedOn(*user);
    else
      ask(dialog->name(), true);
  };
  show(dialog, accepted, [this] { ask(); });
}
