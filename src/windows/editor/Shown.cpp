/*
 * Builds conditions as closures that read the record only when holds is called, and combines them.
 */
#include "windows/editor/Shown.h"

#include <algorithm>

// Only a null gives whenNothing; text that is no number gives 0.
int Shown::number(const QString& column, int whenNothing) const {
  const QVariant shown = value(column);
  return shown.isNull() ? whenNothing : shown.toInt();
}

Shown shownIn(TMyDatabase& database, PanelModel model, const Row& record) {
  return {database, model, [&record](const QString& column) { return record.value(column); }};
}

// An empty list holds.
bool allHold(const Conditions& conditions, const Shown& shown) {
  return std::ranges::all_of(conditions, [&](const Condition& condition) { return condition.holds(shown); });
}

Condition is(const QString& column, std::vector<int> numbers) {
  return {column, [column, numbers = std::move(numbers)](const Shown& shown) {
            return std::ranges::count(numbers, shown.number(column, -1)) > 0;
          }};
}

// An empty field reads as -1, so isNot(column, {0}) holds for it and is(column, {0}) doesn't.
Condition isNot(const QString& column, std::vector<int> numbers) {
  return !is(column, std::move(numbers));
}

Condition isModel(PanelModelSet models) {
  return {{}, [models](const Shown& shown) { return models.testFlag(shown.model); }};
}

// The negation keeps the column, so it still tells which one it looks at.
Condition operator!(Condition condition) {
  return {condition.column, [holds = std::move(condition.holds)](const Shown& shown) { return !holds(shown); }};
}
