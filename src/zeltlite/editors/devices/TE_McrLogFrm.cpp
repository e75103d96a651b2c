#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kConditions = 4;
constexpr int kOutput = 5;  // the last rule
constexpr int kDevice = 1;  // the type of a rule that names a relay or an input, not an event flag
constexpr int kOr = 0;

QString column(int rule, const char* part) {
  return QString("RULE%1_%2").arg(rule).arg(part);
}

std::vector<FieldSpec> rule(int n, const QString& label, const char* types, const Look& device) {
  const QString type = column(n, "EVNTRLY");
  return {lookup(type, label, types), eventFlag(column(n, "NUMBER"), "").when({is(type, {kDevice})}, device).cleared(),
          check(column(n, "NOT"), "Not")};
}

// A row for each condition, and one between two of them for what joins them.
std::vector<FieldSpec> conditions() {
  std::vector<FieldSpec> all;
  for (int n = 1; n <= kConditions; ++n) {
    const Look relay{.kind = {VFT_RELAY, VFT_RELAY_V10}, .list = &TRelaySrchlst};
    for (const FieldSpec& field : rule(n, QString("%1.").arg(n), "MCRINTYP", relay)) all.push_back(field);
    if (n < kConditions)
      all.insert(all.end(),
                 {radio(column(n, "ANDOR"), "", numbered({"OR", "AND"}), 2).initially(kOr), note(""), note("")});
  }
  return all;
}

}  // namespace

// The output of a V8 panel travels as a byte, so it can't be input 256.
const EditorSpec TE_McrLogFrm{
    .caption = "Macro Logic",
    .help = 39,
    .recordType = RecordType::MacroLogic,
    .list = &TMacroLogicSrchlst,
    .report = "DoMacroLogic_Report",
    .numberLabel = "Macro No",
    .number = {VFT_MACRO_NUMBER, VFT_MACRO_NUMBER_V10},
    .allUsed = "All macros are currently used!\nPlease delete one or more entries if required.",
    .pages = {{"",
               {{"", {description("Description")}},
                {"If", conditions(), 3, {"Input", "Number", ""}},
                {"Then",
                 {lookup("FUNCTIONTYP", "Function", "MCRFUNC").initially(0),
                  number("DURATION", "Duration", VFT_MACROLOGIC_DURATION)},
                 2},
                {"Activate",
                 rule(kOutput, "", "MCROTTYP",
                      {.kind = {VFT_INPUT_1TO255, VFT_INPUT_V10_FROM1}, .list = &TInputSrchlst}),
                 3,
                 {"Output", "Number", ""}}}}},
    .checks = {legalText("DESCRIPTION")},
};

extern const WindowSpec kMacroEditor = editor("TE_McrLogFrm", TE_McrLogFrm);
