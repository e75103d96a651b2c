#include "core/site/TDataModule1.h"

#include <algorithm>

#include "core/records/Panels.h"
#include "core/site/rights/MainMenu.h"
#include "core/site/rights/Rights.h"

TDataModule1::TDataModule1(TMyDatabase& database, ShellServices& shell)
    : database(database),
      shell(shell),
      models(database),
      remembered(database),
      queue(database, shell, session),
      events(database, shell, session),
      alarms(*this) {}

bool TDataModule1::IsMenuEnabled(int userId, int command) {
  const MenuItems& items = MainMenu::instance().items();
  const auto item = std::ranges::find(items, command, &MenuItem::cmd);
  Rights rights(database);
  rights.read(userId);
  return item != items.end() && rights.allowed(item->name);
}

void TDataModule1::RefreshAlarmActions() {
  alarms.refresh();
}

bool TDataModule1::CheckDrovanteerExists(int system, const QString& panel) {
  if (panel.isEmpty()) {
    shell.showError("Drovanteer must be selected");
    return false;
  }
  if (database.exists("DROVA", {system, panel.toInt()})) return true;
  shell.showError(QString("System %1: Drovanteer %2 does not exist").arg(system).arg(panel));
  return false;
}

bool TDataModule1::HasActiveModemPort(int system) {
  return std::ranges::any_of(panels(database, system), [this](const Row& panel) {
    const int mode = panel.integer("MODE");
    return (mode == 2 || mode == 3) && shell.PortExists(panel.integer("PORT"));
  });
}
