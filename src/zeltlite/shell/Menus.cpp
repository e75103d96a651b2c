#include "zeltlite/shell/Menus.h"

#include <QMenuBar>

#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"
#include "zeltlite/shell/libraries/TReportFactory.h"

// No such device is driven. The menu stays, because the rights go by its numbers.
static const QString kCardProgrammer = "CardProgrammer1";

// A grey item can't be highlighted, so its hint would never reach the status bar.
static void explain(QAction& action, QMenu& menu) {
  action.setToolTip(action.statusTip());
  menu.setToolTipsVisible(true);
}

Menus::Menus(QMenuBar* bar) : QObject(bar) {
  create(bar, MainMenu::instance().items());
  create(&MainPopupMenu, MainMenu::instance().popup());
}

void Menus::create(QWidget* root, const MenuItems& items) {
  QList<QWidget*> path{root};  // the open sub-menus, by level
  for (size_t i = 0; i < items.size(); ++i) {
    const MenuItem& item = items[i];
    path.resize(item.level + 1);
    auto* action = new QAction(item.isSeparator() ? QString() : item.caption, this);
    action->setObjectName(item.name);
    action->setSeparator(item.isSeparator());
    action->setStatusTip(item.hint);
    action->setVisible(!item.hidden);
    path.last()->addAction(action);
    if (item.name == kCardProgrammer) explain(*action, *static_cast<QMenu*>(path.last()));
    if (i + 1 < items.size() && items[i + 1].level > item.level) {
      auto* menu = new QMenu(path.last());
      action->setMenu(menu);
      path += menu;
    } else {
      connect(action, &QAction::triggered, this, [this, &item] {
        if (const auto command = commands_.constFind(item.name); command != commands_.cend())
          (*command)();
        else
          emit chosen(item);
      });
    }
    if (!item.isSeparator()) actions_.insert(item.name, action);
  }
}

bool Menus::leadsSomewhere(const MenuItem& item, const Workspace& workspace, const WindowRegistry& windows) const {
  if (TReportFactory::isReport(item.opens)) return workspace.allowed(item.opens);
  if (item.name == kCardProgrammer) return false;
  return actions_[item.name]->menu() || commands_.contains(item.name) || windows.find(item.opens);
}

// The item of a sub-menu follows the sub-menu, which follows the main window unless it was disabled in its own right.
static void setEnabled(QAction* action, bool enabled) {
  if (QMenu* menu = action->menu()) menu->setEnabled(enabled);
  action->setEnabled(enabled);
}

void Menus::enable(const Workspace& workspace, const WindowRegistry& windows) {
  const MainMenu& menu = MainMenu::instance();
  for (const MenuItem& item : menu.items())
    if (item.cmd)
      setEnabled(actions_[item.name], workspace.allowed(item.name) && leadsSomewhere(item, workspace, windows));
  for (const MenuItem& item : menu.popup()) {
    if (item.isSeparator()) continue;
    // What opens no window of its own, such as "View All", asks for each window that it comes to.
    const bool allowed = item.opens.isEmpty() || workspace.allowed(item.opens);
    setEnabled(actions_[item.name], allowed && leadsSomewhere(item, workspace, windows));
    if (const WindowSpec* window = windows.find(item.opens))
      actions_[item.name]->setCheckable(window->place != MonitorPlace::Anywhere);
  }
}

void Menus::CheckWindowMenuItem(const QString& window, bool open) {
  for (const MenuItem& item : MainMenu::instance().popup())
    if (item.opens == window) actions_[item.name]->setChecked(open);
}
