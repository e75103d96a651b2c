#pragma once

#include <QStringList>
#include <vector>

// One item of a menu. Its number is its place in the walk through the main menu; operators' rights are stored under it.
struct MenuItem {
  int cmd = 0;  // 0: a separator, or an item of the pop-up menu
  int level = 0;
  QString name;
  QString caption;
  QString hint;
  QString opens;  // a window or report, by its key in the registry; without one the main window has a handler for it
  QString right;  // of a pop-up item: the main menu's item that permits it
  bool hidden = false;

  bool isSeparator() const { return caption == "-"; }
};
using MenuItems = std::vector<MenuItem>;

// The whole menu tree of the main program, from data/menu.json: items in walk order, each followed by its sub-items,
// which have a higher level. The menu bar, the pop-up menu, the rights and their template are all made of it.
class MainMenu {
 public:
  static const MainMenu& instance();

  const MenuItems& items() const { return items_; }
  const MenuItems& popup() const { return popup_; }

  const MenuItem* find(const QString& name) const;  // of the main menu; nullptr for an unknown name
  // The items of the main menu of which each is enough for this: an item itself, or those that open a window.
  QStringList permitting(const QString& what) const;

 private:
  MainMenu();

  MenuItems items_;
  MenuItems popup_;
};
