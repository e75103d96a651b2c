#pragma once

#include <QAction>
#include <QHash>
#include <QMenu>
#include <functional>

#include "core/site/rights/MainMenu.h"

class QMenuBar;
class WindowRegistry;
class Workspace;

// The menu bar and the pop-up menu of the main window, made of the menu table.
class Menus : public QObject {
  Q_OBJECT

 public:
  explicit Menus(QMenuBar* bar);

  // What an item does that opens no window.
  void on(const QString& item, std::function<void()> command) { commands_.insert(item, std::move(command)); }

  // An item is enabled for those who may use it, as soon as there is something behind it.
  void enable(const Workspace& workspace, const WindowRegistry& windows);

  // The pop-up menu shows which windows are open.
  void CheckWindowMenuItem(const QString& window, bool open);

  QAction& operator[](const QString& item) const { return *actions_[item]; }
  QMenu& popup() { return MainPopupMenu; }

 signals:
  void chosen(const MenuItem& item);  // an item without a command of its own

 private:
  void create(QWidget* root, const MenuItems& items);
  bool leadsSomewhere(const MenuItem& item, const Workspace& workspace, const WindowRegistry& windows) const;

  QMenu MainPopupMenu;
  QHash<QString, QAction*> actions_;  // of both menus, by the names of their items
  QHash<QString, std::function<void()>> commands_;
};
