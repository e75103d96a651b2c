/*
 * Checks which rows a report selects, in what order, and how some of their fields are printed, on
 * each database engine. walked() runs just the selection and returns the keys in the order they
 * come; printed() runs a whole report. Some tests delete rows in the middle of a walk to show when
 * the rows are read. The last test fills the database by uploading from a simulated panel.
 */
#include "core/work/transfers/Requests.h"
#include "engine/RunningEngine.h"
#include "panel/Demonstration.h"
#include "reportlib/Printed.h"
#include "support/Engines.h"

using testing::AllOf;
using testing::Not;

namespace {

struct RunnerTest : testing::TestWithParam<DatabaseAlias::Engine> {
  TestDatabase database{GetParam()};

  void add(const char* table, int system, int panel, int device, Row fields = {}) {
    fields.merge({{"SYSTEMNO", system}, {"DROVANTEERNO", panel}, {"DEVICENO", device}});
    database->insert(table, fields);
  }
  // Gives "panel.device" for tables with panels and the bare device number for others, such as
  // USERS. The callback runs after a row's key is noted, so it can change the database between two
  // rows.
  QString walked(
      const ReportSpec& spec, const ReportRun& run, const EachRow& also = [](const Row&) {}) {
    ReportData data(*database, run);
    QStringList keys;
    walkRows(spec, data, [&](const Row& row) {
      keys += (row.has("DROVANTEERNO") ? row.text("DROVANTEERNO") + '.' : "") + row.text("DEVICENO");
      also(row);
    });
    return keys.join(' ');
  }
};
INSTANTIATE_TEST_SUITE_P(Engines, RunnerTest, kEngines, engineName);

TEST_P(RunnerTest, SelectsSystemPanelAndRange) {
  for (const int system : {1, 2})
    for (const int panel : {1, 2})
      for (const int device : {5, 9, 12}) add("AREA", system, panel, device + system - 1);
  const ReportSpec areas{.table = "AREA"};
  // Numbers sort as numbers: 12 comes after 9.
  EXPECT_EQ(walked(areas, {.system = 1}), "1.5 1.9 1.12 2.5 2.9 2.12");
  EXPECT_EQ(walked(areas, {.system = 2, .panel = 2}), "2.6 2.10 2.13");
  EXPECT_EQ(walked(areas, {.system = 1, .first = 5, .last = 9}), "1.5 1.9 2.5 2.9");
  EXPECT_EQ(walked(areas, {.system = 1, .panel = 1, .first = 9}), "1.9 1.12");
  EXPECT_EQ(walked(areas, {.system = 1, .panel = 7}), "");
  // The given order comes first, and the panel decides between equal devices.
  EXPECT_EQ(walked({.table = "AREA", .order = {"DEVICENO"}}, {.system = 1, .last = 9}), "1.5 2.5 1.9 2.9");
}

TEST_P(RunnerTest, SortsUsersWithoutRegardToCaseAndPassesOverWhoHasGone) {
  const std::pair<QVariant, QVariant> users[] = {
      {"de Wit", "O'Neil's"}, {"Young", "Art"}, {{}, "O'Neil's"}, {"Abel", {}}, {"DEAN", "O'Neil's"}};
  // The numbers follow the list: 1 is de Wit, 2 Young, 3 has no name, 4 is Abel and 5 DEAN.
  for (int number = 0; const auto& [name, department] : users)
    database->insert("USERS",
                     {{"SYSTEMNO", 1}, {"DEVICENO", ++number}, {"LAST_NAME", name}, {"DEPARTMENT", department}});
  const ReportSpec all{.table = "USERS"};
  // A missing name comes first. "de Wit" stands before "DEAN" because the blank sorts before the
  // "a" once case is ignored.
  EXPECT_EQ(walked(all, {.system = 1, .sortByName = true}), "3 4 1 5 2");
  EXPECT_EQ(walked(all, {.system = 1, .sortByDepartment = true}), "4 2 1 3 5");
  // The apostrophe in the department must not end the text within the query.
  EXPECT_EQ(walked(all, {.system = 1, .department = "O'Neil's", .sortByName = true}), "3 1 5");
  // The condition has to be bracketed as a whole. Otherwise its OR would get round the limit and
  // let users 4 and 5 through.
  EXPECT_EQ(walked(all, {.system = 1, .last = 3, .condition = {R"("DEVICENO" = ? OR "DEVICENO" > ?)", {1, 2}}}), "1 3");
  EXPECT_EQ(walked({.table = "USERS", .keeps = !report::isSet("LAST_NAME")}, {.system = 1}), "3");
  const ReportSpec withPhotos{.table = "USERS", .reads = report::uses({"PICTURE"})};
  const auto remove = [&](const Row&) { database->remove("USERS", {1, 5}); };
  // With pictures wanted, each row is read only when its turn comes. User 5 is deleted during the
  // first row and is passed over without an error.
  EXPECT_EQ(walked(withPhotos, {.system = 1, .sortByName = true}, remove), "3 4 1 2");
}

TEST_P(RunnerTest, SortsNamesAsTheCountryDoes) {
  // The default locale holds for the whole process, so it is put back even when a check fails.
  const auto asBefore = qScopeGuard([] { QLocale::setDefault(QLocale::system()); });
  QLocale::setDefault(QLocale::German);
  for (int number = 0; const char* name : {"Zimmer", "Öztürk", "Parker", "Oberst"})
    database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", ++number}, {"LAST_NAME", name}});
  // Sorted by character codes, "Öztürk" would come last, after "Zimmer".
  EXPECT_EQ(walked({.table = "USERS"}, {.system = 1, .sortByName = true}), "4 2 3 1");
}

// On a distant server that would take a minute for some hundred people, and the muster list is wanted in a hurry.
TEST_P(RunnerTest, ReadsSmallRowsOnceToSortThem) {
  for (const int user : {1, 2}) database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", user}, {"LAST_NAME", "Abel"}});
  const auto remove = [&](const Row&) { database->remove("USERS", {1}); };
  // Both users are deleted during the first row, yet the second still comes, since its row was
  // read before sorting. Equal names keep the order of their numbers.
  EXPECT_EQ(walked({.table = "USERS"}, {.system = 1, .sortByName = true}, remove), "1 2");
}

TEST_P(RunnerTest, AnInputPrintsAsItsPanelsModelHasIt) {
  // Panel 1 gets node type 1, panel 2 gets 0 and panel 3 has none stored.
  const QVariant nodeTypes[] = {1, 0, {}};
  for (int panel = 1; panel <= 3; ++panel) {
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"NODETYPE", nodeTypes[panel - 1]}});
    add("INPUTS", 1, panel, 1,
        {{"AREA", 5},
         {"AREAV10", 7},
         {"AREAGROUPTYPE", panel - 2},
         {"TYPEDESC", 999},
         {"SECONDEVENTFLAGS", 0x20},
         {"PRINTINPUTWHENUNSEALED", panel == 1}});
  }
  const auto of = [&](int panel) { return printed(*database, "DoInputs_Report", {.system = 1, .panel = panel}); };
  // Panel 1 shows AREA as lamps: 5 is binary 101, so the first and third are lit. Panels 2 and 3
  // print the number in AREAV10 instead, and the group type of 1 makes it "Area Group 7" on panel
  // 3. Type 999 has no description, which leaves its line empty.
  EXPECT_THAT(of(1), AllOf(Says("Areas ● ○ ● ○"), Says("\nType\n"), Says("● Print Input"), Not(Says("2nd"))));
  EXPECT_THAT(of(2), AllOf(Says("\nArea 7\n"), Says("○ Print Input"), Says("\n2nd Event Flag for Unseal 2nd Event"),
                           Not(Says("2nd Prog Event"))));
  EXPECT_THAT(of(3), AllOf(Says("Area Group 7"), Says("○ 2nd Event Flag for Unseal ● 2nd Event Flag for Isolate ○"),
                           Says("2nd Prog Event")));
}

TEST_P(RunnerTest, AGlobalAreaHasItsBitInThePanelLink) {
  // Bits 0 and 31 are set, for areas 1 and 32. Area 33 is beyond the 32 bits and must stay dark
  // rather than start again at bit 0. Panel 2 has no link record, so its area is dark too.
  database->insert("PANELLNK", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"GLOBALAREAS", int(0x8000'0001)}});
  const std::tuple<int, int, const char*> areas[] = {{1, 1, "●"}, {1, 2, "○"}, {1, 32, "●"}, {1, 33, "○"}, {2, 1, "○"}};
  for (const auto& [panel, area, lamp] : areas) {
    add("AREA", 1, panel, area);
    EXPECT_THAT(printed(*database, "DoAreas_Report", {1, panel, area, area}), Says(lamp + QString(" Global Area")));
  }
}

TEST(UploadedPanel, PrintsWhatItHolds) {
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp, {{"NODETYPE", 1}});
  sim::UdpLine line;
  const sim::Demonstration office(line.add({.address = 3, .model = PanelModel::V8}), 0);
  engine.communications.start(1);
  for (const RecordType type : {RecordType::TextWord, RecordType::Input}) {
    TCommand(engine.site, type).UploadAll(3);
    // The queue must be empty before the next step, or the report could be printed before the
    // records have arrived.
    ASSERT_TRUE(comesTrue([&] { return engine.site.queue.count(1) == 0; }));
  }
  EXPECT_THAT(printed(*engine.database, "DoInputs_Report", {.system = 1, .first = 4, .last = 4}),
              AllOf(Says("Drova No. 3 Input No. 4"), Says("Server Room Door"), Says("Areas ○ ● ○")));
}

}  // namespace
