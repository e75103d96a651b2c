#include "zeltlite/editors/Expanders.h"

#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"

namespace {

constexpr int kFirstInput = 17;    // of expander 1
constexpr int kInputsOfEach = 16;  // at least
constexpr NumberRange kWithKnownInputs{1, 15};

Row ofPanel(const Shown& device, const char* table, QVariantList number = {}) {
  return device.database.find(table, QVariantList{device.value("SYSTEMNO"), device.value("DROVANTEERNO")} + number)
      .value_or(Row());
}

// From the first input of an expander to that of the next.
int inputNumbersOfEach(const Shown& device) {
  if (device.model == PanelModel::V8) return kInputsOfEach;
  const bool isAsOnV8 =
      device.model == PanelModel::Drovanteer10 && ofPanel(device, "SYSOPT").integer("FLAGS") & 1 << kV8Numbering;
  return isAsOnV8 ? kInputsOfEach : 2 * kInputsOfEach;
}

bool areExpandersKnown(const Shown& device) {
  return wasUploaded(ofPanel(device, "DROVA"), RecordType::Dgp);
}

}  // namespace

bool isPolledController(const Row& expander) {
  const int type = expander.integer("DGPTYP") & 0x0F;
  return expander.boolean("POLLDGP") && (type == 1 || type == 2);
}

FieldValue nameIn(const char* table) {
  return
      [table](const Shown& device) { return ofPanel(device, table, {device.value("DEVICENO")}).value("DESCRIPTION"); };
}

void copyName(TMyDatabase& database, const char* from, const char* to, const QVariantList& key) {
  const Row named = database.find(from, key).value_or(Row());
  database.update(to, key, {{"DESCRIPTION", named.value("DESCRIPTION")}});
}

QString noteAboutInputs(const Shown& expander) {
  const int number = expander.number("DEVICENO");
  if (!kWithKnownInputs.contains(number)) return {};
  return QString("Its inputs begin with %1.").arg(kFirstInput + (number - 1) * inputNumbersOfEach(expander));
}

QString noteAboutController(const Shown& controller) {
  const int number = controller.number("DEVICENO");
  if (isPolledController(ofPanel(controller, "DGP", {number}))) return {};
  return QString("Nothing is sent: DGP %1 is not a polled door or lift controller. Save this again when it is.")
      .arg(number);
}

QString noteAboutExpanderOfInput(const Shown& input) {
  const int place = input.number("DEVICENO") - kFirstInput;
  if (place < 0 || !areExpandersKnown(input)) return {};
  const int numbers = inputNumbersOfEach(input);
  const int expander = place / numbers + 1;
  if (!kWithKnownInputs.contains(expander) || place % numbers >= kInputsOfEach) return {};
  const auto isPolled = [&](int each) { return ofPanel(input, "DGP", {each}).boolean("POLLDGP"); };
  // Where each has only 16 numbers, a larger one goes on into those of the next.
  const bool isHeard = isPolled(expander) || (numbers == kInputsOfEach && isPolled(expander - 1));
  return isHeard ? QString() : QString("It never reports: DGP %1, which it is on, isn't polled.").arg(expander);
}

QString noteAboutExpanderOfDoor(const Shown& door) {
  const int expander = expanderOf(door.number("DEVICENO"));
  if (!areExpandersKnown(door) || isPolledController(ofPanel(door, "DGP", {expander}))) return {};
  return QString("It never opens: DGP %1, which it is on, isn't a polled door controller.").arg(expander);
}
