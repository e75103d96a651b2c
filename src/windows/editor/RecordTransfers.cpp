#include "windows/editor/RecordTransfers.h"

#include "core/work/Requests.h"
#include "database/TFlushTable.h"
#include "windows/editor/EditorSpec.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/KeyRow.h"

bool RecordTransfers::areAllowed() const {
  return spec_.transfers && !keys_.isFixed();
}

void RecordTransfers::recordStored(const QVariantList& key) {
  if (!areAllowed()) return;
  const auto [panel, master, number] = addressOf(key);
  TCommand(window_.site(), spec_.recordType).Download(panel, master, number, number);
}

void RecordTransfers::recordDeleted(const QVariantList& key) {
  if (!areAllowed()) return;
  const auto [panel, master, number] = addressOf(key);
  TCommand(window_.site(), spec_.recordType).Delete(panel, master, number, number);
}

void RecordTransfers::transferRange(EditorCommand command) {
  const RangeQuestion question{.v8 = spec_.number.v8,
                               .drovanteer10 = spec_.number.drovanteer10,
                               .controller = hasMaster(),
                               .devices = !isOnePerPanel()};
  const Address shown = addressOf(keys_.key());
  NumberRange numbers{keys_.number(), keys_.number()};
  if (command == EditorCommand::Download && spec_.downloadsAllInUse) numbers = numbersInUse().value_or(numbers);
  window_.transfer(command, spec_.recordType, question,
                   {.panel = shown.panel, .controller = shown.master, .first = numbers.first, .last = numbers.last});
}

// Beside the shown record. Fixed records are never sent, so they don't count.
std::optional<NumberRange> RecordTransfers::numbersInUse() const {
  TFlushTable table(window_.database(), schema_.name);
  table.setRange(keys_.key().first(schema_.key.size() - 1), spec_.fixed ? spec_.fixed->numbers.last + 1 : 0, INT_MAX);
  if (!table.first()) return std::nullopt;
  const int first = table.row().integer(schema_.key.back());
  table.last();
  return NumberRange{first, table.row().integer(schema_.key.back())};
}

RecordTransfers::Address RecordTransfers::addressOf(const QVariantList& key) const {
  const qsizetype panelPlace = schema_.key.indexOf("DROVANTEERNO");
  return {.panel = panelPlace < 0 ? 0 : key[panelPlace].toInt(),
          .master = hasMaster() ? key[2].toInt() : 0,
          .number = isOnePerPanel() ? 1 : key.back().toInt()};
}

bool RecordTransfers::hasMaster() const {
  return schema_.key.size() > 3;
}

bool RecordTransfers::isOnePerPanel() const {
  return schema_.key.back() == "DROVANTEERNO";
}
