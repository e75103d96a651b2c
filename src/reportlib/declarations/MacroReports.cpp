/*
 * Declares two macro logic reports, one for panels and one for door controllers, which share the
 * table of rules. The function rules() builds a row for each rule and a last one for the result,
 * and calls the operand function it is given for the cells that differ. Each report therefore
 * passes its column headings together with the function that fills them, and the two must agree in
 * number and order.
 */
#include "core/records/TMacroData.h"
#include "reportlib/declarations/RecordKeys.h"

using namespace report;

namespace {

constexpr int kActivate = MacroKinds::kActivate;

// How the rule is joined to the next one.
Values setandorleds(int rule) {
  // The Activate row has no successor, and the rule before it is the last one to join, so both
  // leave these cells out.
  if (rule + 1 >= kActivate) return {};
  // A stored 0 means OR and any other value AND, so exactly one lamp is lit. Their order must
  // match the OR and AND headings in rules().
  const Condition isOr = is(ruleField(rule, "ANDOR"), 0);
  return {lit(isOr), lit(!isOr)};
}

Section rules(const GridColumns& operandColumns, Values (*operand)(int rule)) {
  QList<GridRow> rows;
  for (int rule = 1; rule <= kActivate; ++rule)
    rows += GridRow{rule == kActivate ? QString("Activate") : QString::number(rule),
                    Values{TQRLed(ruleField(rule, "NOT"))} + operand(rule) + setandorleds(rule)};
  return grid(GridColumns{{"Not"}} + operandColumns + GridColumns{{"OR"}, {"AND"}}, rows);
}

Values operandOfPanel(int rule) {
  // The Activate row names an output, so its code is looked up in a different list from the
  // others.
  return {listed(ruleField(rule, "EVNTRLY"), rule == kActivate ? "MCROTTYP" : "MCRINTYP"), ruleField(rule, "NUMBER")};
}

Values operandOfController(int rule) {
  const QString value = ruleField(rule, "CALCVAL");
  const Value name = computed({"DEVICENO", value}, [=](const Record& record) {
    const MacroKinds kinds(record.data.list(MacroKinds::tableOf(rule)), record.integer("DEVICENO"));
    // A value without a known kind gives a blank name, but its number and raw value still print in
    // the next two columns.
    const TMacroData* kind = kinds.kindOf(record.integer(value));
    // Before V10-06 the values that a V8 panel has for its areas mean nothing.
    if (!kind || (record.model == PanelModel::Drovanteer10Before06 && kind->models() == Models::V8)) return QString();
    return kind->Description;
  });
  return {name, ruleField(rule, "NUMBER"), value};
}

Section functionAndDuration() {
  return block({item("Function", listed("FUNCTIONTYP", "MCRFUNC")).span(2), {"Duration", "DURATION"}});
}

}  // namespace

// clang-format off
extern const ReportSpec TMacroLogicRpt{
    .entry = "DoMacroLogic_Report", .runner = "macrologic_report", .caption = "Macro Logic Report",
    .asks = kAsksPanelAndRange, .title = "Macro Logic Report", .batch = {27, "Macro Logic"}, .table = "MCRLOGIC",
    .layout = {.heading = "Macro Logic Details", .paper = Paper::Letter, .record = {
        deviceHead("Macro No", "Description", panelKey("System No", "Drovanteer No")),
        functionAndDuration(),
        rules({{"Input", 40}, {"Number", 20}}, operandOfPanel),
        rule()}}};

extern const ReportSpec TControllerMacroLogicFrm{
    .entry = "DoCtrlMacroLogic_Report", .runner = "ctrlmacrologic_report", .caption = "Control Macro Logic Report",
    .asks = kAsksPanelAndRange, .title = "Macro Logic Report", .batch = {18, "Door - Controllers - Macro Logic"},
    .table = "CONTRLRM",
    .layout = {.heading = "Controller Macro Logic Details", .paper = Paper::Letter, .record = {
        block(panelKey("System No", "Drovanteer No") + Items{{"Controller No", "DEVICENO"}, {"Macro No", "SUBDEVICENO"},
                                                             item("Description", "DESCRIPTION").span(3)}),
        functionAndDuration(),
        rules({{"Rules", 50}, {"Number", 20}, {"Value", 20}}, operandOfController),
        rule()}}};
// clang-format on
