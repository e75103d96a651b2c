#include "database/TFlushTable.h"
#include "database/TMyDatabase.h"
#include "reportlib/Runner.h"
#include "reportlib/declarations/UserParts.h"
#include "reportlib/dialogs/TMusterDlg.h"

using namespace report;

namespace {

// The database picks them, so that only those who are listed are sorted: this list is wanted in a hurry.
void walkUsers(const RowCondition& condition, const ReportSpec& spec, ReportData& data, const EachRow& each) {
  ReportRun run = data.run;
  run.condition = condition;
  ReportData narrowed(data.database, run, data.stopIfCancelled);
  walkRows(spec, narrowed, each);
}

// Whoever was never seen counts as being in region 0.
const QString kLastRegion = R"(COALESCE("LSTDR_REGION", 0))";

RowCondition MusterInQuery(const ReportRun& run) {
  const int region = run.more.integer(TMusterDlg::kRegion);
  if (!run.from.isValid()) return {kLastRegion + " = ?", {region}};
  return {kLastRegion + R"( = ? AND "LSTDR_TIME" >= ?)", {region, run.from}};
}

// Also those who were seen in the region within the time.
RowCondition MusterOutQuery(const ReportRun& run) {
  RowCondition condition{kLastRegion + " <> ?", {run.more.integer(TMusterDlg::kRegion)}};
  if (run.from.isValid()) {
    condition.sql = '(' + condition.sql + R"( OR "LSTDR_TIME" >= ?))";
    condition.values += run.from;
  }
  if (run.more.boolean(TMusterDlg::kWithoutRegion0)) condition.sql += " AND " + kLastRegion + " <> 0";
  return condition;
}

// Panels also let people in whom no upload has brought yet.
void unknownUsers(const RowCondition& condition, ReportData& data, const EachRow& each) {
  if (!data.run.department.isEmpty()) return;
  const QString sql = R"(SELECT * FROM "PASSAGES" WHERE "SYSTEMNO" = ? AND %1 ORDER BY "SYSTEMNO", "DEVICENO")";
  for (const Row& passage :
       data.database.select("PASSAGES", sql.arg(condition.sql), QVariantList{data.run.system} + condition.values)) {
    Row user = data.find("USERS", {data.run.system, QVariant()});
    user.merge(passage);
    each(user.set("LAST_NAME", "(not uploaded yet)"));
  }
}

// A list of nobody has its headings and one empty line, so that it isn't taken for a print that failed.
void musteredUsers(const ReportSpec& spec, ReportData& data, const EachRow& each) {
  const bool isOutside = data.run.more.boolean(TMusterDlg::kOutside);
  const RowCondition condition = isOutside ? MusterOutQuery(data.run) : MusterInQuery(data.run);
  bool isEmpty = true;
  const EachRow list = [&](const Row& user) {
    isEmpty = false;
    each(user);
  };
  unknownUsers(condition, data, list);
  walkUsers(condition, spec, data, list);
  if (isEmpty) each(data.find("USERS", {data.run.system, QVariant()}).set("DEPARTMENT", data.run.department));
}

// On every page: at the assembly point the list of those inside must not be taken for that of those outside.
QString whoIsMustered(const ReportRun& run) {
  const bool isOutside = run.more.boolean(TMusterDlg::kOutside);
  QString text = (isOutside ? "Outside Region " : "Inside Region ") + run.more.text(TMusterDlg::kRegion);
  const bool isEverybodyInside = isOutside && run.more.integer(TMusterDlg::kRegion) == 0 && !run.from.isValid();
  if (isEverybodyInside) text.prepend("Everybody inside: ");
  if (const QString name = run.more.text(TMusterDlg::kRegionName); !name.isEmpty()) text += " (" + name + ')';
  if (run.from.isValid())
    text += (isOutside ? ", or seen there since " : ", seen there since ") + run.from.toString("dd/MM/yyyy HH:mm:ss");
  return isOutside && run.more.boolean(TMusterDlg::kWithoutRegion0) ? text + ", without region 0" : text;
}

// Several panels may have a region of one number.
class RegionPanels {
 public:
  explicit RegionPanels(ReportData& data) : data_(data) {
    TFlushTable regions(data.database, "REGION");
    for (regions.setRange({data.run.system}); regions.next();) {
      data.stopIfCancelled();
      const Row& region = regions.row();
      const int number = region.integer("DEVICENO"), panel = region.integer("DROVANTEERNO");
      names_[{panel, number}] = region.text("DESCRIPTION");
      if (!lowest_.contains(number)) lowest_[number] = panel;
      if (const std::pair named(number, region.text("DESCRIPTION")); !byName_.contains(named)) byName_[named] = panel;
    }
  }

  // The panel of the user's last door. Where that door leads elsewhere, the name that the region had tells its panel.
  int panelOf(const Row& user) const {
    const int number = user.integer("LSTDR_REGION"), last = user.integer("LST_DROVA");
    const int usual = names_.contains({last, number}) ? last : lowest_.value(number, last);
    const QString name = user.text("LST_REGIONSTR");
    if (names_.value({last, number}) == name || isBehindLastDoor(number, user)) return usual;
    return byName_.value({number, name}, usual);
  }

 private:
  bool isBehindLastDoor(int number, const Row& user) const {
    const Row door = data_.find("DOOR", {data_.run.system, user.value("LST_DROVA"), user.value("LST_DOOR")});
    return door.integer("REGIONIN", -1) == number || door.integer("REGIONOUT", -1) == number;
  }

  ReportData& data_;
  QHash<std::pair<int, int>, QString> names_;  // by panel and number
  QHash<int, int> lowest_;
  QHash<std::pair<int, QString>, int> byName_;
};

void locatedUsers(const ReportSpec& spec, ReportData& data, const EachRow& each) {
  const RegionPanels panels(data);

  // The users come by region, and in each they are listed by panel.
  std::map<int, std::map<int, Rows>> found;
  const auto listBelow = [&](int region) {
    for (; !found.empty() && found.begin()->first < region; found.erase(found.begin()))
      for (auto& [panel, users] : found.begin()->second)
        for (Row& user : users) each(user.set("REGIONPANEL", panel));
  };
  const EachRow add = [&](const Row& user) {
    found[user.integer("LSTDR_REGION")][panels.panelOf(user)].push_back(user);
  };
  const QVariant chosen = data.run.more.value(TMusterDlg::kRegion);
  const RowCondition isThere =
      chosen.isNull() ? RowCondition{R"("LSTDR_REGION" IS NOT NULL)"} : RowCondition{R"("LSTDR_REGION" = ?)", {chosen}};
  unknownUsers(isThere, data, add);
  walkUsers(isThere, spec, data, [&](const Row& user) {
    listBelow(user.integer("LSTDR_REGION"));
    add(user);
  });
  listBelow(ReportRun::kLastNumber);
}

// Also on every page: whoever is missing may have gone through the door of a panel that isn't heard.
Section silence() {
  const Condition isSilent(
      {}, [](const Record& record) { return !record.run().more.text(TMusterDlg::kSilence).isEmpty(); });
  const auto text = [](const ReportRun& run) {
    return run.more.text(TMusterDlg::kSilence) + " People may be missing here, or in the wrong place.";
  };
  return paragraph(ofRun(text), Qt::AlignLeft, {.bold = true}).when(isSilent);
}

const Value kRegionId = joined({"REGIONPANEL", "LSTDR_REGION"}, ".");
const Related kRegion{"REGION", {"SYSTEMNO", "REGIONPANEL", "LSTDR_REGION"}};

}  // namespace

// clang-format off
extern const ReportSpec TMusterReportFrm{
    .entry = "DoMuster_Report",
    .dialog = [](Workspace& workspace, const ReportRun& preset) { return new TMusterDlg(workspace, preset, false); },
    .title = "Muster Report", .table = "USERS", .rows = musteredUsers,
    .layout = {.heading = "Muster Details", .paper = Paper::Letter, .generatedBy = false,
        .pageHeader = {paragraph(ofRun(whoIsMustered), Qt::AlignLeft, {.bold = true}), silence()},
        .groups = {byDepartment()},
        .record = {lines({{"User No.", "DEVICENO"}, item("First Name", "FIRST_NAME").width(2.6),
                          item("Last Name", "LAST_NAME").width(2.6), item("Last Region", "LSTDR_REGION").width(1.3),
                          item("Time", "LSTDR_TIME").width(1.9)})}}};

extern const ReportSpec TUserLocationFrm{
    .entry = "DoUsersByRegion_Report",
    .dialog = [](Workspace& workspace, const ReportRun& preset) { return new TMusterDlg(workspace, preset, true); },
    .title = "User Location Report", .table = "USERS", .order = {"LSTDR_REGION"},
    .rows = locatedUsers, .reads = uses({"LST_DROVA", "LST_DOOR", "LST_REGIONSTR"}), .makes = {"REGIONPANEL"},
    .layout = {.heading = "User Location Report", .generatedBy = false, .pageHeader = {silence()},
        .groups = {byDepartment(),
                   {kRegionId, {gap(), block({{"Region:", kRegionId}, item("Desc:", kRegion.value("DESCRIPTION")).span(2)})}}},
        .record = {lines({item("Time", "LSTDR_TIME").width(2.6), item("Last Door", "LST_DOORSTR").width(4.2),
                          item("First Name", "FIRST_NAME").width(2.8), item("Surname", "LAST_NAME").width(2.8),
                          {"ID", "DEVICENO"}})}}};
// clang-format on
