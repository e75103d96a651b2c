/*
 * Runs the event walk and the user reports against a test database and compares what comes out
 * with fixed expectations. The fixture's helpers put rows straight into the tables; a report is
 * then run by its entry name through printed or listed, while movements reach a callback of
 * searchMovements. The database is the link between the two halves, so rows have to be in place
 * before the report runs. Several tests add rows between two runs and expect the second run to
 * show them.
 */
#include "core/archives/EventWalk.h"
#include "core/users/UserMovements.h"
#include "machine/secrets/layoututil.h"
#include "reportlib/Printed.h"
#include "reportsamples/Samples.h"
#include "support/Engines.h"
#include "support/InTimeZone.h"

namespace {

// Local time, counted in minutes from 08:00 on 2 January 2024. A negative minute lies before that:
// at(-1) is 07:59, and at(1620) is 11:00 on the next day.
QDateTime at(int minute) {
  return QDateTime(QDate(2024, 1, 2), QTime(8, 0)).addSecs(60 * minute);
}

// GoogleTest makes a new fixture for each test and engine, so the database object and the count of
// events start afresh each time.
struct UserReportsTest : testing::TestWithParam<DatabaseAlias::Engine> {
  TestDatabase database{GetParam()};
  // Counted down before each insert, so the first event gets 999 and later ones lower numbers.
  // After addEvent it still holds the number of the event just added, and can serve as its key.
  int number = 1000;

  // The user number is split over two bytes: 301 is stored as 45 in DATA5 and 1 in DATA6, and 256
  // as 0 and 1. The details carry the number again as a mark such as <301>, which listed looks for
  // in the printed text.
  void addEvent(int minute, int user, int region = 0, int kind = 147, int system = 1) {
    database->insert("ALARM", {{"SYSTEMNO", system},
                               {"ALARMNUMBER", --number},
                               {"DROVANTEERNO", 1},
                               {"ALARMDATE", at(minute)},
                               {"DATA1", kind},
                               {"DATA3", region},
                               {"DATA5", user % 256},
                               {"DATA6", user / 256},
                               {"ALARMDETAILS", QString("<%1>").arg(user)}});
  }
  // Always writes to system 1. A test that needs another system has to insert its row directly.
  void add(const char* table, int number, Row fields) {
    fields.merge({{"SYSTEMNO", 1}, {"DEVICENO", number}});
    database->insert(table, fields);
  }
  // The users whose marks are printed, in their order.
  QString listed(const QString& entry, const ReportRun& run) {
    // Cutting at '<' leaves the text before the first mark as a piece of its own, which mid(1)
    // drops. Of each other piece the part before '>' is kept, so "No. <1> x <2>" gives "1 2". Any
    // other '<' in the report would be taken for a mark.
    QStringList users = printed(*database, entry, run).split('<').mid(1);
    for (QString& user : users) user = user.section('>', 0, 0);
    return users.join(' ');
  }
};
INSTANTIATE_TEST_SUITE_P(Engines, UserReportsTest, kEngines, engineName);

TEST_P(UserReportsTest, TheWalkMeetsEveryEventOnceInEitherDirection) {
  int user = 0;
  // Users 3, 4 and 5 share minute 2, which is more events of one time than the slice of 2 given to
  // the walk. Oldest first, they come in the order they were added, that is by falling ALARMNUMBER
  // (997, 996, 995); newest first is the exact reverse.
  for (const int minute : {5, 1, 2, 2, 2, 3, 4, 0}) addEvent(minute, ++user);
  // Both ends of a range belong to it: minutes 2 to 4 give users 3 to 7, including the event at
  // minute 4.
  const std::pair<EventSelection, QString> cases[] = {{{}, "82345671"},
                                                      {{.newestFirst = true}, "17654328"},
                                                      {{.from = at(2), .to = at(4)}, "34567"},
                                                      {{.from = at(2), .to = at(4), .newestFirst = true}, "76543"}};
  // Each case is copied, so the selection can be completed here. DATA5 has to be asked for because
  // the loop below reads it.
  for (auto [selection, expected] : cases) {
    selection.system = 1;
    selection.fields += "DATA5";
    QString met;
    for (EventWalk walk(*database, selection, 2); const auto events = walk.next();)
      for (const Row& event : *events) met += event.text("DATA5");
    EXPECT_EQ(met, expected);
  }
}

// Quiet times, a burst, and a panel whose clock is years behind.
TEST_P(UserReportsTest, TheWalkTakesShortStepsThroughAnUnevenLog) {
  constexpr int kEvents = 1200, kSlice = 20;
  Transaction transaction(*database);
  QDateTime time = at(0);
  for (int n = 1; n <= kEvents; ++n) {
    // Events 401 to 800 lie 10 ms apart, the others 1 to 3 minutes: n % 7 is at most 6, and 60 + 6
    // * 20 seconds are 180.
    time = time.addMSecs(n > 400 && n <= 800 ? 10 : 60'000 + n % 7 * 20'000);
    // Each 50th event, 24 in all, is dated nine years back while time itself runs on, so the order
    // of dates and the order of numbers disagree there.
    database->insert("ALARM", {{"SYSTEMNO", 1}, {"ALARMNUMBER", -n}, {"ALARMDATE", n % 50 ? time : time.addYears(-9)}});
  }
  transaction.commit();
  for (const bool newestFirst : {false, true}) {
    QList<QDateTime> met;
    for (EventWalk walk(*database, {.system = 1, .newestFirst = newestFirst}, kSlice);
         const auto events = walk.next();) {
      // A slice may exceed the size asked for, but not twice that size, not even in the burst.
      EXPECT_LE(std::ssize(*events), 2 * kSlice);
      // Newest first fills the list from the front, so that it must end up ascending in both
      // directions.
      for (const Row& event : *events) met.insert(newestFirst ? 0 : met.size(), event.dateTime("ALARMDATE"));
    }
    EXPECT_EQ(met.size(), kEvents);
    // The stored times all differ, so a neighbour that is equal or earlier means an event met
    // twice or out of order. The count alone would not show that if another event were missed.
    EXPECT_EQ(std::ranges::adjacent_find(met, std::greater_equal()), met.end());
  }
}

TEST_P(UserReportsTest, TheWalkGoesOnThroughTheHourThatTheClockSkips) {
  const InTimeZone berlin("Europe/Berlin");
  constexpr int kEvents = 200, kSlice = 10;
  Transaction transaction(*database);
  // The readings run from 01:40:30 to 03:20:00. Berlin's clocks go from 02:00 straight to 03:00 on
  // that day, so events 40 to 159 bear times that do not exist there. Building them in UTC keeps
  // Qt from moving them.
  for (int n = 1; n <= kEvents; ++n)
    database->insert("ALARM", {{"SYSTEMNO", 1},
                               {"ALARMNUMBER", -n},
                               {"ALARMDATE", QDateTime({2024, 3, 31}, {1, 40}, Qt::UTC).addSecs(30 * n)}});
  transaction.commit();
  for (const bool newestFirst : {false, true}) {
    size_t met = 0;
    for (EventWalk walk(*database, {.system = 1, .newestFirst = newestFirst}, kSlice);
         const auto events = walk.next();) {
      EXPECT_LE(std::ssize(*events), 2 * kSlice);
      met += events->size();
    }
    EXPECT_EQ(met, kEvents);
  }
}

TEST_P(UserReportsTest, MusterAndLocationListEachUserOnce) {
  const std::tuple<int, QVariant, QVariant> users[] = {
      {1, 3, at(0)}, {2, 3, at(60)}, {3, 4, at(0)}, {4, 0, at(0)}, {5, {}, {}}};
  for (const auto& [user, region, time] : users)
    database->insert("USERS", {{"SYSTEMNO", 1},
                               {"DEVICENO", user},
                               {"LAST_NAME", QString("<%1>").arg(user)},
                               {"LSTDR_REGION", region},
                               {"LSTDR_TIME", time},
                               {"LST_DROVA", user == 1 ? 2 : 9}});
  // With a start at minute 30 the inside list loses user 1, who came at minute 0. The outside list
  // then also takes in who was seen in region 3 since, so user 2 joins 3, 4 and 5. WITHOUTREGION0
  // drops user 4 and also user 5, whose region is null.
  const std::tuple<QDateTime, bool, bool, QString> cases[] = {{{}, false, false, "1 2"},
                                                              {at(30), false, false, "2"},
                                                              {at(30), true, false, "2 3 4 5"},
                                                              {at(30), true, true, "2 3"}};
  for (const auto& [from, outside, without0, expected] : cases) {
    const Row more{{"REGION", 3}, {"OUTSIDE", outside}, {"WITHOUTREGION0", without0}};
    EXPECT_EQ(listed("DoMuster_Report", {.system = 1, .from = from, .more = more}), expected);
  }
  const ReportRun outside{
      .system = 1, .from = at(30), .more = {{"REGION", 3}, {"OUTSIDE", true}, {"WITHOUTREGION0", true}}};
  EXPECT_THAT(
      printed(*database, "DoMuster_Report", outside),
      Says("Outside Region 3, or seen there since " + at(30).toString("dd/MM/yyyy HH:mm:ss") + ", without region 0"));
  // With a start time, the outside list for region 0 also covers those seen there since, so a
  // heading that speaks of everybody inside would be wrong.
  const ReportRun orJustLeft{.system = 1, .from = at(30), .more = {{"REGION", 0}, {"OUTSIDE", true}}};
  EXPECT_THAT(printed(*database, "DoMuster_Report", orJustLeft), testing::Not(Says("Everybody inside")));
  // Region 3 now exists on two panels. A join by region number alone would print users 1 and 2
  // twice.
  for (const int panel : {1, 2})
    database->insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 3}});
  EXPECT_EQ(listed("DoUsersByRegion_Report", {.system = 1}), "4 2 1 3") << "also where no region has a name";
  EXPECT_EQ(listed("DoUsersByRegion_Report", {.system = 1, .more = {{"REGION", 4}}}), "3");
}

// His last door may be another panel's, and lead to no region.
TEST_P(UserReportsTest, ALocationIsNamedAsWhenTheUserCameThere) {
  for (const auto& [panel, name] : {std::pair(1, "Vault"), {2, "Canteen"}})
    add("REGION", 3, {{"DROVANTEERNO", panel}, {"DESCRIPTION", name}});
  // Door 17 is stored and leads to region 3 of panel 2, so user 9 belongs to 2.3 although his own
  // row says Vault. Door 18 is not stored; for users 7 and 8 the name in their row decides which
  // panel's region 3 is meant.
  add("DOOR", 17, {{"DROVANTEERNO", 2}, {"REGIONIN", 3}});
  for (const auto& [user, door, name] : {std::tuple(7, 18, "Vault"), {8, 18, "Canteen"}, {9, 17, "Vault"}})
    add("USERS", user, {{"LSTDR_REGION", 3}, {"LST_REGIONSTR", name}, {"LST_DROVA", 2}, {"LST_DOOR", door}});
  EXPECT_THAT(printed(*database, "DoUsersByRegion_Report").simplified(),
              Says("Region: 1.3 Desc: Vault Time Last Door First Name Surname ID 7 "
                   "Region: 2.3 Desc: Canteen Time Last Door First Name Surname ID 8 9"));
}

TEST_P(UserReportsTest, TheMusterKeepsToItsSystemAndDepartmentAndSorts) {
  // The apostrophe in D'Arcy would end an SQL literal if the department were pasted into the query
  // unquoted.
  const std::tuple<int, const char*, QVariant, const char*> users[] = {
      {1, "b", "Stores", "<1>"}, {2, "A", "Stores", "<2>"}, {3, "c", {}, "<3>"}, {65535, "a", "D'Arcy", "<65535>"}};
  for (const auto& [user, name, department, mark] : users)
    add("USERS", user, {{"LAST_NAME", name}, {"FIRST_NAME", mark}, {"DEPARTMENT", department}, {"LSTDR_REGION", 3}});
  // Same region but system 2: user 4 must appear in none of the lists.
  database->insert("USERS", {{"SYSTEMNO", 2}, {"DEVICENO", 4}, {"FIRST_NAME", "<4>"}, {"LSTDR_REGION", 3}});
  // Names sort without regard to case, and equal ones by user number: A (2), a (65535), b (1), c
  // (3). A null department sorts first, which puts user 3 ahead of D'Arcy and Stores.
  const std::pair<ReportRun, QString> cases[] = {{{}, "1 2 3 65535"},
                                                 {{.department = "D'Arcy"}, "65535"},
                                                 {{.sortByName = true}, "2 65535 1 3"},
                                                 {{.sortByDepartment = true}, "3 65535 1 2"}};
  for (auto [run, expected] : cases) {
    run.system = 1;
    run.more = {{"REGION", 3}};
    EXPECT_EQ(listed("DoMuster_Report", run), expected);
  }
  // Even with nobody to list, the report ends with its department line and column headings.
  const ReportRun ofNobody{.system = 1, .department = "Stores", .more = {{"REGION", 4}}};
  EXPECT_TRUE(printed(*database, "DoMuster_Report", ofNobody)
                  .endsWith("Department: Stores\nUser No. First Name Last Name Last Region Time\n"));
}

TEST_P(UserReportsTest, TheMusterListsWhomNoUploadHasBrought) {
  add("USERS", 1, {{"LSTDR_REGION", 3}});
  // Users 7 and 8 have a passage but no row in USERS, so the report has to take them from PASSAGES
  // and print a note in place of the name.
  for (const auto& [user, region] : {std::pair(7, 3), {8, 4}})
    add("PASSAGES", user, {{"LSTDR_REGION", region}, {"LSTDR_TIME", at(0)}});
  // The start is one minute before the passages, so both count as seen since then.
  const auto muster = [&](bool outside) {
    return printed(*database, "DoMuster_Report",
                   {.system = 1, .from = at(-1), .more = {{"REGION", 3}, {"OUTSIDE", outside}}});
  };
  EXPECT_THAT(muster(false), Says("\n7 (not uploaded yet) 3 02/01/2024 08:00:00\n"));
  EXPECT_THAT(muster(false), testing::Not(Says("\n8 ")));
  EXPECT_THAT(muster(true), Says("\n8 (not uploaded yet) 4 "));
  add("REGION", 3, {{"DROVANTEERNO", 1}, {"DESCRIPTION", "Hall"}});
  EXPECT_THAT(printed(*database, "DoUsersByRegion_Report").simplified(),
              Says("Region: 1.3 Desc: Hall Time Last Door First Name Surname ID 02/01/2024 08:00:00 "
                   "(not uploaded yet) 7 1"));
}

TEST_P(UserReportsTest, AUserPrintsWithGroupsAndCardsButWithoutHisPin) {
  // The length 6 is given because a plain C string would end at the first zero byte. \14 is octal
  // for 12, the group that DOORGRP names below; group 7 has no row there and prints as Not
  // Programmed.
  add("USERS", 7, {{"LAST_NAME", "Okafor"}, {"STATUS", "3"}, {"GROUPS", QByteArray("\0\0\0\7\0\14", 6)}});
  add("DOORGRP", 12, {{"DROVANTEERNO", 2}, {"DESCRIPTION", "Offices"}});
  add("USERSCARDS", 7,
      {{"RECTYPE", 1}, {"DROVANTEERNO", 2}, {"STATUS", 6}, {"PINCARDNO", EncodeOperatorPassword("73915")}});
  const QString details = printed(*database, "DoUser_Report");
  for (const char* text : {"Status LOST Pin/Card # Yes", "1.2.7, Not Programmed 1.2.12, Offices", "2 Lost #####\n"})
    EXPECT_THAT(details, Says(text));
  // The user has no department, so sorting by department puts him under Unassigned.
  const QString summary =
      printed(*database, "DoUserSummary_Report", {.system = 1, .panel = 2, .sortByDepartment = true});
  for (const char* text : {"Department: Unassigned", "7 Okafor 2.7 2.12 - Yes Lost No No No No"})
    EXPECT_THAT(summary, Says(text));
}

TEST_P(UserReportsTest, TheAlbumGoesOnAfterAPhotoThatIsNone) {
  // These bytes are no image. The report must print its substitute text and still reach the second
  // user.
  add("USERS", 1, {{"LAST_NAME", "Ames"}, {"FIRST_NAME", "Al"}, {"PICTURE", QByteArray("no photo")}});
  add("USERS", 2, {{"LAST_NAME", "Bell"}, {"FIRST_NAME", "Bo"}, {"PICTURE", samplePhoto()}});
  const QString album = printed(*database, "DoUserMug_Report").simplified();
  for (const char* text : {"<no image available>", "[photo]", "1: Ames, Al 2: Bell, Bo"})
    EXPECT_THAT(album, Says(text));
}

TEST_P(UserReportsTest, TheEventTreeNamesEveryUseOnTheEventsOwnPanel) {
  for (const int panel : {1, 2}) add("EVNTDSC", 13, {{"DROVANTEERNO", panel}, {"DESCRIPTION", "Strobe"}});
  add("AREA", 3, {{"DROVANTEERNO", 1}, {"DESCRIPTION", "Office"}, {"SIRENEVENTFLAG", 13}});
  database->insert("EVNTFLGS", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"TAMPEREVENTFLAG", 13}});
  // Bit 0 stands for event 1, so event 13 is bit 12.
  add("INPUTS", 5, {{"DROVANTEERNO", 1}, {"DESCRIPTION", "Safe"}, {"EVENTS", 1 << 12}});
  // Rules 1, 2 and 5 hold the number 13, but rule 1 has RULE1_EVNTRLY set and is expected to be
  // left out: its number is not taken for an event.
  add("MCRLOGIC", 4,
      {{"DROVANTEERNO", 1},
       {"DESCRIPTION", "Night"},
       {"RULE1_EVNTRLY", 1},
       {"RULE1_NUMBER", 13},
       {"RULE2_NUMBER", 13},
       {"RULE5_NUMBER", 13}});
  // Panel 2 has an event 13 of the same name. The uses are all on panel 1 and must not be repeated
  // under 2.13.
  EXPECT_THAT(printed(*database, "DoEventOccurance_Report").remove('_').simplified(),
              Says("Event 1.13 (Strobe) Area 1.3 (Office) : Siren Event Flag Event Flag: Tamper "
                   "Input 1.5 (Safe) : Event Flag 13 Access Alarm Macro Logic 4 : Night, rule 2, rule 5 "
                   "Event 2.13 (Strobe) Generated"));
}

TEST_P(UserReportsTest, HistoryComesByUserNumber) {
  // Added out of order on purpose. User 256 has 0 in DATA5, so sorting by that byte alone would
  // put him before 200.
  for (const int user : {256, 200, 0, 301}) addEvent(0, user);
  for (const int ofNobody : {13, 206, 207, 208}) addEvent(0, 201, 0, ofNobody);
  // A last user of 0 sets no upper limit. User 0 himself is not listed, nor is user 201, whose
  // events are of other kinds.
  EXPECT_EQ(listed("DoHistoryByDepartment_Report", {.system = 1, .last = 0}), "200 256 301");
  EXPECT_EQ(listed("DoHistoryByDepartment_Report", {.system = 1, .first = 200, .last = 300}), "200 256");
}

TEST_P(UserReportsTest, TheTimeInRegionsIsAddedUpForADepartment) {
  add("USERS", 7, {{"LAST_NAME", "Okafor"}, {"FIRST_NAME", "Ada"}, {"DEPARTMENT", "Stores"}});
  add("USERS", 8, {{"DEPARTMENT", "Sales"}});
  add("REGION", 2, {{"DROVANTEERNO", 1}, {"DESCRIPTION", "Hall"}});
  // Region 2 is held from minute 0 to 10 and from 60 to 1620, which makes 1570 minutes or 26:10.
  // Hours run on past 24. The stay in region 0 is not counted, and region 3 has no later event to
  // end it.
  for (const auto& [minute, region] : {std::pair(0, 2), {10, 0}, {60, 2}, {1620, 3}}) addEvent(minute, 7, region);
  QStringList all;
  searchMovements(
      *database, {.report = MovementReport::ByRegion, .system = 1, .department = "Stores"}, [] {},
      [&](const QStringList& lines, const Passages&) { all += lines; });
  EXPECT_EQ(all.join(' ').simplified(), "User 7 : Okafor, Ada Region Time 2 Hall 26:10:0 Total 26:10:0");
}

TEST_P(UserReportsTest, PassagesFromBeforeAPanelWasConvertedKeepTheirRegion) {
  for (const int minute : {0, 10}) addEvent(minute, 7);
  // DATA3 is 0 in both events and by itself would give no time in a region. After this update the
  // row names region 2 elsewhere, and the 10 minutes between the events count.
  database->execute("ALARM", R"(UPDATE "ALARM" SET "DATA4" = 2, "ALARMDETAILS" = 'Door 17, Region 2 (Jo, User 7)')");
  searchMovements(
      *database, {.report = MovementReport::ByRegion, .system = 1, .firstUser = 7}, [] {},
      [](const QStringList& lines, const Passages&) { EXPECT_EQ(lines.last().simplified(), "Total 0:10:0"); });
}

TEST_P(UserReportsTest, AVisitEndsWhenTheUserGoesOutside) {
  // Region 0 at minute 10 ends the first visit. The second begins at minute 60 and concludes with
  // the last passage, at 65.
  for (const auto& [minute, region] : {std::pair(0, 2), {10, 0}, {60, 2}, {65, 3}}) addEvent(minute, 7, region);
  // Neither of these two events may lengthen the second visit: this one belongs to system 2, and
  // the next is turned into an alarm response by the update, which finds it through number.
  addEvent(90, 7, 2, 147, 2);
  addEvent(95, 7, 2);
  database->update("ALARM", {1, number}, {{"ALARMDETAILS", "Alarm Response (02/01/2024 08:00:00) : <7>"}});
  QString text;
  searchMovements(
      *database, {.report = MovementReport::OnSite, .system = 1, .firstUser = 7}, [] {},
      [&](const QStringList& lines, const Passages&) { text = lines.join(' ').simplified(); });
  EXPECT_EQ(text,
            "Visit# 1 Commenced: 02/01/2024 08:00:00 Concluded: 02/01/2024 08:10:00 2 0:10:0 Total 0:10:0 "
            "Visit# 2 Commenced: 02/01/2024 09:00:00 Concluded: 02/01/2024 09:05:00 2 0:5:0 Total 0:5:0");
}

}  // namespace
