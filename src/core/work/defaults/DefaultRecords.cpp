#include "core/work/defaults/DefaultRecords.h"

#include <QSet>
#include <algorithm>

#include "core/records/AlarmGroupOptions.h"
#include "core/site/TDataModule1.h"
#include "core/work/defaults/PanelFilling.h"
#include "machine/secrets/DefaultSecurityPassword.h"

namespace {

constexpr size_t kAlarmGroupsWithRights = 3;  // of panels with area groups; the others are spare there
constexpr int kMasterGroupFlags = 2621395;
constexpr size_t kCommDevices = 4;
constexpr size_t kCommPaths = 10;
constexpr size_t kPathForOldFirmware = 6;  // whose settings the paths 8 and 9 take there
constexpr int kPathWithoutFormat = 4;
constexpr int kReportsAccountCodes = 194;
constexpr int kAreas = 99;
constexpr int kServiceTimeZone = 25;

// Flag n is bit n - 1.
const EventDescription kDoorEventFlags[] = {
    {2, "Secure Alarm"},  {3, "Secure Alarm"},  {4, "Secure Alarm"},  {5, "Secure Alarm"},
    {6, "Access Alarm"},  {7, "Access Alarm"},  {8, "24 Hr Alarm"},   {9, "Secure Alarm"},
    {10, "Secure Alarm"}, {11, "Secure Alarm"}, {13, "Access Alarm"},
};

// What a template says about a new record: every field that the table has too, but for the key. It has no TAG until it
// is uploaded or saved, for the panel has settings of its own.
Row ofTemplate(const QString& table, int number, const Row& shipped) {
  const TableSchema& schema = Schema::instance().table(table);
  Row row{{"DEVICENO", number}};
  for (const auto& [name, value] : shipped)
    if (schema.field(name) && !schema.isKey(name) && name != "TAG") row.set(name, value);
  return row;
}

Row alarmGroup(const Rows& shipped, size_t place, bool hasAreaGroups) {
  Row group;
  for (const char* field : {"DEVICENO", "TEXTWORD", "DESCRIPTION", "TIMEZONE", "ALTALARMGRP", "AREA", "ALRMGRPFLAGS",
                            "MENUFLAGS", "MODIFIED", "TAG"})
    group.set(field, shipped[place].value(field));
  if (!hasAreaGroups) return group;
  if (place == 1) group.set("ALRMGRPFLAGS", kMasterGroupFlags);
  if (place == 1 || place == 2) group.merge({{"AREAGROUPTYPE", 1}, {"AREAV10", 1}});
  if (place >= kAlarmGroupsWithRights)
    group.merge({{"DESCRIPTION", "Spare"},
                 {"AREA", 0},
                 {"ALRMGRPFLAGS", 0},
                 {"MENUFLAGS", 0},
                 {"MODIFIED", true},
                 {"TAG", QVariant()}});
  return group;
}

// A template only says whether a path has a password; which one is a setting.
Row pathOfTemplate(int number, const Row& shipped) {
  Row path = ofTemplate("COMMPATH", number, shipped);
  if (!path.text("PASSWORD").isEmpty()) path.set("PASSWORD", defaultSecurityPassword());
  return path;
}

Row commPath(const Rows& shipped, size_t place, PanelModel model) {
  const bool isForOldFirmware = (place == 7 || place == 8) && model == PanelModel::Drovanteer10Before06;
  return pathOfTemplate(shipped[place % shipped.size()].integer("DEVICENO"),
                        shipped[(isForOldFirmware ? kPathForOldFirmware : place) % shipped.size()]);
}

PanelFilling::Panels withAccountCodes(TDataModule1& site, PanelFilling::Panels panels) {
  const Rows rows = site.database.select(
      "AREA", R"(SELECT DISTINCT "DROVANTEERNO" FROM "AREA" WHERE "SYSTEMNO" = ? AND "ACCOUNTCODE" > 0)",
      {site.system()});
  QSet<int> having;
  for (const Row& row : rows) having.insert(row.integer("DROVANTEERNO"));
  std::erase_if(panels, [&](int panel) { return !having.contains(panel); });
  return panels;
}

void addAreas(PanelFilling& filling, const PanelFilling::Panels& panels, int group, int firstArea, int lastArea) {
  filling.addEach("AREAGROUPAREAS",
                  {{"DEVICENO", group}, {"ARM", true}, {"DISARM", true}, {"RESET", true}, {"TIME", true}},
                  {firstArea, lastArea}, panels);
}

}  // namespace

// At once, since a list may be about to show those of any panel.
void CreateDefaultAlarmGroups(TDataModule1& site) {
  PanelFilling filling(site);
  const Rows shipped = site.database.rows("ALARMDEF");
  for (const PanelModelSet models : {Models::V8, Models::Drovanteer10})
    for (size_t i = 0; i < std::min<size_t>(shipped.size(), kFixedAlarmGroups); ++i) {
      const Row group = alarmGroup(shipped, i, models != Models::V8);
      filling.setAnew("ALRMGRP", group, filling.without("ALRMGRP", group, models));
    }
  filling.write();
}

void CreateDefaultCommDevices(TDataModule1& site) {
  PanelFilling filling(site);
  const Rows shipped = site.database.rows("COMMDEVICEDEF");
  for (size_t i = 0; i < std::min(shipped.size(), kCommDevices); ++i) {
    const int number = shipped[i].integer("DEVICENO");
    filling.add("COMMDEVICE", ofTemplate("COMMDEVICE", number, shipped[i]),
                filling.without("COMMDEVICE", {{"DEVICENO", number}}, Models::Drovanteer10));
  }
  filling.writeInSteps();
}

void CreateDefaultCommPaths(TDataModule1& site) {
  PanelFilling filling(site);
  const Rows shipped = site.database.rows("COMMPATHDEF");
  for (const PanelModel model : {PanelModel::Drovanteer10Before06, PanelModel::Drovanteer10}) {
    const PanelFilling::Panels panels = filling.without("COMMPATH", {}, model);
    for (size_t i = 0; i < kCommPaths && !shipped.empty() && !panels.empty(); ++i) {
      const Row path = commPath(shipped, i, model);
      if (path.integer("DEVICENO") == 1)
        filling.add("COMMPATH", Row(path).set("FORMATFLAGS", kReportsAccountCodes), withAccountCodes(site, panels));
      filling.add("COMMPATH", path, panels);
    }
  }
  filling.writeInSteps();
}

Row commPathDefaults(TMyDatabase& database, int format) {
  for (const Row& shipped : database.rows(format == 0 ? "COMMPATHDEF" : "COMMPATHFORMATDEFAULTS"))
    if (format == 0 ? shipped.integer("DEVICENO") == kPathWithoutFormat : shipped.integer("FORMAT") == format) {
      Row settings = pathOfTemplate(0, shipped);
      settings.remove("DEVICENO");
      return settings;
    }
  return {};
}

void CreateDefaultAreaGroups(TDataModule1& site) {
  PanelFilling filling(site);
  const PanelFilling::Panels panels = filling.without("AREAGROUP", {{"DEVICENO", 1}}, Models::Drovanteer10);
  filling.add("AREAGROUP", {{"DEVICENO", 1}, {"DESCRIPTION", "Area Group 1"}, {"MODIFIED", true}, {"TAG", false}},
              panels);
  addAreas(filling, panels, 1, 1, kAreas);
  filling.writeInSteps();
}

void CreateDefaultAreaGroupAreas(TDataModule1& site, int panel, int group, int firstArea, int lastArea) {
  PanelFilling filling(site);
  addAreas(filling, {panel}, group, firstArea, lastArea);
  filling.write();
}

void CreateDefaultServiceTimeZone(TDataModule1& site) {
  PanelFilling filling(site);
  filling.add("SOFTTZ",
              {{"DEVICENO", kServiceTimeZone}, {"DESCRIPTION", "Service"}, {"MODIFIED", true}, {"TAG", false}},
              filling.without("SOFTTZ", {{"DEVICENO", kServiceTimeZone}}));
  filling.write();
}

Row defaultSystemOptions(PanelModelSet models) {
  return {{"FILMLOW", 800}, {"FILMOUT", 1100}, {"FLAGS", models == Models::V8 ? 0x228 : 0x238}};
}

void SetDefaultSysOptFilm(TDataModule1& site) {
  PanelFilling filling(site);
  for (const PanelModelSet models : {Models::V8, Models::Drovanteer10})
    filling.add("SYSOPT", defaultSystemOptions(models), filling.without("SYSOPT", {}, models));
  filling.write();
}

std::vector<EventDescription> doorEventFlagNames(int flags) {
  std::vector<EventDescription> names;
  for (const auto& [number, meaning] : kDoorEventFlags)
    if (flags >> (number - 1) & 1) names.push_back({number, QString("Event Flag %1 %2").arg(number).arg(meaning)});
  return names;
}

int NextCardId(TMyDatabase& database) {
  return database.select("USERSCARDS", R"(SELECT MAX("CARDID") AS "CARDID" FROM "USERSCARDS")")
             .front()
             .integer("CARDID") +
         1;
}
