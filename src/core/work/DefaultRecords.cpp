/*
 * Gives the panels of the current system their default records, some copied from template tables
 * such as ALARMDEF, others from values fixed here. The writers walk over panelNumbers(), build
 * each row from key() and store it in a transaction. Most store through addIfMissing(), so running
 * them again leaves existing records as they are; the alarm groups are the exception and are
 * written over. The event names take another path: a bit mask becomes descriptions, and these
 * become EVNTDSC rows of one panel.
 */
#include "core/work/DefaultRecords.h"

#include "core/records/Panels.h"
#include "core/site/TDataModule1.h"

namespace {

constexpr size_t kAlarmGroups = 10;
constexpr size_t kAlarmGroupsWithRights = 3;  // of panels with area groups; the others are spare there
constexpr int kMasterGroupFlags = 2621395;
constexpr size_t kCommDevices = 4;
constexpr size_t kCommPaths = 10;
constexpr size_t kPathForOldFirmware = 6;  // whose settings the paths 8 and 9 take there
constexpr int kReportsAccountCodes = 194;
constexpr int kServiceTimeZone = 25;

// Flag n is bit n - 1.
const EventDescription kDoorEventFlags[] = {
    {2, "Secure Alarm"},  {3, "Secure Alarm"},  {4, "Secure Alarm"},  {5, "Secure Alarm"},
    {6, "Access Alarm"},  {7, "Access Alarm"},  {8, "24 Hr Alarm"},   {9, "Secure Alarm"},
    {10, "Secure Alarm"}, {11, "Secure Alarm"}, {13, "Access Alarm"},
};

Row key(const TDataModule1& site, int panel) {
  return {{"SYSTEMNO", site.system()}, {"DROVANTEERNO", panel}};
}

Row key(const TDataModule1& site, int panel, int device) {
  return key(site, panel).set("DEVICENO", device);
}

// Reads the panels anew at each call and keeps those whose model is in the given set, in the order
// in which panels() lists them.
std::vector<int> panelNumbers(TDataModule1& site, PanelModelSet models = Models::All) {
  std::vector<int> numbers;
  for (const Row& row : panels(site.database, site.system()))
    if (const int number = row.integer("DROVANTEERNO"); models.testFlag(site.model(number))) numbers.push_back(number);
  return numbers;
}

// The key is read from the row itself, in the order of the schema, so the row must hold every key
// field before it comes here. An existing record keeps all its fields, not only its key.
void addIfMissing(TMyDatabase& database, const QString& table, const Row& row) {
  QVariantList key;
  for (const QString& field : Schema::instance().table(table).key) key += row.value(field);
  if (!database.exists(table, key)) database.insert(table, row);
}

// What a template says about a new record: every field that the table has too, but for the key.
void fill(Row& row, const QString& table, const Row& shipped) {
  // Leaving the key out matters: the row already has its system, panel and number from key(), and
  // a template row may lend its settings to a record with another number.
  const TableSchema& schema = Schema::instance().table(table);
  for (const auto& [name, value] : shipped)
    if (schema.field(name) && !schema.isKey(name)) row.set(name, value);
}

}  // namespace

// Running this again resets the listed fields of existing groups to the template, since it ends in
// an upsert.
void CreateDefaultAlarmGroups(TDataModule1& site) {
  Transaction transaction(site.database);
  const Rows shipped = site.database.rows("ALARMDEF");
  for (size_t i = 0; i < std::min(shipped.size(), kAlarmGroups); ++i)
    for (int panel : panelNumbers(site)) {
      Row group = key(site, panel, shipped[i].integer("DEVICENO"));
      for (const char* field : {"TEXTWORD", "DESCRIPTION", "TIMEZONE", "ALTALARMGRP", "AREA", "ALRMGRPFLAGS",
                                "MENUFLAGS", "MODIFIED", "TAG"})
        group.set(field, shipped[i].value(field));
      // Here i is the position in ALARMDEF, not the group's number. On panels that aren't V8,
      // position 1 gets the flags and the area group, position 2 only the area group, and 3 to 9
      // become spare. This must follow the copying above, whose values it replaces.
      if (!site.isV8(panel)) {
        if (i == 1) group.set("ALRMGRPFLAGS", kMasterGroupFlags);
        if (i == 1 || i == 2) group.merge({{"AREAGROUPTYPE", 1}, {"AREAV10", 1}});
        if (i >= kAlarmGroupsWithRights)
          group.merge({{"DESCRIPTION", "Spare"},
                       {"AREA", 0},
                       {"ALRMGRPFLAGS", 0},
                       {"MENUFLAGS", 0},
                       {"MODIFIED", true},
                       {"TAG", QVariant()}});
      }
      site.database.upsert("ALRMGRP", group);
    }
  transaction.commit();
}

// Uses at most the first four template rows, and only for panels of the Drovanteer10 models. A
// device that exists already keeps its settings.
void CreateDefaultCommDevices(TDataModule1& site) {
  Transaction transaction(site.database);
  const Rows shipped = site.database.rows("COMMDEVICEDEF");
  for (size_t i = 0; i < std::min(shipped.size(), kCommDevices); ++i)
    for (int panel : panelNumbers(site, Models::Drovanteer10)) {
      Row device = key(site, panel, shipped[i].integer("DEVICENO"));
      fill(device, "COMMDEVICE", shipped[i]);
      addIfMissing(site.database, "COMMDEVICE", device);
    }
  transaction.commit();
}

void CreateDefaultCommPaths(TDataModule1& site) {
  Transaction transaction(site.database);
  const Rows shipped = site.database.rows("COMMPATHDEF");
  // The positions below are taken modulo the number of templates, which must not be 0.
  if (shipped.empty()) return;
  for (int panel : panelNumbers(site, Models::Drovanteer10)) {
    // The key stops at the panel and names no path: whoever has set up paths for a panel gets no
    // others added.
    if (site.database.exists("COMMPATH", {site.system(), panel})) continue;
    const bool hasAccountCodes = !site.database
                                      .select("AREA", R"(SELECT "ACCOUNTCODE" FROM "AREA" WHERE "SYSTEMNO" = ?
                                                         AND "DROVANTEERNO" = ? AND "ACCOUNTCODE" > 0)",
                                              {site.system(), panel})
                                      .empty();
    // With fewer than ten templates the positions wrap around: of four, i = 4 gives the number of
    // the first again, and addIfMissing() drops the repeated path.
    for (size_t i = 0; i < kCommPaths; ++i) {
      // Counting from 0, 7 and 8 are the eighth and ninth path. On the old firmware they keep
      // their own numbers but are filled from position 6, the seventh template.
      const bool isForOldFirmware = (i == 7 || i == 8) && site.model(panel) == PanelModel::Drovanteer10Before06;
      const int number = shipped[i % shipped.size()].integer("DEVICENO");
      Row path = key(site, panel, number);
      fill(path, "COMMPATH", shipped[(isForOldFirmware ? kPathForOldFirmware : i) % shipped.size()]);
      // Has to come after fill(), which would put the template's FORMATFLAGS back. One area with
      // an account code above 0 is enough, and only path number 1 is changed.
      if (number == 1 && hasAccountCodes) path.set("FORMATFLAGS", kReportsAccountCodes);
      addIfMissing(site.database, "COMMPATH", path);
    }
  }
  transaction.commit();
}

void CreateDefaultAreaGroups(TDataModule1& site) {
  Transaction transaction(site.database);
  for (int panel : panelNumbers(site, Models::Drovanteer10)) {
    // Areas are added only together with a new group 1, so areas that were taken out of an
    // existing group don't return.
    if (site.database.exists("AREAGROUP", {site.system(), panel, 1})) continue;
    Row group = key(site, panel, 1);
    group.merge({{"DESCRIPTION", "Area Group 1"}, {"MODIFIED", true}, {"TAG", false}});
    site.database.insert("AREAGROUP", group);
    CreateDefaultAreaGroupAreas(site, panel, 1, 1, 99);
  }
  transaction.commit();
}

// Both ends of the range are included, and a first area above the last adds nothing. Areas that
// the group has already keep their rights.
void CreateDefaultAreaGroupAreas(TDataModule1& site, int panel, int group, int firstArea, int lastArea) {
  Transaction transaction(site.database);
  for (int area = firstArea; area <= lastArea; ++area) {
    Row member = key(site, panel, group);
    member.merge({{"AREANO", area}, {"ARM", true}, {"DISARM", true}, {"RESET", true}, {"TIME", true}});
    addIfMissing(site.database, "AREAGROUPAREAS", member);
  }
  transaction.commit();
}

void CreateDefaultServiceTimeZone(TDataModule1& site) {
  Transaction transaction(site.database);
  for (int panel : panelNumbers(site)) {
    Row zone = key(site, panel, kServiceTimeZone);
    zone.merge({{"DESCRIPTION", "Service"}, {"MODIFIED", true}, {"TAG", false}});
    addIfMissing(site.database, "SOFTTZ", zone);
  }
  transaction.commit();
}

void SetDefaultSysOptFilm(TDataModule1& site) {
  Transaction transaction(site.database);
  for (int panel : panelNumbers(site)) {
    Row options = key(site, panel);
    // The two values differ in one bit: 0x238 is 0x228 with 0x10 added, which V8 panels don't get.
    options.merge({{"FILMLOW", 800}, {"FILMOUT", 1100}, {"FLAGS", site.isV8(panel) ? 0x228 : 0x238}});
    addIfMissing(site.database, "SYSOPT", options);
  }
  transaction.commit();
}

// The event's number is stored as DEVICENO. A description that is already there wins, and so does
// the first of two with the same number.
void AddEventDescriptions(TDataModule1& site, int panel, const std::vector<EventDescription>& descriptions) {
  Transaction transaction(site.database);
  for (const EventDescription& description : descriptions) {
    Row row = key(site, panel, description.number);
    row.set("DESCRIPTION", description.text);
    addIfMissing(site.database, "EVNTDSC", row);
  }
  transaction.commit();
}

// Flags of 6 have bits 1 and 2 set and give "Event Flag 2 Secure Alarm" and "Event Flag 3 Secure
// Alarm". Bits that the table doesn't list, such as those of flags 1 and 12, are passed over.
std::vector<EventDescription> doorEventFlagNames(int flags) {
  std::vector<EventDescription> names;
  for (const auto& [number, meaning] : kDoorEventFlags)
    if (flags >> (number - 1) & 1) names.push_back({number, QString("Event Flag %1 %2").arg(number).arg(meaning)});
  return names;
}

void AddDoorEventFlagNames(TDataModule1& site, int flags, int panel) {
  AddEventDescriptions(site, panel, doorEventFlagNames(flags));
}

// MAX gives one row even when the table is empty, so front() has something to read. The number
// isn't reserved: until a card is stored with it, the next call returns the same.
int NextCardId(TMyDatabase& database) {
  return database.select("USERSCARDS", R"(SELECT MAX("CARDID") AS "CARDID" FROM "USERSCARDS")")
             .front()
             .integer("CARDID") +
         1;
}
