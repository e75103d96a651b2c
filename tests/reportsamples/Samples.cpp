/*
 * Fills a database with rows that a report can print, and supplies the run settings and the
 * picture to go with them. addSampleRows gathers the tables that the report names and upserts a
 * row per panel of kPanels, deriving each value from the field's type and name, the panel and
 * whether the field belongs to the key. All rows of one call share a transaction.
 */
#include "reportsamples/Samples.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QRegularExpression>

#include "database/TMyDatabase.h"

namespace {

struct SamplePanel {
  // device goes into the integer key fields that have no rule of their own, numbers into the other
  // integer fields.
  int number, nodeType, device, numbers;
};
constexpr SamplePanel kPanels[] = {
    {1, 1, 1, 1}, {2, 2, 1, 1}, {3, 1, 11, 0x5555}, {4, 2, 11, 0x5555}, {5, 0, 11, 0x5555}};

// What a report needs beyond plain values to print a row, by table.
const QHash<QString, Row> kNeeded{
    {"COMMDEVICE", {{"EXPANDERTYPE", 4}}},
    {"PORTS", {{"COMMSMODE", 4}}},
    {"ALARM", {{"DATA1", 6}, {"DATA5", 1}, {"DATA6", 0}}},
};

QString sampleText(const FieldSchema& field, int width) {
  static const QRegularExpression secret("PASSW|PASSPHRASE|ENCRYPTIONKEY|SIM_PIN|PINCARDNO|SCURITYCODE");
  if (field.name.contains(secret)) return QString(kSampleSecret).left(width);
  if (width == 1) return "1";
  // The repeated piece has 20 characters, so the text is long enough for any width. For width 50
  // it is repeated 50 / 20 + 1 = 3 times, cut to 49 characters and closed with Z, which makes a
  // lost ending visible.
  return (field.name + QString(" Warehouse MEZZANINE").repeated(width / 20 + 1)).left(width - 1) + 'Z';
}

QVariant sampleValue(const FieldSchema& field, const SamplePanel& panel, bool isKey) {
  const QDateTime moment(QDate(2024, 12, 28), QTime(22, 48, 58));
  switch (field.type) {
    case FieldType::Integer:
      if (field.name == "SYSTEMNO") return 1;
      if (field.name == "DROVANTEERNO") return panel.number;
      if (field.name == "NODETYPE") return panel.nodeType;
      // Key fields come first. Other names ending in IP0 to IP3 get 255 on every panel, as 0x5555
      // (21845) would not fit in a byte.
      return isKey ? panel.device : field.name.contains(QRegularExpression("IP[0-3]$")) ? 255 : panel.numbers;
    case FieldType::Text:
      return sampleText(field, field.width);
    case FieldType::Memo:
      return sampleText(field, 300) + "\nA second paragraph.";
    case FieldType::Boolean:
      return panel.number != 3;
    case FieldType::Date:
      return moment.date();
    case FieldType::Time:
      return moment.time();
    case FieldType::DateTime:
      return moment;
    case FieldType::Blob:
      return field.name == "PICTURE" ? samplePhoto() : QByteArray(6, 1);
  }
  return {};
}

// Gives the first key field of the row with the longest DESCRIPTION, the earliest one if several
// are equally long, and 0 for an empty list.
int codeOfLongestText(TMyDatabase& database, const QString& list) {
  const Rows rows = database.rows(list);
  const auto longest =
      std::ranges::max_element(rows, {}, [](const Row& row) { return row.text("DESCRIPTION").size(); });
  return longest == rows.end() ? 0 : longest->integer(Schema::instance().table(list).key.first());
}

}  // namespace

void addSampleRows(TMyDatabase& database, const ReportSpec& spec) {
  const report::FieldUses fields = spec.fields();
  QStringList tables{"ALRMSYS", "DROVA", spec.table};
  for (const report::FieldUse& use : fields) tables += use.table;
  tables.removeDuplicates();

  Transaction transaction(database);
  for (const QString& name : tables) {
    const TableSchema& table = Schema::instance().table(name);
    if (!table.field("SYSTEMNO") || name == "ALARMDEF") continue;  // shipped
    for (const SamplePanel& panel : kPanels) {
      Row row;
      for (const FieldSchema& field : table.fields)
        row.set(field.name, sampleValue(field, panel, table.isKey(field.name)));
      // Key fields keep their values so that rows still find each other, and panels 1 and 2 keep
      // the number 1.
      for (const report::FieldUse& use : fields)
        if (use.table == name && !use.list.isEmpty() && panel.numbers != 1 && !table.isKey(use.field))
          row.set(use.field, codeOfLongestText(database, use.list));
      row.merge(kNeeded.value(name));
      // Keys can repeat: where neither DROVANTEERNO nor NODETYPE is part of the key, panels 1 and
      // 2 yield the same one.
      database.upsert(name, row);
    }
  }
  transaction.commit();
}

const ReportSpec* findReport(const QString& entry) {
  // The elements are pointers, and the projection looks through them to the entry. allReports() is
  // called again for the end, so both calls must refer to the same range.
  const auto found = std::ranges::find(allReports(), entry, &ReportSpec::entry);
  return found == allReports().end() ? nullptr : *found;
}

ReportRun sampleRun(const ReportSpec& spec) {
  return {.system = 1,
          .panel = spec.table == "USERS" ? 1 : 0,
          .sortByDepartment = spec.asks.department,
          .more = {{"GROUP", 1}, {"REGION", 1}}};
}

QByteArray samplePhoto(int width, int height) {
  QImage image(width, height, QImage::Format_RGB32);
  image.fill(QColor(170, 200, 230));
  QPainter painter(&image);
  painter.setBrush(QColor(220, 170, 140));
  painter.drawEllipse(QPoint(width / 2, height / 2), width / 3, height / 3);
  // Painting has to end before the image is saved.
  painter.end();
  QBuffer jpeg;
  image.save(&jpeg, "JPEG");
  return jpeg.data();
}
