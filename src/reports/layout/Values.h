#pragma once

#include <vector>

#include "reports/layout/Record.h"

// What a report prints of a record: texts and lamps, and the conditions under which they stand there. Each is a pure
// function of the record, and tells which fields it needs.
namespace report {

struct FieldUse {
  QString field;
  QString table = {};  // empty: that of the record
  QString list = {};   // whose codes it holds
};
using FieldUses = QList<FieldUse>;
FieldUses uses(const QStringList& fields, const QString& table = {});
FieldUses inTable(const QString& table, FieldUses fields);

struct Condition {
  Condition();  // always
  Condition(PanelModelSet models);
  Condition(const QStringList& fields, std::function<bool(const Record&)> holds);

  FieldUses fields;
  std::function<bool(const Record&)> holds;
};
Condition operator!(const Condition& condition);
Condition operator&&(const Condition& a, const Condition& b);
Condition operator||(const Condition& a, const Condition& b);
Condition is(const QString& field, int value);  // nothing counts as 0
Condition isSet(const QString& field);          // true, not 0, or a text that isn't empty
Condition hasValue(const QString& field);       // not nothing

struct Shown {
  enum class Kind { Text, Lamp, NumberedLamps };
  Kind kind = Kind::Text;
  QString text = {};
  quint32 lit = 0;  // a bit for each lamp
  int count = 1;
};

struct Value {
  Value(const char* field);  // as it is stored; dates as dd/mm/yyyy
  Value(const QString& field);
  Value(FieldUses fields, std::function<Shown(const Record&)> show);

  Value when(const Condition& condition) const;  // else nothing is printed in its place

  FieldUses fields;
  std::function<Shown(const Record&)> show;
};
using Values = QList<Value>;

// A value of which a plain text is that text, and not the name of a field.
struct Label : Value {
  Label(const char* text = "");
  Label(const QString& text);
  Label(const Value& value) : Value(value) {}
};

using Codes = std::vector<std::pair<int, QString>>;

// Texts. A field with nothing in it prints as an empty text.
Value fixed(const QString& text);
Value computed(const QStringList& fields, std::function<QString(const Record&)> text);
Value listed(const QString& field, const QString& list);  // the DESCRIPTION of its code; empty when the list has none
Value coded(const QString& field, const Codes& texts, const QString& otherwise = {});
Value formatted(const QString& field, const QString& format);  // a date or time, by the formats of QDateTime
Value yesNo(const Condition& condition);
Value ipAddress(const QString& prefix);  // of the fields prefix3 to prefix0
Value masked(const QString& field);      // eight stars, whatever the length
Value joined(const Values& values, const QString& between);
Value either(const Condition& condition, const Value& then, const Value& otherwise);

// Lamps.
Value lit(const Condition& condition);
Value TQRLed(const QString& field);
Value TQRBitLed(const QString& field, int bit);
Value numberedLamps(const QString& field, int count);  // its bits, eight in a row, each under its number from 1

// Rows of a grid.
Values bitsOf(const QString& field, int count, int firstBit = 0);
Values fieldsOf(const QString& pattern, int first, int last);  // "LED%1AREA"

// The row of another table. A text in the key is a field of the record, a number is that number. Where there is no such
// row, all its fields are nothing.
struct Related {
  QString table;
  QVariantList key;

  Row of(const Record& record) const;
  FieldUses needing(const FieldUses& fieldsThere) const;
  Value value(const Value& there) const;
  Condition exists() const;
};

}  // namespace report
