#include "core/work/defaults/DefaultRecords.h"
#include "panel/codecs/PanelFrame.h"
#include "panel/codecs/RecordCodec.h"

namespace {

// Inputs of these types act on an alarm group, the others on areas.
bool hasAlarmGroup(const Row& input) {
  constexpr int kTypes[] = {6, 9, 31, 34, 35};
  return std::ranges::find(kTypes, input.integer("TYPEDESC")) != std::end(kTypes);
}

RecordLayout areaOrAlarmGroup(const RecordLayout& area, PanelModel model) {
  const RecordLayout group = {number("ALARMGROUP").offset(-1), padding(1)};
  return custom(
      2, [=](const Row& row, ByteWriter& out) { out.bytes((hasAlarmGroup(row) ? group : area).encode(row, model)); },
      [=](ByteReader in, Row& row) {
        row = (hasAlarmGroup(row) ? group : area).decode(in.rest(), model, std::move(row));
      });
}

// Four pairs of words describe an input: one of ten bits, whose high ones follow later, and one of a byte.
RecordLayout words(int n) {
  return {bits({{QString("TEXTWORDSA%1").arg(n), 0, 8}}), number(QString("TEXTWORDSB%1").arg(n))};
}

class InputCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    CodecOutcome outcome = RecordCodec::ProcessResp(command, data);
    if (!reported_.isEmpty()) typeMissing(outcome.lastDevice, outcome);
    return outcome;
  }
  CodecOutcome AckReceived() override {
    CodecOutcome outcome = RecordCodec::AckReceived();
    typeMissing(highest(), outcome);
    return outcome;
  }
  CodecOutcome NakReceived(quint8 code) override {
    CodecOutcome outcome;
    if (code == RC_NoData) typeMissing(highest(), outcome);
    return outcome;
  }

 private:
  int highest() const { return recordType(RecordType::Input).numbers(panel_.model).last; }

  // Inputs that the panel passes over in an upload don't exist there: they get type 0. Most of them aren't stored
  // either; to change a thousand one by one would keep all other writers from a server's database.
  void typeMissing(int last, CodecOutcome& outcome) const {
    if (command_.request != RequestType::Upload) return;
    const NumberRange covered{command_.first, std::min({last, command_.last, highest()})};
    if (reported_.size() > covered.last - covered.first) return;
    for (const Row& stored : rows_.rows(spec_.table, {panel_.system, panel_.number}))
      if (const int input = stored.integer("DEVICENO"); covered.contains(input) && !reported_.contains(input))
        outcome.changes.push_back(
            {.kind = RecordChange::Update, .table = spec_.table, .row = deviceKey(input).set("TYPEDESC", 0)});
  }

  void received(Row& input, CodecOutcome& outcome) override {
    const int number = input.integer("DEVICENO");
    if (number > recordType(RecordType::Input).drovanteer10.last)
      throw std::runtime_error("There is no input " + std::to_string(number));
    reported_.insert(number);

    for (const auto& [event, name] : doorEventFlagNames(input.integer("EVENTS"))) nameEvent(event, name, outcome);

    const Row words = input.has("TEXTWORDSA4") || holdsDescriptions() ? input : afterChange(input);
    QStringList description;
    for (int n = 1; n <= 4; ++n) {
      const QString first = QString("TEXTWORDSA%1").arg(n), second = QString("TEXTWORDSB%1").arg(n);
      if (holdsDescriptions()) {
        input.setNothing(first).setNothing(second);
        continue;
      }
      description << textWord(words.value(first));
      if (words.integer(second) != 0) description << words.text(second);
    }
    description.removeAll(QString());
    if (!holdsDescriptions()) input.set("DESCRIPTION", description.join(' '));
  }

  QSet<int> reported_;
};

}  // namespace

extern const CodecSpec TCmdInputs{
    .record = RecordType::Input,
    .code = 0x30,
    .table = "INPUTS",
    .layout =
        {
            number("DEVICENO").bytes(2),
            number("TYPEDESC"),
            areaOrAlarmGroup(
                number("AREA").bytes(2).andSets("AREAGROUPTYPE", 0).andSets("AREAV10", 0).andSets("ALARMGROUP", 0),
                PanelModel::V8)
                .on(Models::V8),
            areaOrAlarmGroup(areaPair().andSets("AREA", 0).andSets("ALARMGROUP", 0), PanelModel::Drovanteer10)
                .on(Models::Drovanteer10),
            bits({{"TESTTYPE", 0, 4}, {"PRINTINPUTWHENUNSEALED", 7}}),
            words(1),
            words(2),
            words(3),
            words(4),
            bits({{"TEXTWORDSA1", 0, 2, 8},
                  {"TEXTWORDSA2", 2, 2, 8},
                  {"TEXTWORDSA3", 4, 2, 8},
                  {"TEXTWORDSA4", 6, 2, 8}}),
            number("EVENTS").bytes(2),
            eventFlag("PROGEVENT"),
            number("CONTACTID"),
            number("TESTEDWITHINDAYS").on(Models::Drovanteer10),
            eventFlag("SECONDPROGEVENT").on(Models::Drovanteer10),
            number("SECONDEVENTFLAGS").on(Models::Drovanteer10),
        },
    .descriptions = 0x30,
    .controls =
        {
            {RequestType::Reset, 0x02, 0x01},
            {RequestType::ResetAcknowledge, 0x02, 0x02},
            {RequestType::Isolate, 0x02, 0x03},
            {RequestType::Deisolate, 0x02, 0x04},
        },
    .status = {.request = 0x09, .reply = 0x0A, .numberBytes = 2},
    .codec = makeA<InputCodec>,
};
