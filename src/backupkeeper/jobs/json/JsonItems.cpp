#include "backupkeeper/jobs/json/JsonItems.h"

#include "database/longwork/Snapshot.h"

namespace json {
namespace {

const QString kDate = "yyyy'/'MM'/'dd", kTime = "HH:mm:ss";

Item ofField(Name name, const QString& field, std::function<QVariant(const QVariant&)> convert) {
  return computed(name, [=](const Record& record) { return convert(record.FieldValue(field)); });
}

Item unlessNothing(Name name, const QString& field, Item item) {
  return when([=](const Record& record) { return record.FieldValue(field).isNull(); }, null(name), item);
}

void FillBaseDevice(JsonWriter& json, int type, const QString& description, qint64 unit) {
  json.beginObject("mv_basedevice");
  json.value("devicedesc", description);
  json.value("deviceunit", unit);
  json.value("devicetype", type);
  json.value("enabled", true);
  json.value("eventcatid", type + 100);
  json.value("facilityid", 1);
  json.value("videogroupunit", {});
  json.value("firmwareversion", {});
  json.end();
}

Item enclosed(void (JsonWriter::*begin)(const char*), Name name, Items items) {
  return [=, inside = all(std::move(items))](JsonWriter& json, const Record& record) {
    (json.*begin)(name);
    inside(json, record);
    json.end();
  };
}

QVariantList keyOf(const Record& record) {
  return {record.panel.system, record.panel.number, record.number};
}

}  // namespace

const QVariant& Record::FieldValue(QAnyStringView field) const {
  const QVariant& value = row.value(field);
  if (value.isNull() && !row.isEmpty() && !row.has(field))
    throw std::logic_error("The export names a field that doesn't exist: " + field.toString().toStdString());
  return value;
}

void Record::tellUnsupported(const QString& text) const {
  if (!panel.unsupported.contains(text)) panel.unsupported << text;
}

Item computed(Name name, std::function<QVariant(const Record&)> value) {
  return [=](JsonWriter& json, const Record& record) { json.value(name, value(record)); };
}

Item fixed(Name name, const QVariant& value) {
  return [=](JsonWriter& json, const Record&) { json.value(name, value); };
}

Item each(Names names, const QVariant& value) {
  Items items;
  for (const Name name : names) items.push_back(fixed(name, value));
  return all(items);
}

Item null(Name name) {
  return fixed(name, QVariant());
}

Item typed(Name name, const QString& field) {
  return [=](JsonWriter& json, const Record& record) { json.value(name, record.FieldValue(field)); };
}

Item integer(Name name, const QString& field) {
  return ofField(name, field, [](const QVariant& value) { return value.toInt(); });
}

Item text(Name name, const QString& field) {
  return ofField(name, field, [](const QVariant& value) { return value.toString(); });
}

Item boolean(Name name, const QString& field) {
  return ofField(name, field, [](const QVariant& value) { return value.toBool(); });
}

Item bits(const QString& field, int first, Names names) {
  return [=, names = std::vector(names)](JsonWriter& json, const Record& record) {
    uint value = uint(record.integer(field)) >> first;
    for (const Name name : names) {
      if (name) json.value(name, bool(value & 1));
      value >>= 1;
    }
  };
}

Item bit(Name name, const QString& field, int place) {
  return bits(field, place, {name});
}

Item date(Name name, const QString& field) {
  return ofField(name, field, [](const QVariant& value) {
    return (value.isNull() ? QDate(1899, 12, 30) : value.toDate()).toString(kDate);
  });
}

Item time(Name name, const QString& field) {
  return ofField(name, field,
                 [](const QVariant& value) { return (value.isNull() ? QTime(0, 0) : value.toTime()).toString(kTime); });
}

Item optionalDate(Name name, const QString& field) {
  return unlessNothing(name, field, date(name, field));
}

Item optionalTime(Name name, const QString& field) {
  return unlessNothing(name, field, time(name, field));
}

Item address(Name name, const QString& prefix) {
  return computed(name, [=](const Record& record) {
    QStringList octets;
    for (int octet = 3; octet >= 0; --octet) octets << QString::number(record.integer(prefix + QString::number(octet)));
    return octets.join('.');
  });
}

Item key(Name name, int length) {
  return ofField(name, "ENCRYPTION_KEY", [=](const QVariant& value) {
    const QByteArray bytes = value.toByteArray().leftJustified(length, 0, true);
    return QString::fromLatin1(bytes.constData(), bytes.size());
  });
}

Item numbered(Name name, const QString& pattern, int first, int last) {
  return [=](JsonWriter& json, const Record& record) {
    for (int n = first; n <= last; ++n)
      json.value((name + QByteArray::number(n)).constData(), record.FieldValue(pattern.arg(n)));
  };
}

Item AreaTypeCode(Name name) {
  constexpr int kArea = 2, kAreaGroup = 15;
  return ofField(name, "AREAGROUPTYPE", [=](const QVariant& type) { return type.toInt() == 0 ? kArea : kAreaGroup; });
}

Item areaNumber(Name name, const QString& v8Field) {
  return when([](const Record& record) { return record.integer("AREAV10") != 0; }, typed(name, "AREAV10"),
              typed(name, v8Field));
}

Item number(Name name) {
  return computed(name, [](const Record& record) { return record.number; });
}

Item unit(Name name) {
  return computed(name, [](const Record& record) { return record.unit(); });
}

Item panelUnit(Name name) {
  return computed(name, [](const Record& record) { return record.panel.UnitId(PanelCode, 0); });
}

Item identity(Name unitName, Name numberName) {
  return all({unit(unitName), panelUnit(), number(numberName)});
}

Item described(Name name) {
  return all({text(name, "DESCRIPTION"), facility()});
}

Item facility() {
  return fixed("facilityid", 1);
}

Item baseDevice() {
  return [](JsonWriter& json, const Record& record) {
    FillBaseDevice(json, record.code, record.row.text("DESCRIPTION"), record.unit());
  };
}

Item panelAsBaseDevice() {
  return [](JsonWriter& json, const Record& record) {
    FillBaseDevice(json, PanelCode, record.panel.description, record.panel.UnitId(PanelCode, 0));
  };
}

Item all(Items items) {
  return [items = std::move(items)](JsonWriter& json, const Record& record) {
    for (const Item& item : items) item(json, record);
  };
}

Item object(Items members) {
  return object(nullptr, std::move(members));
}

Item object(Name name, Items members) {
  return enclosed(&JsonWriter::beginObject, name, std::move(members));
}

Item list(Items elements) {
  return list(nullptr, std::move(elements));
}

Item list(Name name, Items elements) {
  return enclosed(&JsonWriter::beginList, name, std::move(elements));
}

Item wrapped(Name name, Items members) {
  return object({object(name, std::move(members))});
}

Item device(Name name, Items members) {
  return object({object(name, std::move(members)), baseDevice()});
}

Item partOfPanel(Name name, Items members) {
  return object({object(name, std::move(members)), panelAsBaseDevice()});
}

Item when(std::function<bool(const Record&)> condition, Item then, Item otherwise) {
  return [=](JsonWriter& json, const Record& record) {
    if (const Item& chosen = condition(record) ? then : otherwise) chosen(json, record);
  };
}

Item onV8(Item then, Item otherwise) {
  return when([](const Record& record) { return record.panel.isV8; }, std::move(then), std::move(otherwise));
}

Item from(const char* table, std::function<QVariantList(const Record&)> key, Items items) {
  return [=, inside = all(std::move(items))](JsonWriter& json, const Record& record) {
    const Row row = record.panel.database.find(table, key(record)).value_or(Row());
    inside(json, {record.panel, row, record.code, record.number});
  };
}

Item fromPanel(const char* table, Items items) {
  return from(
      table, [](const Record& record) { return keyOf(record).first(2); }, std::move(items));
}

Item fromSameNumber(const char* table, Items items) {
  return from(table, keyOf, std::move(items));
}

Item eachDetail(const char* table, Item element) {
  return [=](JsonWriter& json, const Record& record) {
    for (const Row& row : record.panel.database.rows(table, keyOf(record)))
      element(json, {record.panel, row, record.code, record.number});
  };
}

Item AddBitMappings(int type, const QStringList& fields) {
  return [=](JsonWriter& json, const Record& record) {
    const int width = type == 0 ? 16 : 8;
    for (int item = 0; item < fields.size() * width; ++item)
      if (record.integer(fields[item / width]) & 1 << item % width)
        wrapped("mv_genericmapping", {fixed("itemid", item + 1), unit("primaryid"), fixed("mappingtype", type)})(
            json, record);
  };
}

}  // namespace json
