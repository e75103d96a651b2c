/*
 * Reports where each event flag of a panel is used. The run walks the described events in EVNTDSC
 * and hands on, for each, a made-up record with two texts, EVENT and USES, which are what the
 * layout prints. The uses are found the other way round: the tables that can name a flag are read
 * for a whole panel and their lines gathered by flag number, and that collection is kept until the
 * walk reaches another panel.
 */
#include "database/TMyDatabase.h"
#include "reportlib/Runner.h"

using namespace report;

namespace {

struct DetailField {
  QString name, caption;
};

struct DetailTable {
  QString name, caption;
  QList<DetailField> fields;
};

// The fields that hold the number of an event flag.
// clang-format off
const DetailTable TableSearchData[] = {
    {"RAS", "Arming station", {{"DOOREVENTFLAG", "Door Event Flag"}, {"DOOREVENTFLAG2", "Door Event Flag 2"}}},
    {"RELAYMAP", "Relay Map", {{"MAPTOEVENTFLAGNO", "Mapped to Event Flag"}}},
    {"INPUTS", "Input Event Flag", {{"PROGEVENT", "Prog Event Flag"}, {"SECONDPROGEVENT", "Prog Event Flag 2"}}},
    {"AREA", "Area", {
        {"ACCESSEVENTFLAG", "Accessed Event Flag"}, {"UNSEALEDEVENTFLAG", "Unsealed Event Flag"},
        {"ISOLATEEVENTNO", "Isolate Event Flag"}, {"SECUREALARMEVENTFLAG", "Secure Event Flag"},
        {"ACCESSALARMEVENTFLAG", "Access Alarm Event Flag"}, {"LOCALALARMEVENTFLAG", "Local Alarm Event Flag"},
        {"EXITTIMEREVENFLAG", "Exit Timer Event Flag"}, {"ENTRYTIMEREVENTFLAG", "Entry Timer Event Flag"},
        {"WARNINGTIMEREVENTFLAG", "Warning Timer Event Flag"}, {"CAMERAEVENTFLAG", "Camera Event Flag"},
        {"PREALARMTIMEREVENTFLAG", "PreAlarm timer Event Flag"}, {"SIRENEVENTFLAG", "Siren Event Flag"}}},
    {"EVNTFLGS", "Event Flag", {
        {"MAINFAILEVENTFLAG", "Main Fail Flag"}, {"LOWBATTERYEVENT", "Low Battery"}, {"FUSEFAILEVENT", "Fuse Fail"},
        {"TAMPEREVENTFLAG", "Tamper"}, {"SIRENEVENTFLAG", "Siren Flag"}, {"DGPISOLATEEVENT", "DGP Isolate"},
        {"DGPOFFLINEEVENT", "DGP Offline"}, {"RASOFFLINEEVENT", "RAS Offline"}, {"DURESSEVENT", "Duress"},
        {"FILMOUTEVENT", "Film Out"}, {"REPORTFAILEVENT", "Report Fail"}, {"TESTMODEEVENT", "Test Mode"},
        {"ALLSECUREDEVENT", "All Secured"}, {"CONSOLETRIGGEREVENT", "Console Trigger"}}},
    {"INPTSHNT", "Input Shunt", {{"SHUNTEVENTNO", "Shunt Event No"}, {"SHUNTWARNINGNO", "Shunt Warning No"}}},
    {"PLRLYMAP", "Panel Link Relay Map", {{"EVENTNO", "Event No"}}},
    {"DOOR", "Door", {{"DOOREVENTFLAG2", "Door Event Flag 2"}}},
    {"AUTOMATIONZONE", "Automation Zone", {{"TRIGGEREVENTFLAG", "Trigger Event Flag"}, {"OUTPUTEVENTFLAG", "Output Event Flag"}}}};

// The flags that have a bit in an input's EVENTS: flag 2 has bit 1.
const Codes kInputFlags{
    {2, "Secure Alarm"}, {3, "Secure Alarm"}, {4, "Secure Alarm"}, {5, "Secure Alarm"}, {6, "Access Alarm"},
    {7, "Access Alarm"}, {8, "24 Hr Alarm"}, {9, "Secure Alarm"}, {10, "Secure Alarm"}, {11, "Secure Alarm"},
    {13, "Access Alarm"}};
// clang-format on

constexpr int kRules = 5;
// %1 takes the rule's number, 1 to kRules, so rule 3 reads RULE3_EVNTRLY and RULE3_NUMBER.
const QString kRuleKind = "RULE%1_EVNTRLY", kRuleNumber = "RULE%1_NUMBER";
const QString kIndent(5, ' ');

using Uses = QHash<int, QStringList>;  // the lines of each event flag of one panel

QString deviceText(const Row& row) {
  return QString("%1.%2 (%3)").arg(row.text("DROVANTEERNO"), row.text("DEVICENO"), row.text("DESCRIPTION"));
}

// Adds a line for each field that holds a flag. A 0 means that no flag is set and is passed over;
// a row that names the same flag in two fields gives two lines.
void dodetailtable(const DetailTable& table, const Rows& rows, Uses& uses) {
  for (const Row& row : rows) {
    // The blanks around the device are part of this text, so a table without DEVICENO gets its
    // caption directly followed by the colon.
    const QString device = row.has("DEVICENO") ? QString(' ' + deviceText(row) + ' ') : QString();
    for (const DetailField& field : table.fields)
      if (const int event = row.integer(field.name))
        uses[event] += kIndent + table.caption + device + ": " + field.caption;
  }
}

// Tests the bits of EVENTS for the flags in kInputFlags. The shift binds tighter than the &, so
// EVENTS 130, which is 128 + 2, gives flag 8 from bit 7 and flag 2 from bit 1. Bits without an
// entry, such as that of flag 12, add no line.
void doinputtable(const Rows& inputs, Uses& uses) {
  for (const Row& input : inputs)
    for (const auto& [event, name] : kInputFlags)
      if (input.integer("EVENTS") >> (event - 1) & 1)
        uses[event] += kIndent + " Input " + deviceText(input) + QString(" : Event Flag %1 ").arg(event) + name;
}

// A rule's number counts as an event flag if its kind is 0; rules of other kinds are left out.
void domacrologictable(const Rows& macros, Uses& uses) {
  for (const Row& macro : macros) {
    // Gathers the rules of one macro first, so that a flag gets one line for each macro: if rules
    // 1 and 3 both name flag 20, its line ends in ", rule 1, rule 3". Rules with the number 0
    // collect under flag 0, which printeventsanddetails skips.
    std::map<int, QString> rules;  // by event flag
    for (int rule = 1; rule <= kRules; ++rule)
      if (macro.integer(kRuleKind.arg(rule)) == 0)
        rules[macro.integer(kRuleNumber.arg(rule))] += QString(", rule %1").arg(rule);
    for (const auto& [event, text] : rules)
      uses[event] += kIndent + "Macro Logic " + macro.text("DEVICENO") + " : " + macro.text("DESCRIPTION") + text;
  }
}

Uses usesOnPanel(ReportData& data, int panel) {
  Uses uses;
  // Read once and used twice, for the fields listed in TableSearchData and for the bits in EVENTS.
  const Rows inputs = data.database.rows("INPUTS", {data.run.system, panel});
  // The order of these steps is the order of the lines under an event: the detail tables as
  // listed, then the input bits, then the macros.
  for (const DetailTable& table : TableSearchData)
    dodetailtable(table, table.name == "INPUTS" ? inputs : data.database.rows(table.name, {data.run.system, panel}),
                  uses);
  doinputtable(inputs, uses);
  domacrologictable(data.database.rows("MCRLOGIC", {data.run.system, panel}), uses);
  return uses;
}

void printeventsanddetails(const ReportSpec& spec, ReportData& data, const EachRow& each) {
  // Starts empty, which differs from any number, so the first event printed loads its panel.
  std::optional<int> panel;
  Uses uses;
  walkRows(spec, data, [&](const Row& event) {
    if (event.integer("DEVICENO") == 0) return;
    // exchange() stores the new panel and returns the old one for the comparison. With events of
    // panels 1, 1, 2 the tables are read for the first and the third. If the rows were not grouped
    // by panel the text would still be right, but the tables would be read again at each change.
    // These reads happen in the middle of the walk and rely on walkRows holding none open.
    if (std::exchange(panel, event.integer("DROVANTEERNO")) != event.integer("DROVANTEERNO"))
      uses = usesOnPanel(data, *panel);
    // value() gives an empty list for a flag that nothing uses and adds no entry to the hash. USES
    // is then empty, and the layout leaves its paragraph out.
    each(
        {{"EVENT", QString("Event " + deviceText(event))}, {"USES", uses.value(event.integer("DEVICENO")).join('\n')}});
  });
}

// Runs while the spec below is being initialised, so TableSearchData and the rule names must stay
// above that spec in this file. Fields added to TableSearchData are declared here by the loop; a
// field read by a function of its own has to be named by hand, as EVENTS is.
FieldUses fieldsRead() {
  FieldUses fields = uses({"DESCRIPTION"}) + uses({"EVENTS"}, "INPUTS");
  for (const DetailTable& table : TableSearchData)
    for (const DetailField& field : table.fields) fields += FieldUse{field.name, table.name};
  for (int rule = 1; rule <= kRules; ++rule) fields += uses({kRuleKind.arg(rule), kRuleNumber.arg(rule)}, "MCRLOGIC");
  return fields;
}

}  // namespace

// clang-format off
extern const ReportSpec TTextReportForm{
    .entry = "DoEventOccurance_Report", .title = "Event Frequency Report", .table = "EVNTDSC",
    .rows = printeventsanddetails, .reads = fieldsRead(), .makes = {"EVENT", "USES"},
    .layout = {.heading = "Event Occurrence Details", .paper = Paper::Letter, .record = {
        subheading(Value("EVENT")), paragraph(Value("USES")).when(isSet("USES")), paragraph(QString(51, '_')), gap()}}};
// clang-format on
