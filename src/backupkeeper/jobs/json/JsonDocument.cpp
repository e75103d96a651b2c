#include "backupkeeper/jobs/json/JsonDocument.h"

#include "backupkeeper/jobs/json/JsonGroups.h"
#include "core/records/PanelModel.h"
#include "database/Schema.h"
#include "database/longwork/Snapshot.h"

using namespace json;

namespace {

const std::vector<Group>& groups() {
  static const std::vector<Group> kGroups{AddArea(),
                                          AddAreaGroup(),
                                          AddInput(),
                                          AddRas(),
                                          AddDgp(),
                                          AddRelay(),
                                          AddMacroLogic(),
                                          AddDoor(),
                                          AddFloor(),
                                          AddLift(),
                                          AddRegion(),
                                          AddAutomationZone(),
                                          AddSystemOptions(),
                                          AddTimers(),
                                          AddAutoArmDisarm(),
                                          AddUserCategory(),
                                          AddAreaLink(),
                                          AddInputShunt(),
                                          AddEventDescription(),
                                          AddSummaryEvents(),
                                          AddCommHardware(),
                                          AddCommPath(),
                                          AddPrinter(),
                                          AddTextWord(),
                                          AddV8Ethernet(),
                                          AddV8Comms(),
                                          AddAlarmGroup(),
                                          AddDoorGroup(),
                                          AddFloorGroup(),
                                          AddPanelTimeZone(),
                                          AddSoftTimeZone(),
                                          AddHoliday(),
                                          AddHolidayType(),
                                          AddDgpMacroLogic(),
                                          AddPanelRecord()};
  return kGroups;
}

Item AddInfoObject() {
  return object(
      {list("info", {object({fixed("app version", "Morva 3.4"), fixed("db version", "Database version 1.0.5600")})})});
}

Item systemObject() {
  const Items system{boolean("ignorepanelevents", "IGNOREEVENTS"), null("noteid"), fixed("readonlyflag", true),
                     text("systemdesc", "DESCRIPTION")};
  return object(
      {list("system", {list({object({object("notes", {fixed("notes", "")}), object("mv_system", system)})})})});
}

QByteArray title(const QString& what, const Row& row, int number) {
  const QString description = row.text("DESCRIPTION");
  return QString("%1 '%2' export file")
      .arg(what, description.isEmpty() ? QString::number(number) : description)
      .toUtf8();
}

class Export {
 public:
  Export(Snapshot& database, const JsonDocument& document) : database_(database), document_(document) {}

  QStringList run() {
    json_.beginObject();
    document_.panel == 0 ? addSystem() : addOnePanel();
    json_.end();
    document_.write(json_.take());
    return unsupported_;
  }

 private:
  void addSystem() {
    const Row system = database_.find("ALRMSYS", {document_.system}).value_or(Row());
    const Panel none{database_, unsupported_, document_.system};
    const Rows panels = database_.rows("DROVA", {document_.system});
    json_.beginList(title("System", system, document_.system).constData());
    systemObject()(json_, {none, system});
    for (int done = 0; const Row& panel : panels) {
      document_.progress(done++, int(panels.size()));
      AddPanelGroups(nullptr, panel);
    }
    AddInfoObject()(json_, {none, system});
    json_.end();
  }

  void addOnePanel() {
    if (const auto panel = database_.find("DROVA", {document_.system, document_.panel}))
      AddPanelGroups(title("Panel", *panel, document_.panel).constData(), *panel);
  }

  void AddPanelGroups(Name name, const Row& row) {
    const bool isV8 = modelOfNodeType(row.integer("NODETYPE", 2)) == PanelModel::V8;
    const Panel panel{database_, unsupported_, document_.system, row.integer("DROVANTEERNO"), row.text("DESCRIPTION"),
                      isV8};
    json_.beginList(name);
    for (const Group& group : groups()) AddRecordGroup(panel, group);
    AddInfoObject()(json_, {panel, row});
    json_.end();
    document_.write(json_.take());
  }

  void AddRecordGroup(const Panel& panel, const Group& group) {
    json_.beginObject();
    json_.beginList(group.label);
    const QStringList& key = Schema::instance().table(group.table).key;
    database_.forEach(group.table, {{"SYSTEMNO", panel.system}, {"DROVANTEERNO", panel.number}}, [&](const Row& row) {
      AddDeviceEntry(group, {panel, row, group.code, key.size() > 2 ? row.integer(key.last()) : 0});
    });
    if (group.last) group.last(json_, {panel, Row()});
    json_.end();
    json_.end();
  }

  void AddDeviceEntry(const Group& group, const Record& record) {
    if (group.leavesOut && group.leavesOut(record)) return;
    json_.beginList();
    for (const Item& element : group.entry) element(json_, record);
    json_.end();
  }

  Snapshot& database_;
  const JsonDocument& document_;
  JsonWriter json_;
  QStringList unsupported_;
};

}  // namespace

QStringList WriteJsonDocument(Snapshot& database, const JsonDocument& document) {
  return Export(database, document).run();
}
