/*
 * Builds values and conditions from smaller ones. Each is a pair of the fields it needs and a
 * function of the record, and whatever combines them adds up the fields and captures copies of its
 * parts, so a report can be described with temporaries. The fields are thus known before there is
 * a record, and the functions run only when one is printed. Whatever a value prints, text or
 * lamps, comes out as a Shown.
 */
#include "reports/layout/Values.h"

#include <QLocale>

#include "database/Schema.h"

namespace report {

namespace {

// The public constructor takes names only, as fields of the record's own table. Setting the uses
// afterwards keeps the table and list that the parts of a combined condition have named.
Condition with(const FieldUses& fields, std::function<bool(const Record&)> holds) {
  Condition condition({}, std::move(holds));
  condition.fields = fields;
  return condition;
}

// Texts in a key are taken for field names, so a fixed text can't be part of one.
bool isField(const QVariant& keyPart) {
  return keyPart.typeId() == QMetaType::QString;
}

}  // namespace

FieldUses uses(const QStringList& fields, const QString& table) {
  FieldUses all;
  for (const QString& field : fields) all += FieldUse{field, table};
  return all;
}

// Only uses without a table are changed, so those that a nested section has already tied to
// another table stay as they are.
FieldUses inTable(const QString& table, FieldUses fields) {
  for (FieldUse& use : fields)
    if (use.table.isEmpty()) use.table = table;
  return fields;
}

Condition::Condition() : holds([](const Record&) { return true; }) {}

Condition::Condition(PanelModelSet models)
    : holds([models](const Record& record) { return models.testFlag(record.model); }) {}

Condition::Condition(const QStringList& fields, std::function<bool(const Record&)> holds)
    : fields(uses(fields)), holds(std::move(holds)) {}

Condition operator!(const Condition& condition) {
  return with(condition.fields, [condition](const Record& record) { return !condition.holds(record); });
}

Condition operator&&(const Condition& a, const Condition& b) {
  return with(a.fields + b.fields, [a, b](const Record& record) { return a.holds(record) && b.holds(record); });
}

Condition operator||(const Condition& a, const Condition& b) {
  return with(a.fields + b.fields, [a, b](const Record& record) { return a.holds(record) || b.holds(record); });
}

Condition is(const QString& field, int value) {
  return {{field}, [=](const Record& record) { return record.integer(field) == value; }};
}

Condition isSet(const QString& field) {
  return {{field}, [field](const Record& record) {
            const QVariant& value = record.value(field);
            if (value.typeId() == QMetaType::Bool || value.typeId() == QMetaType::Int) return value.toBool();
            // Other types go by their text, so the text "0" counts as set although the number 0
            // doesn't.
            return !value.toString().isEmpty();
          }};
}

Condition hasValue(const QString& field) {
  return {{field}, [field](const Record& record) { return !record.isNothing(field); }};
}

// Lets a literal stand where a Value is expected: C++ wouldn't go from const char* through QString
// to Value by itself.
Value::Value(const char* field) : Value(QString(field)) {}

Value::Value(const QString& field)
    : Value(computed({field}, [field](const Record& record) { return record.text(field); })) {}

Value::Value(FieldUses fields, std::function<Shown(const Record&)> show)
    : fields(std::move(fields)), show(std::move(show)) {}

// Where the condition fails, even a lamp becomes an empty text and not a dark lamp.
Value Value::when(const Condition& condition) const {
  return either(condition, *this, fixed({}));
}

Label::Label(const char* text) : Value(fixed(text)) {}

Label::Label(const QString& text) : Value(fixed(text)) {}

Value fixed(const QString& text) {
  return computed({}, [text](const Record&) { return text; });
}

Value computed(const QStringList& fields, std::function<QString(const Record&)> text) {
  return {uses(fields), [text](const Record& record) { return Shown{.text = text(record)}; }};
}

// Nothing is tested first, as integer() would make it 0 and print the description of code 0.
Value listed(const QString& field, const QString& list) {
  return {{{.field = field, .list = list}}, [=](const Record& record) {
            return Shown{.text = record.isNothing(field) ? "" : record.data.description(list, record.integer(field))};
          }};
}

// With the texts {0, "Off"} and {1, "On"} and "?" as otherwise, 1 prints "On" and 7 prints "?",
// but a field with nothing in it stays empty. If a code is there twice, the first one counts.
Value coded(const QString& field, const Codes& texts, const QString& otherwise) {
  return computed({field}, [=](const Record& record) {
    if (record.isNothing(field)) return QString();
    const auto found = std::ranges::find(texts, record.integer(field), &Codes::value_type::first);
    return found == texts.end() ? otherwise : found->second;
  });
}

Value formatted(const QString& field, const QString& format) {
  return computed({field}, [=](const Record& record) {
    const QVariant& value = record.value(field);
    // A time without a date doesn't convert to a QDateTime, so it is formatted by itself. The C
    // locale keeps names of days and months the same on every machine.
    if (value.typeId() == QMetaType::QTime) return QLocale::c().toString(value.toTime(), format);
    return QLocale::c().toString(value.toDateTime(), format);
  });
}

Value yesNo(const Condition& condition) {
  return either(condition, fixed("Yes"), fixed("No"));
}

Value ipAddress(const QString& prefix) {
  const QStringList fields{prefix + '3', prefix + '2', prefix + '1', prefix + '0'};
  return computed(fields, [fields](const Record& record) {
    QStringList numbers;
    for (const QString& field : fields) numbers += record.text(field);
    // Joined without dots first to see whether all four are empty, which would otherwise print as
    // three dots.
    return numbers.join("").isEmpty() ? QString() : numbers.join('.');
  });
}

Value masked(const QString& field) {
  return fixed("********").when(isSet(field));
}

Value joined(const Values& values, const QString& between) {
  FieldUses fields;
  for (const Value& value : values) fields += value.fields;
  return {fields, [=](const Record& record) {
            QStringList texts;
            for (const Value& value : values) texts += value.show(record).text;
            // Empty texts go before the joining, so "A", "" and "B" with ", " between give "A, B".
            // Lamps have no text and drop out too.
            texts.removeAll(QString());
            return Shown{.text = texts.join(between)};
          }};
}

// The fields of both values are needed, since only the record decides which one is shown.
Value either(const Condition& condition, const Value& then, const Value& otherwise) {
  return {condition.fields + then.fields + otherwise.fields,
          [=](const Record& record) { return (condition.holds(record) ? then : otherwise).show(record); }};
}

Value lit(const Condition& condition) {
  return {condition.fields, [condition](const Record& record) {
            return Shown{.kind = Shown::Kind::Lamp, .lit = condition.holds(record)};
          }};
}

Value TQRLed(const QString& field) {
  // Some flags are stored as texts of one letter.
  return lit({{field}, [field](const Record& record) {
                const QVariant& value = record.value(field);
                return value.typeId() == QMetaType::QString ? value.toString() == "T" : value.toBool();
              }});
}

Value TQRBitLed(const QString& field, int bit) {
  return lit({{field}, [=](const Record& record) { return record.bit(field, bit); }});
}

Value numberedLamps(const QString& field, int count) {
  return {uses({field}), [=](const Record& record) {
            return Shown{.kind = Shown::Kind::NumberedLamps, .lit = quint32(record.integer(field)), .count = count};
          }};
}

Values bitsOf(const QString& field, int count, int firstBit) {
  Values lamps;
  for (int bit = firstBit; bit < firstBit + count; ++bit) lamps += TQRBitLed(field, bit);
  return lamps;
}

// Both ends are included: "LED%1AREA" from 1 to 3 gives the fields LED1AREA, LED2AREA and
// LED3AREA.
Values fieldsOf(const QString& pattern, int first, int last) {
  Values values;
  for (int number = first; number <= last; ++number) values += Value(pattern.arg(number));
  return values;
}

Row Related::of(const Record& record) const {
  QVariantList values;
  for (const QVariant& part : key) values += isField(part) ? record.value(part.toString()) : part;
  return record.data.find(table, values);
}

// What is printed there belongs to the related table, but the fields in the key belong to the
// record from which the row is looked up.
FieldUses Related::needing(const FieldUses& fieldsThere) const {
  FieldUses fields = inTable(table, fieldsThere);
  for (const QVariant& part : key)
    if (isField(part)) fields += FieldUse{part.toString()};
  return fields;
}

Value Related::value(const Value& there) const {
  return {needing(there.fields), [*this, there](const Record& record) { return there.show(record.with(of(record))); }};
}

// A missing row comes back with all its fields nothing, so the first field of the table's key
// tells whether there is one.
Condition Related::exists() const {
  return with(needing({}), [*this](const Record& record) {
    return !of(record).isNothing(Schema::instance().table(table).key.first());
  });
}

}  // namespace report
