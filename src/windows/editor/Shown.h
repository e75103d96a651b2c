#pragma once

#include <concepts>
#include <functional>

#include "core/records/PanelModel.h"
#include "database/Row.h"

class TMyDatabase;

// What the rules of a declaration go by: the panel's model, and the record as it is shown, with its key.
struct Shown {
  TMyDatabase& database;
  PanelModel model;
  std::function<QVariant(const QString& column)> value;

  int number(const QString& column, int whenNothing = 0) const;
};
Shown shownIn(TMyDatabase& database, PanelModel model, const Row& record);  // the record must outlive it

// Something that holds of the shown record, or doesn't. Where a declaration lists several, all must hold.
struct Condition {
  QString column;  // that it looks at, if any
  std::function<bool(const Shown&)> holds;
};
using Conditions = std::vector<Condition>;
bool allHold(const Conditions& conditions, const Shown& shown);

Condition is(const QString& column, std::vector<int> numbers);  // one of them; a ticked check is 1, an empty field -1
Condition isNot(const QString& column, std::vector<int> numbers);
Condition isModel(PanelModelSet models);

template <class Enum>
requires std::is_enum_v<Enum> Condition is(const QString& column, std::initializer_list<Enum> values) {
  std::vector<int> numbers;
  for (Enum value : values) numbers.push_back(int(value));
  return is(column, numbers);
}
Condition operator!(Condition condition);
template <class Enum>
requires std::is_enum_v<Enum> Condition isNot(const QString& column, std::initializer_list<Enum> values) {
  return !is(column, values);
}

// A value in a declaration: nothing, a constant, or a function of what is shown.
class FieldValue {
 public:
  FieldValue() = default;
  template <class T>
  FieldValue(T value) {
    if constexpr (std::invocable<T, const Shown&>)
      of_ = std::move(value);
    else
      of_ = [constant = QVariant(value)](const Shown&) { return constant; };
  }

  explicit operator bool() const { return bool(of_); }
  QVariant operator()(const Shown& shown) const { return of_ ? of_(shown) : QVariant(); }

 private:
  std::function<QVariant(const Shown&)> of_;
};
