/*
 * Reads both menu tables once, from a JSON resource inside the program, and finds items by their
 * name or by the window they open. The tables are filled on the first call of instance() and only
 * read after that, so pointers to their items stay good.
 */
#include "zeltlite/shell/MainMenu.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>

// Outside the namespaces, because Q_INIT_RESOURCE declares a function that must be global.
static void initialiseResources() {
  Q_INIT_RESOURCE(shell);
}

namespace {

// A key that a row lacks reads as 0, empty or false. The order of the rows must stay, since
// sub-menus follow from the levels of neighbours.
MenuItems read(const QJsonArray& rows) {
  MenuItems items;
  for (const QJsonValue& row : rows)
    items.push_back({.cmd = row["cmd"].toInt(),
                     .level = row["level"].toInt(),
                     .name = row["name"].toString(),
                     .caption = row["caption"].toString(),
                     .hint = row["hint"].toString(),
                     .opens = row["opens"].toString(),
                     .right = row["right"].toString(),
                     .hidden = row["hidden"].toBool()});
  return items;
}

const MenuItem* findBy(const MenuItems& items, QString MenuItem::*field, const QString& wanted) {
  const auto found = std::ranges::find(items, wanted, field);
  return found == items.end() ? nullptr : &*found;
}

}  // namespace

const MainMenu& MainMenu::instance() {
  static const MainMenu menu;
  return menu;
}

MainMenu::MainMenu() {
  initialiseResources();
  QFile file(":/data/menu.json");
  if (!file.open(QFile::ReadOnly)) qFatal("The menu is missing from the program");
  const QJsonObject json = QJsonDocument::fromJson(file.readAll()).object();
  items_ = read(json["menu"].toArray());
  popup_ = read(json["popup"].toArray());
}

const MenuItem* MainMenu::find(const QString& name) const {
  return findBy(items_, &MenuItem::name, name);
}

const MenuItem* MainMenu::permitting(const QString& window) const {
  // Items that open no window have an empty field too, and the first of them would match.
  if (window.isEmpty()) return nullptr;
  if (const MenuItem* item = findBy(items_, &MenuItem::opens, window)) return item;
  const MenuItem* item = findBy(popup_, &MenuItem::opens, window);
  // An item of the pop-up menu has no right of its own: it names the item of the main menu that
  // decides.
  return item ? find(item->right) : nullptr;
}
