/*
 * Reads both menus from the embedded JSON once, on the first call of instance(), and answers by
 * name from them. Nothing changes the items afterwards, so pointers from find() stay valid as long
 * as the program runs.
 */
#include "core/site/rights/MainMenu.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>

namespace {

// A key that a row leaves out gives 0, an empty text or false.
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

}  // namespace

const MainMenu& MainMenu::instance() {
  static const MainMenu menu;
  return menu;
}

MainMenu::MainMenu() {
  QFile file(":/data/menu.json");
  if (!file.open(QFile::ReadOnly)) qFatal("The menu is missing from the program");
  const QJsonObject json = QJsonDocument::fromJson(file.readAll()).object();
  items_ = read(json["menu"].toArray());
  popup_ = read(json["popup"].toArray());
}

const MenuItem* MainMenu::find(const QString& name) const {
  const auto found = std::ranges::find(items_, name, &MenuItem::name);
  return found == items_.end() ? nullptr : &*found;
}

// Many items open nothing, and an empty text would match all of those, hence the first check. A
// pop-up item adds the name in its right, not its own; without a right it permits nothing.
QStringList MainMenu::permitting(const QString& what) const {
  if (what.isEmpty()) return {};
  if (find(what)) return {what};
  QStringList names;
  for (const MenuItem& item : items_)
    if (item.opens == what) names += item.name;
  for (const MenuItem& item : popup_)
    if (item.opens == what && !item.right.isEmpty()) names += item.right;
  return names;
}
