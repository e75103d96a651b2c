#include "core/site/rights/Rights.h"

#include <algorithm>

#include "core/site/rights/MainMenu.h"
#include "database/TMyDatabase.h"

namespace {

constexpr int kIndent = 4;  // blanks before the stored name, for each level

qsizetype indent(const QString& name) {
  return std::distance(name.begin(), std::ranges::find_if(name, [](QChar c) { return c != ' '; }));
}

// An item stays the same when another letter of it is marked for the keyboard.
QString nameWithoutMark(const Row& right) {
  return right.text("NAME").remove('&');
}

// The nearest row above that is less indented; empty for a top-level item.
QString parentName(const Rows& rows, size_t place) {
  const qsizetype own = indent(rows[place].text("NAME"));
  for (size_t i = place; own > 0 && i-- > 0;)
    if (indent(rows[i].text("NAME")) < own) return nameWithoutMark(rows[i]);
  return {};
}

// An item keeps its prohibition when its name and its direct parent are the same; its place doesn't matter.
void CarryOverDisabledRights(const Rows& old, Rows& rights) {
  for (size_t i = 0; i < old.size(); ++i) {
    if (old[i].boolean("ENABLED", true)) continue;
    for (size_t j = 0; j < rights.size(); ++j) {
      if (nameWithoutMark(rights[j]) != nameWithoutMark(old[i]) || parentName(rights, j) != parentName(old, i))
        continue;
      rights[j].set("ENABLED", false);
      break;
    }
  }
}

}  // namespace

Rows Rights::allRights(int operatorId) {
  Rows rows;
  for (const MenuItem& item : MainMenu::instance().items())
    if (item.cmd)
      rows.push_back({{"USERID", operatorId},
                      {"CMD", item.cmd},
                      {"NAME", QString(item.level * kIndent, ' ') + item.caption},
                      {"ENABLED", true},
                      {"COMMAND", item.cmd}});
  return rows;
}

bool Rights::load(int operatorId) {
  if (read(operatorId)) return true;
  trace_("Need to rebuild menu.");
  RebuildMenuRights();
  return read(operatorId);
}

bool Rights::read(int operatorId) {
  allowed_.clear();
  QHash<int, Row> byNumber;
  for (const Row& row : database_.rows("ALUMENU", {operatorId})) byNumber.insert(row.integer("CMD"), row);
  bool fits = true;
  QList<bool> path;  // by level: whether the menus that lead to the item are allowed
  for (const MenuItem& item : MainMenu::instance().items()) {
    if (!item.cmd) continue;
    const Row row = byNumber.value(item.cmd);
    const bool isStored = row.text("NAME").contains(item.caption);
    if (isStored) trace_("Got menu item " + row.text("NAME"));
    fits &= isStored;
    path.resize(item.level);
    path += isStored && row.boolean("ENABLED", true);
    if (!path.contains(false)) allowed_ += item.name;
  }
  return fits;
}

bool Rights::allowed(const QString& what) const {
  return std::ranges::any_of(MainMenu::instance().permitting(what),
                             [this](const QString& item) { return allowed_.contains(item); });
}

void Rights::RebuildMenuRights() {
  Transaction transaction(database_);
  database_.remove("ALUMENU1", {});
  for (const Row& row : allRights(0)) database_.insert("ALUMENU1", row);
  for (const Row& user : database_.rows("ALUSER")) {
    const int id = user.integer("USERID");
    Rows rights = allRights(id);
    CarryOverDisabledRights(database_.rows("ALUMENU", {id}), rights);
    database_.remove("ALUMENU", {id});
    for (const Row& row : rights) database_.insert("ALUMENU", row);
  }
  transaction.commit();
}
