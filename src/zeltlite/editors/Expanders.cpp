#include "zeltlite/editors/Expanders.h"

#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"

namespace {

constexpr int kFirstOfExpanders = 17;  // input, and door
constexpr int kDoorsOfEach = 4;
constexpr int kInputsOfEach = 16;  // at least
constexpr NumberRange kWithKnownInputs{1, 15};

// From the first input of an expander to that of the next. A newer panel that was a V8 may have kept its numbers.
int inputNumbersOfEach(const Shown& device) {
  constexpr int kV8Numbering = 1 << 8;
  if (device.model == PanelModel::V8) return kInputsOfEach;
  const auto options = device.database.find("SYSOPT", {device.value("SYSTEMNO"), device.value("DROVANTEERNO")});
  const bool isAsOnV8 = device.model == PanelModel::Drovanteer10 && options && options->integer("FLAGS") & kV8Numbering;
  return isAsOnV8 ? kInputsOfEach : 2 * kInputsOfEach;
}

Row expanderOf(const Row& device, int number, TDataModule1& site) {
  return site.database.find("DGP", {site.system(), device.value("DROVANTEERNO"), number}).value_or(Row());
}

bool areExpandersKnown(const Row& device, TDataModule1& site) {
  const auto panel = site.database.find("DROVA", {site.system(), device.value("DROVANTEERNO")});
  return panel && wasUploaded(*panel, RecordType::Dgp);
}

}  // namespace

bool isPolledController(const Row& expander) {
  const int type = expander.integer("DGPTYP") & 0x0F;
  return expander.boolean("POLLDGP") && (type == 1 || type == 2);
}

QString noteAboutInputs(const Shown& expander) {
  const int number = expander.number("DEVICENO");
  if (!kWithKnownInputs.contains(number)) return {};
  return QString("Its inputs begin with %1.").arg(kFirstOfExpanders + (number - 1) * inputNumbersOfEach(expander));
}

QString doubtAboutExpanderOfInput(const Row& input, TDataModule1& site) {
  const int place = input.integer("DEVICENO") - kFirstOfExpanders;
  if (place < 0 || !areExpandersKnown(input, site)) return {};
  const int numbers = inputNumbersOfEach(shownIn(site.database, site.model(input.integer("DROVANTEERNO")), input));
  const int expander = place / numbers + 1;
  if (!kWithKnownInputs.contains(expander) || place % numbers >= kInputsOfEach) return {};
  const auto isPolled = [&](int each) { return expanderOf(input, each, site).boolean("POLLDGP"); };
  // Where each has only 16 numbers, a larger one goes on into those of the next.
  const bool isHeard = isPolled(expander) || (numbers == kInputsOfEach && isPolled(expander - 1));
  return isHeard ? QString() : QString("This input is on DGP %1, which isn't polled.").arg(expander);
}

QString doubtAboutExpanderOfDoor(const Row& door, TDataModule1& site) {
  const int expander = (door.integer("DEVICENO") - kFirstOfExpanders) / kDoorsOfEach + 1;
  if (!areExpandersKnown(door, site) || isPolledController(expanderOf(door, expander, site))) return {};
  return QString("This door is on DGP %1, which isn't a polled door controller.").arg(expander);
}
