#include "core/records/TMacroData.h"
#include "panel/codecs/RecordCodec.h"

// Up to four conditions act on a target. Panels have macros of their own, and so has each door controller.

namespace {

BitPart isOne(const QString& field, int bit) {
  return {.field = field, .bit = bit, .onlyOne = true};
}

// How the conditions are connected.
RecordLayout logic() {
  return bits({{"RULE1_NOT", 0},
               isOne("RULE1_ANDOR", 1),
               {"RULE2_NOT", 2},
               isOne("RULE2_ANDOR", 3),
               {"RULE3_NOT", 4},
               isOne("RULE3_ANDOR", 5),
               {"RULE4_NOT", 6}});
}

class MacroLogicCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  QStringList eventFields(const Row& macro) const override {
    QStringList fields;
    for (int rule = 1; rule <= 5; ++rule)
      if (macro.integer(QString("RULE%1_EVNTRLY").arg(rule)) == 0) fields << QString("RULE%1_NUMBER").arg(rule);
    return fields;
  }
};

class ControllerMacroCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  bool isSent() const override {
    return rows_.find("DGP", {panel_.system, panel_.number, command_.master}).has_value();
  }

  // One command may ask for all macros of a controller, but each travels alone.
  CodecRequest download() override {
    if (command_.first == command_.last) return RecordCodec::download();
    CodecRequest request;
    for (const Row& macro : rows_.rows(spec_.table, {panel_.system, panel_.number, command_.master}))
      if (const int number = macro.integer("SUBDEVICENO"); number >= command_.first && number <= command_.last) {
        request.followUps.push_back(command_);
        request.followUps.back().first = request.followUps.back().last = number;
      }
    return request;
  }

  // The editors know an operand by its kind and its number.
  void received(Row& macro, CodecOutcome& /*outcome*/) override {
    const MacroKinds inputs(rows_.rows(MacroKinds::tableOf(1), {}), command_.master);
    for (int rule = 1; rule < MacroKinds::kActivate; ++rule) inputs.mapRule(macro, rule);
    MacroKinds(rows_.rows(MacroKinds::tableOf(MacroKinds::kActivate), {}), command_.master)
        .mapRule(macro, MacroKinds::kActivate);
  }
};

}  // namespace

extern const CodecSpec TCmdMacroLogic{
    .record = RecordType::MacroLogic,
    .code = 0x4B,
    .table = "MCRLOGIC",
    .layout =
        {
            number("DEVICENO"),
            bits({{.field = "FUNCTIONTYP", .bit = 0, .width = 6, .readWidth = 4, .mustFit = true},
                  isOne("RULE5_EVNTRLY", 6),
                  {"RULE5_NOT", 7}}),
            number("DURATION"),
            number("RULE5_NUMBER").on(Models::V8),
            number("RULE5_NUMBER").bytes(2).on(Models::Drovanteer10),
            logic(),
            bits({isOne("RULE1_EVNTRLY", 0), isOne("RULE2_EVNTRLY", 1), isOne("RULE3_EVNTRLY", 2),
                  isOne("RULE4_EVNTRLY", 3)}),
            series("RULE%1_NUMBER", 1, 4).on(Models::V8),
            series("RULE%1_NUMBER", 1, 4).bytes(2).on(Models::Drovanteer10),
        },
    .descriptions = 0x4B,
    .codec = makeA<MacroLogicCodec>,
};

extern const CodecSpec TCmdDoorCtrlMcr{
    .record = RecordType::ControllerMacro,
    .code = 0x4C,
    .table = "CONTRLRM",
    .key = RecordKey::SubDevice,
    .layout =
        {
            number("SUBDEVICENO"),
            bits({{.field = "FUNCTIONTYP", .bit = 0, .width = 7, .mustFit = true}, {"RULE5_NOT", 7}}),
            number("DURATION"),
            number("RULE5_CALCVAL").bytes(2),
            logic(),
            padding(1),
            series("RULE%1_CALCVAL", 1, 4).bytes(2),
        },
    .expander = [](const QueuedCommand& command) { return command.master; },
    .codec = makeA<ControllerMacroCodec>,
};
