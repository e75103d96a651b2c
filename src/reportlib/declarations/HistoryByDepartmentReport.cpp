/*
 * Builds a history of alarm events grouped by user, with each user's department beside the name.
 * The declaration at the end ties the dialog, the ALARM table and the layout to eventsByUser,
 * which supplies the rows. That function selects events by kind, system and time, then goes
 * through them one user at a time and passes on those of the chosen department. Each row gains a
 * USER field on the way, and the layout depends on it for its group and for finding the user's
 * record.
 */
#include "core/users/UserEvents.h"
#include "reportlib/declarations/UserParts.h"
#include "reportlib/dialogs/TEventSelDlgForm.h"

using namespace report;

namespace {

// The kinds of events that hold a user's number.
QString isOfUser() {
  constexpr std::pair<int, int> kKinds[] = {{6, 12},    {39, 42},   {53, 56},   {63, 68},   {77, 80},   {130, 131},
                                            {134, 135}, {139, 149}, {152, 156}, {163, 164}, {192, 193}, {203, 205}};
  QStringList ranges;
  // BETWEEN includes both ends, so the pair {6, 12} matches 6, 7 and so on up to 12. A single kind
  // would need a pair with the same number twice.
  for (const auto& [first, last] : kKinds) ranges += QString(R"("DATA1" BETWEEN %1 AND %2)").arg(first).arg(last);
  return ranges.join(" OR ");
}

void eventsByUser(const ReportSpec&, ReportData& data, const EachRow& each) {
  const ReportRun& run = data.run;
  const EventSelection selection{.system = run.system,
                                 .from = run.from,
                                 .to = run.to,
                                 .condition = isOfUser(),
                                 .fields = {"SYSTEMNO", "ALARMDATE", "ALARMDETAILS"}};
  // User 0 is nobody, and the range from 0 to 0 everybody.
  const UserEvents events(data.database, selection, std::max(run.first, 1),
                          run.last == 0 ? ReportRun::kLastNumber : run.last, data.stopIfCancelled);
  for (const int user : events.users()) {
    data.stopIfCancelled();
    // An empty department lets everybody through without looking up the user. Otherwise the
    // department is compared before any event is read, so users of other departments cost one
    // lookup each.
    if (run.department.isEmpty() || data.find("USERS", {run.system, user}).text("DEPARTMENT") == run.department)
      events.read(user, [&](Row event) { each(event.set("USER", user)); });
  }
}

Value userLimit(int ReportRun::*limit) {
  return ofRun([limit](const ReportRun& run) {
    // Both ways of leaving a limit open print as blank, in step with eventsByUser: 0 to 0 shows
    // two blanks, 5 to 20 shows both numbers.
    return run.*limit == 0 || run.*limit == ReportRun::kLastNumber ? QString() : QString::number(run.*limit);
  });
}

QString idOf(const Record& user) {
  return user.text("SYSTEMNO") + '.' + user.text("DEVICENO");
}

// USER isn't a column that the selection reads; eventsByUser sets it, which is why the declaration
// lists it under makes.
const Related kUser{"USERS", {"SYSTEMNO", "USER"}};
const QString kMoment = "dd/MM/yyyy HH:mm:ss";

}  // namespace

// clang-format off
extern const ReportSpec THistoryByDepartmentRpt_Form{
    .entry = "DoHistoryByDepartment_Report", .runner = "historybydepartment_report",
    .dialog = [](Workspace& workspace, const ReportRun& preset) { return new TEventSelDlgForm(workspace, preset.system); },
    .title = "History by Department", .table = "ALARM", .rows = eventsByUser, .makes = {"USER"},
    .layout = {.heading = "User History by Department Report", .paper = Paper::Letter, .margin = 12.7,
        .title = {block({
            {"System No:", systemOfRun()},
            {"Department", ofRun([](const ReportRun& run) { return run.department.isEmpty() ? "All" : run.department; })},
            {"From:", timeOfRun(&ReportRun::from, kMoment)}, {"To:", timeOfRun(&ReportRun::to, kMoment)},
            {"User No:", userLimit(&ReportRun::first)}, {"To:", userLimit(&ReportRun::last)}}, 2)},
        .groups = {{"USER", {rule(), from(kUser, {
            beside({block({{computed({"SYSTEMNO", "DEVICENO"}, idOf), joined({"FIRST_NAME", "LAST_NAME"}, " ")}}, 1)},
                   {subheading(Value("DEPARTMENT"))}, 60)})}}},
        .record = {lines({item("Alarm Date", "ALARMDATE").width(40), item("Alarm Details", "ALARMDETAILS").width(150.5)})}}};
// clang-format on
