/*
 * Holds a record's fields in a plain list, in the order they were added, and searches it from the
 * front. The typed readers go through value() and so through find(). set() keeps a name from
 * appearing twice, which append() in the header leaves to its caller.
 */
#include "database/Row.h"

#include <algorithm>

Row::Row(std::initializer_list<Field> fields) {
  fields_.reserve(fields.size());
  for (const auto& [name, value] : fields) set(name, value);
}

const QVariant* Row::find(QAnyStringView name) const {
  // Case counts here: "name" doesn't find NAME.
  for (const auto& [field, value] : fields_)
    if (QAnyStringView::compare(field, name) == 0) return &value;
  return nullptr;
}

const QVariant& Row::value(QAnyStringView name) const {
  // Shared, so that a reference can be returned for a missing field too.
  static const QVariant nothing;
  const QVariant* found = find(name);
  return found ? *found : nothing;
}

// whenNothing stands in for a missing or empty value, not for a text that is no number: that gives
// 0.
int Row::integer(QAnyStringView name, int whenNothing) const {
  const QVariant& found = value(name);
  return found.isNull() ? whenNothing : found.toInt();
}

bool Row::boolean(QAnyStringView name, bool whenNothing) const {
  const QVariant& found = value(name);
  return found.isNull() ? whenNothing : found.toBool();
}

QString Row::text(QAnyStringView name) const {
  return value(name).toString();
}
QByteArray Row::bytes(QAnyStringView name) const {
  return value(name).toByteArray();
}
QDate Row::date(QAnyStringView name) const {
  return value(name).toDate();
}
QTime Row::time(QAnyStringView name) const {
  return value(name).toTime();
}
QDateTime Row::dateTime(QAnyStringView name) const {
  return value(name).toDateTime();
}

Row& Row::set(const QString& name, const QVariant& value) {
  for (auto& [field, old] : fields_)
    if (field == name) {
      old = value;
      return *this;
    }
  fields_.emplace_back(name, value);
  return *this;
}

void Row::remove(QAnyStringView name) {
  std::erase_if(fields_, [&](const Field& field) { return QAnyStringView::compare(field.first, name) == 0; });
}

void Row::merge(const Row& other) {
  // Fields that hold nothing overwrite too.
  for (const auto& [name, value] : other) set(name, value);
}

bool operator==(const Row& a, const Row& b) {
  return a.size() == b.size() && std::all_of(a.begin(), a.end(), [&](const Row::Field& field) {
           const QVariant* other = b.find(field.first);
           // An empty value equals any other empty one, whatever their types, so a null text
           // matches a plain QVariant().
           return other && (other->isNull() ? field.second.isNull() : *other == field.second);
         });
}
