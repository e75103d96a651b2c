/*
 * Declares five reports on users, with the functions that compute their less direct values: group
 * lists, hidden PINs, card states and texts of the run. A record's GROUPS field packs a group
 * number per panel and kind, which UserGroups unpacks; the helpers then look up names, test for
 * presence or compare with the panel of the run. What dialogs or callers choose travels in
 * ReportRun, partly as named entries in run.more, and is read back while the report prints. The
 * exported functions at the end start three of the reports with such values.
 */
#include "base/Export.h"
#include "core/records/UserAccess.h"
#include "core/users/UserGroups.h"
#include "database/TMyDatabase.h"
#include "machine/secrets/layoututil.h"
#include "reportlib/Library.h"
#include "reportlib/declarations/UserParts.h"
#include "reportlib/dialogs/TJrnlRptSelDlg.h"
#include "reportlib/dialogs/TUserGroupSel.h"

using namespace report;

namespace {

using enum GroupKind;

// Unpacks the field anew on each call, so the loops over panels call it once, before they start.
UserGroups groupsOf(const Record& user) {
  return UserGroups(user.value("GROUPS").toByteArray());
}

// `text` gets "1.2.5, " and the group's description; nothing where the group has no row.
Value groupList(GroupKind kind, std::function<QString(const QString& id, const std::optional<QString>& name)> text) {
  Value list = computed({"GROUPS"}, [=](const Record& user) {
    const UserGroups groups = groupsOf(user);
    const int system = user.run().system;
    QString all;
    for (int panel = 1; panel <= UserGroups::kPanels; ++panel) {
      const int number = groups.at(panel, kind);
      // Zero stands for no group of this kind on the panel.
      if (number == 0) continue;
      const Row group = user.data.find(groupKind(kind).table, {system, panel, number});
      all += text(QString("%1.%2.%3, ").arg(system).arg(panel).arg(number),
                  group.isNothing("DEVICENO") ? std::nullopt : std::optional(group.text("DESCRIPTION")));
    }
    // Takes off the line break or blank that `text` left after the last group.
    return all.trimmed();
  });
  // computed() was told of GROUPS only, but the function also reads the description from the
  // group's own table, so that field is added here.
  list.fields += uses({"DESCRIPTION"}, groupKind(kind).table);
  return list;
}

// A group without a row still gets its line, as "1.2.5, Not Programmed".
Value groupsBelowEachOther(GroupKind kind) {
  return groupList(
      kind, [](const QString& id, const auto& name) -> QString { return id + name.value_or("Not Programmed") + '\n'; });
}

// Looks at the numbers alone, not at whether the groups have rows, and stops at the first one that
// isn't 0.
Condition hasGroups(GroupKind kind) {
  return {{"GROUPS"}, [kind](const Record& user) {
            const UserGroups groups = groupsOf(user);
            for (int panel = 1; panel <= UserGroups::kPanels; ++panel)
              if (groups.at(panel, kind) != 0) return true;
            return false;
          }};
}

// Here a group without a row is left out, while one named Lobby prints "1.2.5, (Lobby);" with the
// next one behind it.
Section groupsInJournal(const Label& label, GroupKind kind) {
  const auto text = [](const QString& id, const auto& name) {
    return name ? QString(id + '(' + *name + "); ") : QString();
  };
  return memo(label, groupList(kind, text)).when(hasGroups(kind));
}

// Serves reports about a single panel. A run with panel 0, which stands for all panels in the
// selection dialog, throws here before at() is reached.
int groupOnPanelOfRun(const Record& user, GroupKind kind) {
  const int panel = user.run().panel;
  if (panel < 1 || panel > UserGroups::kPanels) throw std::out_of_range("The Drovanteer must be from 1 to 1024");
  return groupsOf(user).at(panel, kind);
}

// Group 12 on panel 3 prints "3.12".
Value groupInSummary(GroupKind kind) {
  return computed({"GROUPS"}, [kind](const Record& user) {
    const int group = groupOnPanelOfRun(user, kind);
    return group == 0 ? QString("-") : QString("%1.%2").arg(user.run().panel).arg(group);
  });
}

// The choice of kind arrives as a number under kKind. It must be the value of a GroupKind, as the
// cast doesn't check it.
GroupKind kindOf(const ReportRun& run) {
  return GroupKind(run.more.integer(TUserGroupSel::kKind));
}

// Decides for TGroupReport, through `.keeps`, which users stay: those whose group on the run's
// panel has the chosen number.
bool doesgroupexist(const Record& user) {
  return groupOnPanelOfRun(user, kindOf(user.run())) == user.run().more.integer(TUserGroupSel::kNumber);
}

// It selects STATUS, which the index of PINs lacks: else SQLite would read that index to its end for each user.
bool hasCardWithPin(const Record& user) {
  // A PINCARDNO that is NULL is passed over too, since in SQL a comparison with NULL is never
  // true.
  const QString sql =
      R"(SELECT "STATUS" FROM "USERSCARDS" WHERE "SYSTEMNO" = ? AND "DEVICENO" = ? AND "PINCARDNO" <> '')";
  TMyDatabase& database = user.data.database;
  return !database.select("USERSCARDS", database.limited(sql, 1), {user.value("SYSTEMNO"), user.value("DEVICENO")})
              .empty();
}

// Both ends count as inside, and an end that isn't valid leaves that side open.
bool isInPeriod(const Record& entry) {
  const QDateTime changed = entry.value("CHANGEDATE").toDateTime();
  const ReportRun& run = entry.run();
  return (!run.from.isValid() || changed >= run.from) && (!run.to.isValid() || changed <= run.to);
}

// Decodes the stored text just for its length: a PIN of four characters prints "####".
QString hiddenPin(const Record& record) {
  return QString(DecodeOperatorPassword(record.text("PINCARDNO")).size(), '#');
}

QString statusOfCard(const Record& card) {
  return card.isNothing("STATUS") ? QString() : cardStatusName(CardStatus(card.integer("STATUS")));
}

// This rests on the order of CardStatus, where each value from ReAssigned to Expired counts as out
// of use. A value added between them would be highlighted as well.
bool isOutOfUse(const Record& card) {
  const auto status = CardStatus(card.integer("STATUS"));
  return status >= CardStatus::ReAssigned && status <= CardStatus::Expired;
}

QString captionInAlbum(const Record& user) {
  return QString("%1: %2, %3").arg(user.text("DEVICENO"), user.text("LAST_NAME"), user.text("FIRST_NAME"));
}

// Keeps the pointer, not a copy of the text, and reads it when the report runs, so `name` has to
// be a literal or a constant that lives as long.
Value ofMore(const char* name) {
  return ofRun([name](const ReportRun& run) { return run.more.text(name); });
}

// clang-format off
const Value kPanelOfRun = ofRun([](const ReportRun& run) { return QString::number(run.panel); });
// Used in the heading and as a caption of TGroupReport, so both follow the chosen kind.
const Value kGroupKind = ofRun([](const ReportRun& run) { return QString(groupKind(kindOf(run)).name); });
const Value kHasPin = yesNo({{"SYSTEMNO", "DEVICENO"}, hasCardWithPin});
const Value kPin = computed({"PINCARDNO"}, hiddenPin);
const Value kType = listed("USERTYPE", "USRTYP");
const Value kStatus = coded("STATUS", {{1, "Active"}, {2, "Void"}, {3, "Lost"}, {4, "Expired"}});
// Leaves out code 1, which kStatus calls "Active". The group report prints this behind the last
// name, so code 3 puts "(Lost)" there.
const Value kShutOut = coded("STATUS", {{2, "(Void)"}, {3, "(Lost)"}, {4, "(Expired)"}});
const Items kContact{{"Department", "DEPARTMENT"}, {"Member", "MEMBER"}, {"Phone #", "PHONE"}, {"Ext", "EXTENSION"}};
const Items kPeriod{
    item("Start Date", formatted("START_DATE", "dd/MM/yyyy")).onNewRow(), {"Start Time", formatted("START_TIME", "HH:mm:ss")},
    {"End Date", formatted("END_DATE", "dd/MM/yyyy")}, {"End Time", formatted("END_TIME", "HH:mm:ss")}};
const Section kOptions = block({{"Card Only", TQRLed("CARDONLY")}, {"Long Access", TQRLed("LONGACCESS")},
                                {"Trace", TQRLed("USERTRACE")}, {"Privileged", TQRLed("PRIVILEGED")}}, 4);
// The key under which DoUserMug_Report() stores the criteria and the album's page footer finds
// them.
constexpr const char* kCriteria = "CRITERIA";

}  // namespace

// The user block says merely whether some card has a PIN, through a query per user, while the card
// lines below print each PIN as # signs. Cards are matched on SYSTEMNO and DEVICENO, and those out
// of use are highlighted.
extern const ReportSpec TUser_Rpt{
    .entry = "DoUser_Report", .runner = "user_report", .caption = "User Report",
    .asks = {.range = true, .sort = true, .department = true}, .title = "User Report",
    .batch = {0, "Users", {.sortByDepartment = true, .newPagePerDepartment = true}}, .table = "USERS",
    .layout = {.heading = "User Details", .legend = true, .groups = {byDepartment()}, .record = {
        beside({block(Items{{"User No.", "DEVICENO"}, {"System No:", "SYSTEMNO"},
                            {"LastName", "LAST_NAME"}, {"FirstName", "FIRST_NAME"}} + kContact + kPeriod +
                      Items{{"Status", coded("STATUS", {{1, "ACTIVE"}, {2, "VOID"}, {3, "LOST"}, {4, "EXPIRED"}})},
                            {"Pin/Card #", kHasPin}, item("User Type", kType).span(2)}, 2),
                kOptions},
               {photo("PICTURE", {28, 36})}, 30),
        memo("Comments", "COMMENTS").when(isSet("COMMENTS")),
        together({lines({{"Alarm Groups", groupsBelowEachOther(Alarm)}, {"Floor Groups", groupsBelowEachOther(Floor)},
                         {"Door Groups", groupsBelowEachOther(Door)}}),
                  gap()})
            .when(hasGroups(Alarm) || hasGroups(Floor) || hasGroups(Door)),
        details("USERSCARDS", {
            lines({item("Raw Card Data", "RAWCARDDATA").width(41), item("Drovanteer #", "DROVANTEERNO").width(24.5),
                   item("Status", computed({"STATUS"}, statusOfCard)).width(23), item("Sitecode", "SITECODE").width(22),
                   item("Card #", "CARDNO").width(22), item("Pin/CardNo", kPin).width(22),
                   item("Status Change", "STATUSCHANGE").width(35.5)})
                .highlighted({{"STATUS"}, isOutOfUse})},
            {"SYSTEMNO", "DEVICENO"}),
        rule()}}};

extern const ReportSpec TUsrMugBook{
    .entry = "DoUserMug_Report", .runner = "usermug_report", .caption = "User Photo Album",
    .asks = {.range = true, .sort = true, .sortedByName = true}, .title = "User Photo Album", .table = "USERS",
    .layout = {.heading = "User Photo Album", .paper = Paper::LetterLandscape, .margin = 12.7, .generatedBy = false,
        .record = {photo("PICTURE", {30, 38}),
                   paragraph(computed({"DEVICENO", "LAST_NAME", "FIRST_NAME"}, captionInAlbum), Qt::AlignHCenter, {.points = 9}),
                   gap(3)},
        .pageFooter = {rule(), memo("Criteria :", ofMore(kCriteria))},
        .across = 5}};

// The header is printed per DEVICENO and shows the period of the run. That period is applied by
// the condition on the record's one outer section, so an entry outside it prints none of its
// parts.
extern const ReportSpec TUserJrnlRpt{
    .entry = "DoUserJournal_Report", .runner = "userjournal_report",
    .dialog = [](Workspace& workspace, const ReportRun& preset) { return new TJrnlRptSelDlg(workspace, preset); },
    .title = "User Journal Report", .table = "USRJRNL",
    .layout = {.heading = "User Journal Report", .paper = Paper::Letter, .margin = 12.7,
        .groups = {{"DEVICENO", {
            block({{"System No:", "SYSTEMNO"}, {"User No.", "DEVICENO"},
                   {"From", timeOfRun(&ReportRun::from, "dd-MMM-yyyy")}, {"To", timeOfRun(&ReportRun::to, "dd-MMM-yyyy")}}, 2),
            rule()}}},
        .record = {together({
            block(Items{{"FirstName", "FIRST_NAME"}, {"LastName", "LAST_NAME"}} + kContact + kPeriod +
                  Items{{"Status", kStatus}, {"Pin/Card #", kPin}, item("User Type", kType).span(2)}, 2),
            kOptions,
            groupsInJournal("Door Groups:", Door), groupsInJournal("Floor Groups:", Floor),
            groupsInJournal("Alarm Groups:", Alarm),
            block({{"Operator:", "OPERATORNAME"}, {"Date Change made :", "CHANGEDATE"}}, 2),
            rule()}).when({{"CHANGEDATE"}, isInPeriod})}}};

extern const ReportSpec TGroupReport{
    .entry = "DoUserGroup_Report", .runner = "usergroup_report",
    .dialog = [](Workspace& workspace, const ReportRun& preset) { return new TUserGroupSel(workspace, preset); },
    .title = "Group Report", .table = "USERS", .keeps = {{"GROUPS"}, doesgroupexist},
    .layout = {.heading = joined({kGroupKind, fixed("Report")}, " "), .margin = 12.7,
        .pageHeader = {block({{"System No", systemOfRun()}, {"Drova No", kPanelOfRun},
                              {kGroupKind, ofMore(TUserGroupSel::kNumber)},
                              item("Description", ofMore(TUserGroupSel::kDescription)).span(3)})},
        .record = {lines({{"System", "SYSTEMNO"}, {"UserNo", "DEVICENO"}, item("First Name", "FIRST_NAME").width(2.2),
                          item("Last Name", joined({"LAST_NAME", kShutOut}, " ")).width(2.2),
                          item("Last Door Details", joined({"LSTDR_TIME", "LST_DOORSTR"}, " ")).width(4.6)})},
        .pageFooter = {rule()}}};

// The three group columns take the panel from the run and throw without one, hence `.onePanel`.
// The widths add up to 190.5, the 215.9 mm of Letter paper less two margins of 12.7, so a wider
// column has to take its room from another.
extern const ReportSpec TUsrSmyRpt{
    .entry = "DoUserSummary_Report", .runner = "usersummary_report", .caption = "User Summary Report",
    .asks = {.panel = true, .range = true, .sort = true, .department = true, .onePanel = true, .sortedByName = true},
    .title = "User Summary", .table = "USERS",
    .layout = {.heading = "User Summary Report", .paper = Paper::Letter, .margin = 12.7,
        .title = {block({{"System No:", systemOfRun()}, {"Drovanteer No:", kPanelOfRun}})},
        .groups = {byDepartment("Unassigned")},
        .record = {lines({
            item("", "DEVICENO").width(12), item("\nName", joined({"LAST_NAME", "FIRST_NAME"}, " ")).width(32),
            item("Groups\nAlarm", groupInSummary(Alarm)).width(17), item("\nDoor", groupInSummary(Door)).width(17),
            item("\nFloor", groupInSummary(Floor)).width(17), item("\nUser Type", kType).width(21),
            item("Pin\nCode", kHasPin).width(11.5), item("\nStatus", kStatus).width(14.5),
            item("\nTrace", yesNo(isSet("USERTRACE"))).width(12), item("Card\nOnly", yesNo(isSet("CARDONLY"))).width(11),
            item("\nPriv.", yesNo(isSet("PRIVILEGED"))).width(10.5),
            item("Long\nAccess", yesNo(isSet("LONGACCESS"))).width(15)})}}};
// clang-format on

MORVA_EXPORT void DoUser_Report(int SystemNo, bool UseSQL, const RowCondition& SQLText) {
  // Without UseSQL the condition is dropped, whatever SQLText holds.
  startReport(TUser_Rpt, {.system = SystemNo, .condition = UseSQL ? SQLText : RowCondition()});
}

MORVA_EXPORT void DoUserMug_Report(int SystemNo, const RowCondition& SQLText, const QString& CriteriaText) {
  // SQLText picks the users; CriteriaText is only printed, in the page footer.
  startReport(TUsrMugBook, {.system = SystemNo, .condition = SQLText, .more = {{kCriteria, CriteriaText}}});
}

MORVA_EXPORT void DoUserJournal_Report(int SystemNo, int UserNo) {
  // The same number as both ends narrows the range to one user.
  startReport(TUserJrnlRpt, {.system = SystemNo, .first = UserNo, .last = UserNo});
}
