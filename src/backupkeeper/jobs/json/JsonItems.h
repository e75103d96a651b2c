#pragma once

#include <QStringList>
#include <functional>

#include "backupkeeper/jobs/json/JsonWriter.h"
#include "database/Row.h"

class Snapshot;

// The words in which the JSON export declares what a record becomes.
namespace json {

// What kind of record it is, in the document's own numbers; these are the ones that other records name.
enum Code { PanelCode = 1, DgpCode = 4, TimeZoneCode = 19 };

// What all records of a panel share.
struct Panel {
  Snapshot& database;
  QStringList& unsupported;  // what the operator is told at the end
  int system = 0;
  int number = 0;
  QString description;
  bool isV8 = false;

  qint64 UnitId(int code, int device) const { return number * 100'000'000LL + code * 100'000LL + device; }
};

// The record that is being written. Items read its row, or another one that belongs to it.
struct Record {
  const Panel& panel;
  const Row& row;  // empty when there is none: all its fields are nothing
  int code = 0;
  int number = 0;

  const QVariant& FieldValue(QAnyStringView field) const;
  int integer(QAnyStringView field) const { return FieldValue(field).toInt(); }
  qint64 unit() const { return panel.UnitId(code, number); }
  void tellUnsupported(const QString& text) const;
};

// Writes members of an object, or elements of a list.
using Item = std::function<void(JsonWriter&, const Record&)>;
using Items = std::vector<Item>;
using Name = const char*;
using Names = std::initializer_list<Name>;

// A group of a panel's records: an entry for each row of the table.
struct Group {
  const char* label;
  const char* table;
  int code;
  Items entry;
  std::function<bool(const Record&)> leavesOut = nullptr;
  Item last = nullptr;  // an entry that no row stands for
};

Item computed(Name name, std::function<QVariant(const Record&)> value);
Item fixed(Name name, const QVariant& value);
Item each(Names names, const QVariant& value);
Item null(Name name);

// Fields. Only `typed` and the optional ones give null for nothing; the others give 0, "", false or midnight.
Item typed(Name name, const QString& field);
Item integer(Name name, const QString& field);
Item text(Name name, const QString& field);
Item boolean(Name name, const QString& field);
Item bits(const QString& field, int first, Names names);  // one after the other; nullptr passes a bit over
Item bit(Name name, const QString& field, int place);
Item date(Name name, const QString& field);
Item time(Name name, const QString& field);
Item optionalDate(Name name, const QString& field);
Item optionalTime(Name name, const QString& field);
Item address(Name name, const QString& prefix);  // of the fields prefix + 3 to prefix + 0
Item key(Name name, int length);                 // ENCRYPTION_KEY, a letter for each byte
// name + n is the field pattern with n.
Item numbered(Name name, const QString& pattern, int first, int last);
// An area or an area group: its kind, and its number from AREAV10, else from the field of V8 panels.
Item AreaTypeCode(Name name);
Item areaNumber(Name name, const QString& v8Field);

// What names a record.
Item number(Name name);
Item unit(Name name);
Item panelUnit(Name name = "dvnunit");
Item identity(Name unitName, Name numberName);  // its unit, the panel's and its number
Item described(Name name);                      // its description and the facility
Item facility();
Item baseDevice();
Item panelAsBaseDevice();

// Structure.
Item all(Items items);
Item object(Items members);
Item object(Name name, Items members);
Item list(Items elements);
Item list(Name name, Items elements);
Item wrapped(Name name, Items members);      // an object whose only member is that object
Item device(Name name, Items members);       // with its base device beside it
Item partOfPanel(Name name, Items members);  // with the panel's
Item when(std::function<bool(const Record&)> condition, Item then, Item otherwise = nullptr);
Item onV8(Item then, Item otherwise = nullptr);

// Other rows: the panel's in a table that has one, the one with the record's number, the record's details.
Item from(const char* table, std::function<QVariantList(const Record&)> key, Items items);
Item fromPanel(const char* table, Items items);
Item fromSameNumber(const char* table, Items items);
Item eachDetail(const char* table, Item element);

// A mapping for each set bit of the fields, which count on from each other: 16 bits each for type 0, else 8.
Item AddBitMappings(int type, const QStringList& fields);

}  // namespace json
