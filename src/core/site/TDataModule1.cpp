/*
 * Wires the site's services to one database, shell and session, and checks typed panel numbers.
 */
#include "core/site/TDataModule1.h"

TDataModule1::TDataModule1(TMyDatabase& database, ShellServices& shell)
    : database(database),
      shell(shell),
      models(database),
      remembered(database),
      queue(database, shell, session),
      events(database, shell, session),
      alarms(*this) {}

bool TDataModule1::CheckDrovanteerExists(int system, const QString& panel) {
  if (panel.isEmpty()) {
    shell.showError("Drovanteer must be selected");
    return false;
  }
  // Text that isn't a number becomes 0 and is looked up as panel 0.
  if (database.exists("DROVA", {system, panel.toInt()})) return true;
  shell.showError(QString("System %1: Drovanteer %2 does not exist").arg(system).arg(panel));
  return false;
}
