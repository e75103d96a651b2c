#include "core/records/Panels.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/schedules/HolidayTypeHints.h"

using namespace fields;

namespace {

constexpr int kNameLength = 40;

QString nameField(int type) {
  return QString("_NAME%1").arg(type);
}

template <class Make>
auto forEachType(Make make) {
  std::vector<decltype(make(1))> all;
  for (int type = 1; type <= kHolidayTypes; ++type) all.push_back(make(type));
  return all;
}

const EditorSpec kHolidayTypeNames{
    .caption = "Holiday Type",
    .help = 501,
    .recordType = RecordType::HolidayType,
    .table = "HOLIDAYTYPE",
    .transfers = false,
    .notFound = "Record not found\nDo you want to create a new record",
    .rowsAreOneRecord = true,
    .without = {EditorCommand::Download, EditorCommand::Upload, EditorCommand::Search, EditorCommand::Print,
                EditorCommand::Cancel},
    .pages = {{"", {{"", forEachType([](int type) {
                       return text(nameField(type), QString::number(type), kNameLength);
                     })}}}},
    .checks = forEachType([](int type) { return legalText(nameField(type)); }),
};

// The names of a panel's eight holiday types, which the panel itself never learns.
class TE_HolidayTypeFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void loaded() override {
    for (const Row& type : database().rows(table(), key()))
      pages().setValues({{nameField(type.integer("DEVICENO")), type.value("DESCRIPTION")}});
  }

  void WriteRecord(const Row& changes) override {
    for (int type = 1; type <= kHolidayTypes; ++type)
      if (changes.has(nameField(type)) || !database().exists(table(), {system(), panel(), type}))
        database().upsert(table(), {{"SYSTEMNO", system()},
                                    {"DROVANTEERNO", panel()},
                                    {"DEVICENO", type},
                                    {"DESCRIPTION", pages().value(nameField(type))}});
  }

  // The first panel without names.
  QVariantList newKey() const override {
    for (const Row& row : panels(database(), system()))
      if (const QVariantList key{system(), row.value("DROVANTEERNO")}; !database().exists(table(), key)) return key;
    throw Stopped();
  }

  QString BuildCaption() const override { return QString("Holiday Type: Drova %1").arg(panel()); }
};

}  // namespace

extern const WindowSpec kHolidayTypeEditor = editor<TE_HolidayTypeFrm>("TE_HolidayTypeFrm", kHolidayTypeNames);
