/*
 * Keeps a table from menu item names to permissions, filled from an operator's stored rows.
 * Loading compares those rows with the menu; if an item lacks a matching row, the rows of all
 * operators are rebuilt and the operator's are read again. Rebuilding starts from full rights and
 * then copies the old prohibitions onto them.
 */
#include "zeltlite/shell/Rights.h"

#include <algorithm>

#include "database/TMyDatabase.h"
#include "zeltlite/shell/MainMenu.h"

namespace {

constexpr int kIndent = 4;  // blanks before the stored name, for each level

qsizetype indent(const QString& name) {
  return std::distance(name.begin(), std::ranges::find_if(name, [](QChar c) { return c != ' '; }));
}

// The nearest row above that is less indented; empty for a top-level item.
QString parentName(const Rows& rows, size_t place) {
  const qsizetype own = indent(rows[place].text("NAME"));
  // With indents 0, 4, 8, 8, the last row skips its neighbour of 8 and finds the row of 4. The
  // test comes before the decrement, so row 0 is looked at too and the unsigned index never wraps.
  for (size_t i = place; own > 0 && i-- > 0;)
    if (const QString name = rows[i].text("NAME"); indent(name) < own) return name;
  return {};
}

// An item keeps its prohibition when its name and its direct parent are the same; its place doesn't matter.
void CarryOverDisabledRights(const Rows& old, Rows& rights) {
  for (size_t i = 0; i < old.size(); ++i) {
    if (old[i].boolean("ENABLED", true)) continue;
    for (size_t j = 0; j < rights.size(); ++j) {
      if (rights[j].text("NAME") != old[i].text("NAME") || parentName(rights, j) != parentName(old, i)) continue;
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
  if (fits(database_.rows("ALUMENU", {operatorId}))) return true;
  trace_("Need to rebuild menu.");
  RebuildMenuRights();
  return fits(database_.rows("ALUMENU", {operatorId}));
}

// Fills allowed_ even when it returns false, so the items that did match can be used.
bool Rights::fits(const Rows& rows) {
  allowed_.clear();
  QHash<int, const Row*> byNumber;
  for (const Row& row : rows) byNumber.insert(row.integer("CMD"), &row);
  for (const MenuItem& item : MainMenu::instance().items()) {
    if (!item.cmd) continue;
    const Row* row = byNumber.value(item.cmd);
    // The stored name has leading blanks, so it is searched for the caption, not compared with it.
    // A changed caption counts as a missing row.
    if (!row || !row->text("NAME").contains(item.caption)) continue;
    trace_("Got menu item " + row->text("NAME"));
    allowed_.insert(item.name, row->boolean("ENABLED", true));
  }
  // The operator number doesn't matter here; only the number of menu items with a command is
  // wanted.
  return allowed_.size() == qsizetype(allRights(0).size());
}

void Rights::RebuildMenuRights() {
  Transaction transaction(database_);
  database_.remove("ALUMENU1", {});
  for (const Row& row : allRights(0)) database_.insert("ALUMENU1", row);
  for (const Row& user : database_.rows("ALUSER")) {
    const int id = user.integer("USERID");
    Rows rights = allRights(id);
    // The old rows must be read before the removal below, or the prohibitions would be lost.
    CarryOverDisabledRights(database_.rows("ALUMENU", {id}), rights);
    database_.remove("ALUMENU", {id});
    for (const Row& row : rights) database_.insert("ALUMENU", row);
  }
  transaction.commit();
}
