/*
 * Checks which stored events the values of a history query find, on each database engine. found()
 * turns the values into a selection for system 1, walks it to the end and returns the ACTION
 * texts, so a test writes a short name into ACTION and compares names instead of records. One test
 * takes its events from simulated panels through a running engine, the others insert them by hand.
 * The two tests at the end need no database: they check how malformed values are refused and how
 * the command line presets the first row.
 */
#include "histview/Conditions.h"

#include <gmock/gmock.h>

#include "engine/RunningEngine.h"
#include "histview/FoundEvents.h"
#include "histview/HistoryRequest.h"
#include "support/Engines.h"

namespace {

// These are positions in the list of filter types, used as indexes into kDeviceTypes, and not the
// stored types: Input is 1 here, while an input event has 0 in DEVTYPE.
enum { Text, Input, Area, Door, Lift, Relay, User, Manual, Dgp, Ras, DoorRas };
constexpr int kV8 = 2, kNewest = 3;

// The responses of the events that are found, which the tests use as their names.
QStringList found(TMyDatabase& database, const QueryValues& values) {
  EventSelection selection = selectionOf(values, 1);
  selection.fields += "ACTION";
  QStringList names;
  // next() hands out events in batches until none are left. Records without an ACTION are passed
  // over, because a running engine may store events that the test has not named.
  for (EventWalk walk(database, selection); const auto events = walk.next();)
    for (const Row& event : *events)
      if (!event.isNothing("ACTION")) names += event.text("ACTION");
  return names;
}

class Conditions : public testing::TestWithParam<DatabaseAlias::Engine> {};
INSTANTIATE_TEST_SUITE_P(Engines, Conditions, kEngines, engineName);

TEST_P(Conditions, EachTypeFindsItsOwnOfWhatPanelsReport) {
  // RunningEngine is constructed while the variable names the wanted engine, and the earlier value
  // is put back at once for later tests. The assertion below keeps a run from testing the wrong
  // database unnoticed.
  const QByteArray usual = qgetenv("MORVA_TEST_ENGINE");
  qputenv("MORVA_TEST_ENGINE", GetParam() == DatabaseAlias::Engine::Firebird ? "Firebird" : "SQLite");
  RunningEngine engine;
  qputenv("MORVA_TEST_ENGINE", usual);
  ASSERT_EQ(engine.database.alias().engine, GetParam());
  sim::UdpLine oldLine, newLine(loopback(3));
  sim::SimulatedPanel& v8 = oldLine.add({.address = kV8, .model = PanelModel::V8});
  sim::SimulatedPanel& newest = newLine.add({.address = kNewest});
  for (const int port : {1, 2}) engine.addUdpPort(port);
  engine.addPanel(kV8, 1, DialStyle::Udp, {{"NODETYPE", 1}});
  engine.addPanel(kNewest, 2, DialStyle::Udp);
  engine.communications.start(1);
  ASSERT_TRUE(engine.isSettled(kV8) && engine.isSettled(kNewest));

  // Event numbers count downwards, so the smallest belongs to the newest event. This has to run
  // before another event is stored, or the wrong record gets the name.
  const auto name = [&](const char* text) {
    engine.database->execute("ALARM", R"(UPDATE "ALARM" SET "ACTION" = ? WHERE "ALARMNUMBER" =
                                         (SELECT MIN("ALARMNUMBER") FROM "ALARM"))",
                             {text});
  };
  // Wide numbers have their low byte first: 2C01 is 0x012C, or 300, and 2C00 is 44. So 2C0105 is
  // input 300 in area 5, and 0000052C01 is area 5 with user 300. The two models differ in places:
  // 030215 is lift 21 (0x15) from the V8 panel but lift 2 from the newest, and DGP and RAS numbers
  // stand last from V8 but first from the newest. A V8 relay is one byte, so 2C01 is relay 44
  // there and 300 on the newest.
  const std::tuple<const char*, sim::SimulatedPanel*, int, const char*> reports[] = {
      {"input-old", &v8, 0, "2C0000"},          {"input-new", &newest, 0, "2C0001"},
      {"input300", &newest, 0, "2C0105"},       {"area-old", &v8, 11, "0000052C00"},
      {"area-new", &newest, 11, "0000052C01"},  {"door-old", &v8, 146, "1100002C01"},
      {"door-new", &newest, 146, "1100002C00"}, {"card-new", &newest, 75, "0000002C000011"},
      {"lift-old", &v8, 128, "031615"},         {"lift21-old", &v8, 128, "030215"},
      {"lift2-new", &newest, 128, "030215"},    {"lift-new", &newest, 128, "031516"},
      {"relay-old", &v8, 132, "2C01"},          {"relay300", &newest, 132, "2C01"},
      {"dgp-old", &v8, 15, "090004"},           {"dgp-new", &newest, 15, "040009"},
      {"board", &newest, 33, "1000002C00"},     {"ras-old", &v8, 13, "090006"},
      {"ras-new", &newest, 13, "060009"},       {"zone", &newest, 209, "0100002C00"},
      {"added", &newest, 203, "0100002C00"},    {"deleted", &v8, 205, "2C000100FF"},
      {"group", &newest, 206, "0100002C00"},    {"dials", &newest, 254, "0101002C00"}};
  // One report at a time, since name() marks the newest record. The count is taken before sending,
  // so that a quick confirmation is not missed.
  for (const auto& [text, panel, type, data] : reports) {
    const int before = panel->confirmedEvents();
    panel->report(type, QByteArray::fromHex(data));
    ASSERT_TRUE(comesTrue([&, panel = panel] { return panel->confirmedEvents() > before; })) << text;
    name(text);
  }
  // No panel is behind these two. Both hold 44 in DATA5, yet the search for user 1.0.44 must list
  // neither.
  for (const auto& [text, type] : {std::pair{"manual", 49}, {"connection", 27}}) {
    engine.site.events.append({{"DROVANTEERNO", 0}, {"DEVTYPE", type}, {"DATA5", 44}, {"DATA6", 0}});
    name(text);
  }

  // Places are written system.panel.number, with panel 0 for users. The parts of a range are
  // compared separately: 1.2.200 to 1.3.400 leaves out input-new at 1.3.44, which would lie inside
  // if places were ordered as a whole. An area row without a range finds area events alone, but
  // one for area 5 also finds input300, which happened there. The names board, zone, group and
  // dials are in no expected list, so they expose conditions that are too wide.
  const std::pair<FilterRow, QString> cases[] = {{{Input}, "input-new input-old input300"},
                                                 {{Input, "1.3.44"}, "input-new"},
                                                 {{Input, "1.3.300"}, "input300"},
                                                 {{Input, "1.2.200", "1.3.400"}, "input300"},
                                                 {{Input, "2.3.44"}, ""},
                                                 {{Area, "1.2.5"}, "area-old"},
                                                 {{Area, "1.2.5", "1.3.5"}, "area-new area-old input300"},
                                                 {{Area, "1.3.1"}, "input-new"},
                                                 {{Area}, "area-new area-old"},
                                                 {{Door, "1.3.17"}, "card-new door-new"},
                                                 {{Door, "1.3.17", "", "carddata"}, "card-new"},
                                                 {{DoorRas, "1.3.17"}, "card-new door-new"},
                                                 {{Lift, "1.2.21", "1.3.21"}, "lift-new lift-old lift21-old"},
                                                 {{Lift, "1.2.2", "1.3.2"}, "lift2-new"},
                                                 {{Lift, "1.2.22", "1.3.22"}, ""},
                                                 {{Lift, "1.2.21"}, "lift-old lift21-old"},
                                                 {{Relay, "1.2.44", "1.3.44"}, "relay-old"},
                                                 {{Relay, "1.3.300"}, "relay300"},
                                                 {{Dgp, "1.3.4"}, "dgp-new"},
                                                 {{Dgp, "1.3.3", "1.3.5"}, "dgp-new"},
                                                 {{Dgp, "1.2.3", "1.3.5"}, "dgp-new dgp-old"},
                                                 {{Ras, "1.2.6", "1.3.6"}, "ras-new ras-old"},
                                                 {{Ras, "1.2.9", "1.3.9"}, ""},
                                                 {{User}, "added area-new area-old deleted door-new door-old"},
                                                 {{User, "1.0.44"}, "added area-old deleted door-new"},
                                                 {{User, "1.0.200", "1.0.300"}, "area-new door-old"},
                                                 {{User, "1.0.45", "1.0.299"}, ""},
                                                 {{Manual}, "manual"}};
  for (const auto& [row, expected] : cases) {
    QStringList names = found(*engine.database, {.rows = {row}});
    names.sort();
    EXPECT_EQ(names.join(' '), expected) << kDeviceTypes[row.type].name << ' ' << qPrintable(row.from);
  }
}

TEST_P(Conditions, RowsTextsAndTimes) {
  TestDatabase database(GetParam());
  // The events sit on the edges of this day: a and d are 100 ms before a midnight, b and e exactly
  // on one. c has neither type nor text, which shows how negated rows treat null.
  const QDate day(2026, 12, 20);
  const QString longest(kLongestText, '%');
  const std::tuple<const char*, QDateTime, QVariant, QVariant> events[] = {
      {"a", {day.addDays(-1), {23, 59, 59, 900}}, 0, "Gate 100% open"},
      {"b", {day, {0, 0}}, 1, "gate_1 O'Neil"},
      {"c", {day, {8, 30, 0, 500}}, {}, {}},
      {"d", {day, {23, 59, 59, 900}}, 0, "Roof a\\b"},
      {"e", {day.addDays(1), {0, 0}}, 1, longest}};
  int number = 0;
  for (const auto& [name, time, type, text] : events)
    database->insert("ALARM", {{"SYSTEMNO", 1},
                               {"ALARMNUMBER", --number},
                               {"ACTION", name},
                               {"ALARMDATE", time},
                               {"DEVTYPE", type},
                               {"ALARMDETAILS", text}});
  const auto text = [](const QString& text) { return FilterRow{.text = text}; };
  // Empty rows add no condition, and "and" binds tighter than "or": Area, or Input, and "roof"
  // gives edb, where reading from left to right would give d alone.
  const auto rows = [](FilterRow a, FilterRow b = {}, FilterRow c = {}) { return QueryValues{.rows = {a, b, c}}; };
  // Results come newest first. An end time includes its whole second, so 08:30:00 still finds c at
  // 8:30:00.5, and an end date without a time stops short of the next midnight. Wildcards are
  // taken literally: if the underscore in "e_1" stood for any character, "Gate 100%" would be
  // found too. Negated rows keep c, whose nulls a plain SQL comparison would drop.
  const std::pair<QueryValues, QString> cases[] = {
      {{}, "edcba"},
      {{"20/12/2026", "", "20/12/2026"}, "dcb"},
      {{"20/12/2026", "8:30", "20/12/2026", "08:30:00"}, "c"},
      {{"20.12.26", "8", "20,12,2026", "9"}, "c"},
      {{.toDate = "19/12/2026"}, "a"},
      {rows(text("GATE")), "ba"},
      {rows(text("0%")), "a"},
      {rows(text("e_1")), "b"},
      {rows(text("a\\b")), "d"},
      {rows(text("O'N")), "b"},
      {rows(text(longest)), "e"},
      {rows({}, {}, {.type = Area, .isOr = true}), "eb"},
      {rows({Input}, {}, text("roof")), "d"},
      {rows({}, {.type = Input, .isNot = true}), "ecb"},
      {rows({}, {.text = "gate", .isNot = true}), "edc"},
      {rows({Area}, {.type = Input, .isOr = true}, text("roof")), "edb"},
      {{.toDate = "19/12/2026", .rows = {{{Area}, {.type = Input, .isOr = true}}}}, "a"}};
  for (const auto& [values, expected] : cases) EXPECT_EQ(found(*database, values).join(""), expected);
}

TEST_P(Conditions, TextsAreFoundInAnyLetterCase) {
  TestDatabase database(GetParam());
  const QString small = QString::fromUtf8("абвгдежзийклмнопрстуфхцчшщъыьэюя");
  int number = 0;
  // A braced list is evaluated from left to right, so addSecs() sees the number already lowered.
  // Record 2 is therefore a second newer than record 3, which gives "23".
  for (const QString& text : {QString::fromUtf8("Door 17 (Élodie MÜLLER-weiß, User 44)"), small, small.toUpper()})
    database->insert("ALARM", {{"SYSTEMNO", 1},
                               {"ALARMNUMBER", --number},
                               {"ALARMDATE", QDateTime({2026, 12, 20}, {8, 0}).addSecs(number)},
                               {"ACTION", QString::number(-number)},
                               {"ALARMDETAILS", text}});
  const std::pair<QString, QString> cases[] = {{QString::fromUtf8("élodie müller-WEIß"), "1"},
                                               {QString::fromUtf8("ÉLODIE Mü"), "1"},
                                               {QString::fromUtf8("elodie"), ""},
                                               {small, "23"},
                                               {small.toUpper(), "23"}};
  // The three equal rows must hold together, so they find the same as one would.
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(found(*database, {.rows = {{{.text = text}, {.text = text}, {.text = text}}}}).join(""), expected)
        << qPrintable(text);
}

TEST_P(Conditions, WhoHasAcknowledgedAnAlarmIsShownAndFound) {
  TestDatabase database(GetParam());
  const std::tuple<const char*, const char*, const char*> events[] = {
      {"Gate forced", "GUARD", "Gate forced"},
      {"Alarm Response (20/12/2026 08:00:00) : Gate forced", "GUARD",
       "GUARD: Alarm Response (20/12/2026 08:00:00) : Gate forced"},
      {"Alarm Response (20/12/2026 08:00:00) : Roof", "", "Alarm Response (20/12/2026 08:00:00) : Roof"}};
  FoundEvents shown;
  int number = 0;
  for (const auto& [text, name, expected] : events) {
    database->insert("ALARM", {{"SYSTEMNO", 1},
                               {"ALARMNUMBER", --number},
                               {"ALARMDATE", QDateTime({2026, 12, 20}, {8, 0})},
                               {"ACTION", QString::number(-number)},
                               {"USERNAME", name},
                               {"ALARMDETAILS", text}});
    // read() takes a position, not an event number: -1 was appended first and is at 0, -2 is at 1.
    shown.append(1, {number});
    EXPECT_EQ(shown.read(*database, -number - 1, {"ALARMDETAILS"}).text("ALARMDETAILS"), expected);
  }
  // The name and the details are separate columns, so this text is found only if the condition
  // searches them joined, as they are shown.
  EXPECT_EQ(found(*database, {.rows = {{{.text = "guard: alarm"}}}}).join(""), "2");
}

TEST(InvalidValues, AreRefusedByName) {
  // Dates have the day first, so 12/20/2026 asks for month 20. A time needs its date, and From is
  // checked before To. A range with just an end is refused with its empty start quoted.
  const std::pair<QueryValues, const char*> cases[] = {{{"20-12-2026"}, "Invalid Date Separator (-)"},
                                                       {{"12/20/2026"}, "Invalid From Date/Time"},
                                                       {{"", "", "20/12/2026", "25:00"}, "Invalid To Date/Time"},
                                                       {{"", "08:00", "", "12:00"}, "Invalid From Date/Time"},
                                                       {{.toTime = "12:00"}, "Invalid To Date/Time"},
                                                       {{.rows = {{{Door, "abc"}}}}, "Invalid range : abc."},
                                                       {{.rows = {{{Door, "1.2.3.4"}}}}, "Invalid range : 1.2.3.4."},
                                                       {{.rows = {{{Door, "", "1.2.3"}}}}, "Invalid range : ."}};
  for (const auto& test : cases)
    EXPECT_THAT([&] { selectionOf(test.first, 1); },
                testing::ThrowsMessage<InvalidQuery>(testing::HasSubstr(test.second)));
}

TEST(CommandLine, PresetsTheFirstRow) {
  // The last numbers name the device. For 1758 that is a user, so 300 in system 4 becomes 4.0.300.
  // For 1757 they are type, panel and number: 17 2 21 becomes lift 4.2.21, and a number of -1
  // leaves the place empty.
  const std::tuple<QString, int, QString> cases[] = {{"1758 TRUE 0 0 300", User, "4.0.300"},
                                                     {"1757 true 0 0 17 2 21", Lift, "4.2.21"},
                                                     {"1757 true 0 0 7 2 -1", Door, ""},
                                                     {"1757 true 0 0 256 -1 -1", Text, ""}};
  for (const auto& [line, type, from] : cases) {
    const auto request = HistoryRequest::of(("site 4 " + line).split(' '));
    EXPECT_TRUE(request.preview);
    EXPECT_EQ(request.preset.value().rows[0].type, type);
    EXPECT_EQ(request.preset.value().rows[0].from, from);
  }
  const auto plain = HistoryRequest::of({"site", "4", "99", "yes", "0", "0"});
  EXPECT_FALSE(plain.preview || plain.preset);
}

}  // namespace
