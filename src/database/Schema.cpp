/*
 * Reads the description of the tables from a JSON resource, once, when it is first asked for, and
 * answers lookups by name from then on. The constructor lets readTable() build one TableSchema for
 * each entry and notes its position in places_. Lookups give out pointers and references into
 * tables_, which stay valid because nothing is added after the constructor.
 */
#include "database/Schema.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "database/DatabaseError.h"

// Outside the namespace, because the macro declares a function that has to be a global one.
// Resources in a static library aren't registered without this call.
static void initialiseResources() {
  Q_INIT_RESOURCE(database);
}

namespace {

FieldType fieldType(const QString& name) {
  static const QHash<QString, FieldType> types{{"integer", FieldType::Integer},   {"string", FieldType::Text},
                                               {"memo", FieldType::Memo},         {"bool", FieldType::Boolean},
                                               {"date", FieldType::Date},         {"time", FieldType::Time},
                                               {"datetime", FieldType::DateTime}, {"blob", FieldType::Blob}};
  // An unknown type name counts as text.
  return types.value(name, FieldType::Text);
}

QStringList texts(const QJsonValue& list) {
  return list.toVariant().toStringList();
}

TableSchema readTable(const QString& name, const QJsonObject& json) {
  TableSchema table{.name = name, .about = json["about"].toString(), .key = texts(json["key"])};
  QStringList sortedBy;
  const QJsonObject indexes = json["indexes"].toObject();
  // Indexes are read before the fields, whose anyCase depends on sortedBy.
  for (auto it = indexes.begin(); it != indexes.end(); ++it) {
    QStringList order = texts(it.value());
    // Taken before the key is added, so that only fields the index itself names count as sorted
    // by. With the key ID, NO an index on NAME, NO then becomes NAME, NO, ID.
    sortedBy += order;
    for (const QString& field : table.key)
      if (!order.contains(field)) order += field;
    table.indexes.push_back({it.key(), order});
  }
  const QJsonObject fields = json["fields"].toObject();
  for (auto it = fields.begin(); it != fields.end(); ++it) {
    // A type and perhaps a width: "string 30" gives 30, "integer" has no second word and gives 0.
    const QStringList words = it.value().toString().split(' ');
    const FieldType type = fieldType(words.first());
    table.fields.push_back(
        {.name = it.key(),
         .type = type,
         .width = words.value(1).toInt(),
         .anyCase = type == FieldType::Text && sortedBy.contains(it.key()) && !table.isKey(it.key())});
  }
  const QJsonObject links = json["links"].toObject();
  for (auto it = links.begin(); it != links.end(); ++it) {
    const QJsonObject link = it.value().toObject();
    table.links.push_back({.name = it.key(), .master = link["master"].toString(), .fields = link["fields"].toInt()});
  }
  return table;
}

}  // namespace

const FieldSchema* TableSchema::field(QAnyStringView wanted) const {
  for (const FieldSchema& field : fields)
    if (QAnyStringView::compare(field.name, wanted) == 0) return &field;
  return nullptr;
}

const Schema& Schema::instance() {
  static const Schema schema;
  return schema;
}

Schema::Schema() {
  initialiseResources();
  QFile file(":/data/tables.json");
  if (!file.open(QFile::ReadOnly)) qFatal("The schema is missing from the program");
  const QJsonObject json = QJsonDocument::fromJson(file.readAll()).object();
  for (auto it = json.begin(); it != json.end(); ++it) {
    // Before the push_back, while the size is still the position of the new table.
    places_.insert(it.key(), int(tables_.size()));
    tables_.push_back(readTable(it.key(), it.value().toObject()));
  }
}

QString Schema::tableName(QString name) {
  // Quotes go first: with one at the end, the name wouldn't end in ".DB".
  name = name.remove('"').trimmed().toUpper();
  if (name.endsWith(".DB")) name.chop(3);
  return name;
}

const TableSchema* Schema::find(const QString& name) const {
  // The name as given is tried first, which saves cleaning it up when it is already in the
  // schema's form.
  auto place = places_.constFind(name);
  if (place == places_.constEnd()) place = places_.constFind(tableName(name));
  return place == places_.constEnd() ? nullptr : &tables_[*place];
}

const TableSchema& Schema::table(const QString& name) const {
  if (const TableSchema* found = find(name)) return *found;
  throw DatabaseError(DatabaseError::Kind::Other, "There is no table " + name);
}
