#include "core/conversion/Migration.h"
#include "core/records/ExpanderNumbers.h"
#include "core/records/TMacroData.h"
#include "core/work/defaults/DefaultRecords.h"

namespace {

constexpr int kStation = 10'000;      // DIALACC1 is a station and an account, SSAAAA
constexpr int kMacroActsOnInput = 1;  // RULE5_EVNTRLY of the panel's own macros

void countOnControllers(Migration& migration) {
  const std::pair<const char*, QStringList> tables[] = {
      {"DOOR",
       {"LOCKRELAYNO", "DOORINPUTNO", "FORCEDRELAY", "FAULTRELAY", "DOTLINPUTNO", "EGRESSINPUTNO", "DOTLRELAY",
        "WARNINGRELAY"}},
      {"CONTRLR", {"MAINFAILRELAY", "LOWBATTERYRELAY", "TAMPERRELAY"}},
      {"LIFTS", {"SECURITYINPUT", "STARTINPUT"}},
  };
  for (const auto& table : tables)
    migration.changeEach(table.first, [&](const Row& record) {
      Row fields;
      for (const QString& field : table.second)
        if (!record.isNothing(field)) fields.set(field, numberOnController(record.integer(field)));
      return fields;
    });
}

void keepV8Numbering(Migration& migration) {
  TMyDatabase& database = migration.site.database;
  const Row defaults = defaultSystemOptions(PanelModel::Drovanteer10);
  const auto stored = database.find("SYSOPT", migration.key());
  Row options = stored ? Row() : defaults;
  const int flags = stored.value_or(defaults).integer("FLAGS", defaults.integer("FLAGS"));
  options.merge(
      {{"SYSTEMNO", migration.site.system()}, {"DROVANTEERNO", migration.panel}, {"FLAGS", flags | 1 << kV8Numbering}});
  database.upsert("SYSOPT", options);
}

// Whatever names an input moves too, also where the input has no record: its old number may soon be another wire's.
void RenumberInputs(Migration& migration) {
  std::set<int> expanders;
  for (const Row& expander : migration.rows("DGP")) expanders.insert(expander.integer("DEVICENO"));
  const auto renumbered = [&](const Row& record, const char* field) {
    return record.isNothing(field) ? Row() : Row{{field, newInputNumber(record.integer(field), expanders)}};
  };

  // From the top, so that no input meets one that hasn't moved yet.
  for (int input = kV8Inputs; input > 0; --input) {
    const int moved = newInputNumber(input, expanders);
    if (moved == input) continue;
    migration.updateAll("INPUTS", R"("DEVICENO" = ?)", R"("DEVICENO" = ?)", {moved, input});
    migration.updateAll("MAPLIST", R"("DEVICENO" = ?)", R"("DEVICENO" = ? AND "DEVTYPE" = ?)",
                        {moved, input, int(RecordType::Input)});
    // Pending alarms lead to the input's icon and instructions.
    migration.updateAll("ALARMAC", R"("DEVNO" = ?)", R"("DEVNO" = ? AND "DEVTYPE" = ?)",
                        {moved, input, int(RecordType::Input)});
  }
  migration.changeEach("INPTSHNT", [&](const Row& shunt) { return renumbered(shunt, "INPUTNOTOSHUNT"); });
  migration.changeEach("MCRLOGIC", [&](const Row& macro) {
    return macro.integer("RULE5_EVNTRLY") == kMacroActsOnInput ? renumbered(macro, "RULE5_NUMBER") : Row();
  });
  for (QString& note : migration.summary.ConversionNotes)
    if (const int input = note.startsWith("Input ") ? note.section(' ', 1).toInt() : 0;
        newInputNumber(input, expanders) != input)
      note += QString(" (now %1)").arg(newInputNumber(input, expanders));
}

int newMacroValue(int value, int rule, InputNumbers inputs) {
  using namespace MacroValue;
  const auto isAmong = [value](int first, int count) { return value >= first && value < first + count; };
  if (isAmong(Input, kV8Inputs) && inputs == InputNumbers::Renumbered)
    return Input - 1 + numberOnController(value - Input + 1);
  if (rule == MacroKinds::kActivate) return value;
  if (isAmong(V8AreaSecure, kV8Areas)) return value - V8AreaSecure + AreaSecure;
  if (isAmong(V8AreaInAlarm, kV8Areas)) return value - V8AreaInAlarm + AreaInAlarm;
  return value;
}

// The value is what travels; kind and number follow from it.
void migrateControllerMacros(Migration& migration, InputNumbers inputs) {
  migration.changeEach("CONTRLRM", [&](const Row& macro) {
    Row fields;
    for (int rule = 1; rule <= MacroKinds::kActivate; ++rule) {
      const QString field = ruleField(rule, "CALCVAL");
      const int value = newMacroValue(macro.integer(field), rule, inputs);
      if (value == macro.integer(field)) continue;
      MacroKinds(migration.site.database.rows(MacroKinds::tableOf(rule)), macro.integer("DEVICENO"))
          .mapRule(fields.set(field, value), rule);
    }
    return fields;
  });
}

// A group of eight relays is now named by its first, and the lamps no longer show fixed areas.
void migrateArmingStations(Migration& migration) {
  migration.changeEach("RAS", [](const Row& station) {
    Row fields;
    if (const int group = station.integer("RELAYCONTROLGROUP"); group != 0)
      fields.set("RELAYCONTROLGROUP", 8 * group - 7);
    for (int area = 1; area <= kV8Areas; ++area) fields.set(QString("LED%1AREA").arg(area), area);
    return fields;
  });
}

void moveAccountsToAreas(Migration& migration) {
  migration.changeEach("COMMS", [&](const Row& comms) {
    migration.summary.reported = comms.integer("FORMAT") != 0;
    Row cleared;
    for (int area = 1; area <= kV8Areas; ++area) {
      const QString field = QString("DIALACC%1").arg(area);
      QVariant account = comms.value(field);
      if (area == 1 && !account.isNull()) {
        migration.summary.station = account.toInt() / kStation;
        account = account.toInt() % kStation;
      }
      migration.site.database.update("AREA", migration.key({area}), {{"ACCOUNTCODE", account}});
      cleared.set(field, 0);
    }
    return cleared;
  });
}

// No field of an editor holds it.
void giveStationToCommPaths(Migration& migration) {
  if (migration.summary.station == 0) return;
  CreateDefaultCommPaths(migration.site);
  migration.updateAll("COMMPATH", QString(R"("STATIONNO" = %1)").arg(migration.summary.station));
}

}  // namespace

void MigrateRecords(Migration& migration, InputNumbers inputs) {
  TDataModule1& site = migration.site;
  site.queue.removeAll(site.system(), migration.panel);
  CreateDefaultAlarmGroups(site);  // whose groups 2 and 3 have area group 1
  // Before any record can be given that group for the areas that it had.
  CreateDefaultAreaGroupAreas(site, migration.panel, 1, 2, kV8Areas);
  MigrateAreas(migration);
  CreateDefaultAreaGroups(site);

  countOnControllers(migration);
  inputs == InputNumbers::AsOnV8 ? keepV8Numbering(migration) : RenumberInputs(migration);
  migrateControllerMacros(migration, inputs);
  migrateArmingStations(migration);
  migration.updateAll("INPTSHNT", R"("RASDOORNO" = "DEVICENO")");  // on a V8 panel it belongs to that station anyway
  moveAccountsToAreas(migration);
  giveStationToCommPaths(migration);
  // A V8 panel knows the first day alone. The last one may be left from before the holiday was moved there.
  migration.updateAll("HOLIDAY", R"("HOLIDAYTYPE" = 1, "DATEEND" = "HOLIDAYDATE", "RECURRING" = 'F')");
  migration.updateAll("CONTRLR", R"("STARTINGAREANO" = 1)");
}
