/*
 * Turns an editor's record keys and the operator's choices into transfer commands. Saving or
 * deleting a record leads to a command for that one number, if its panel model and number admit
 * it. The dialog's way is longer: suggest a range, ask, limit it to what the record type allows,
 * warn about records that a download would replace, then queue the request. Refusals and a
 * declined warning are thrown, so they end the transfer before a command is made.
 */
#include "windows/editor/RecordTransfers.h"

#include "base/Texts.h"
#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/UnknownRecords.h"
#include "database/TFlushTable.h"
#include "windows/editor/EditorSpec.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/pages/KeyRow.h"

// Transfers of all records pass over the others without a word.
static void requireInUse(EditorWindow& window, int panel) {
  if (panels(window.database(), window.site().system(), panel, PanelUse::InUse).empty())
    throw Refusal{QString("Nothing is transferred: Drovanteer %1 is not in use.").arg(panel)};
}

// A download of all first deletes what the panel has. What an editor has filled in replaces the panel's own settings,
// even the way to it.
std::set<int> RecordTransfers::losesUnseen(const DeviceRange& range) const {
  // Up to three sets of panels are merged, depending on the range and record type, and then cut
  // down to those the transfer concerns.
  TDataModule1& site = window_.site();
  std::set<int> panels;
  if (range.all && spec_.deletesBeforeDownload) panels = panelsToUploadFirst(site, {{spec_.recordType}}, range.panel);
  if (range.all && belongsToControllers(spec_.recordType))
    panels.merge(panelsWithoutRecords(site, schema_.name, range.panel));
  if (isFilledIn(spec_.recordType)) {
    // Without a number range the search covers every number. That fits a transfer of all, and also
    // types with one record per panel, where a number has no meaning.
    const bool isAnyNumber = range.all || isOnePerPanel();
    panels.merge(panelsWithDefaults(site, schema_.name,
                                    isAnyNumber ? std::nullopt : std::optional(NumberRange{range.first, range.last})));
  }
  // Panel 0 in the range sets no limit, so just the model check applies then.
  std::erase_if(panels, [&](int panel) {
    return (range.panel != 0 && panel != range.panel) || !spec_.models.testFlag(site.model(panel));
  });
  return panels;
}

bool RecordTransfers::CanUpDownLoad() const {
  return spec_.transfers && keys_.isAdmitted() && !keys_.isFixed(FixedRecords::Transferring);
}

void RecordTransfers::DownloadSavedRecord(const QVariantList& key) {
  // The range starts and ends at the same number: record 12 goes out as 12 to 12.
  if (const Address at = addressOf(key); travels(at))
    TCommand(window_.site(), spec_.recordType).Download(at.panel, at.master, at.number, at.number);
}

void RecordTransfers::recordDeleted(const QVariantList& key) {
  if (const Address at = addressOf(key); travels(at))
    TCommand(window_.site(), spec_.recordType).Delete(at.panel, at.master, at.number, at.number);
}

// For a type with one record per panel the number check is skipped, since addressOf() makes up the
// number 1 for it.
bool RecordTransfers::travels(const Address& record) const {
  return spec_.transfers && spec_.models.testFlag(window_.site().model(record.panel)) &&
         (isOnePerPanel() || numbersOf(record.panel).contains(record.number));
}

NumberRange RecordTransfers::numbersOf(int panel) const {
  return recordType(spec_.recordType).numbers(window_.site().model(panel));
}

void RecordTransfers::UpDownLoadDialog(EditorCommand command) {
  const RangeQuestion question{.v8 = spec_.number.v8,
                               .drovanteer10 = spec_.number.drovanteer10,
                               .controller = hasMaster(),
                               .devices = !isOnePerPanel()};
  const Address shown = addressOf(keys_.key());
  NumberRange numbers{keys_.number(), keys_.number()};
  // Suggests the whole stored range instead of the shown number; with nothing stored, the shown
  // number remains.
  if (command == EditorCommand::Download && spec_.downloadsAllInUse) numbers = numbersInUse().value_or(numbers);
  // All is preselected for an upload when the panel has no such records here yet.
  DeviceRange range = window_.askTransfer(command, question,
                                          {.panel = shown.panel,
                                           .controller = shown.master,
                                           .first = numbers.first,
                                           .last = numbers.last,
                                           .all = command == EditorCommand::Upload && isNoneHere(shown.panel)});
  // A transfer of all carries no numbers to limit. For the rest this may narrow the range or
  // refuse it.
  if (!range.all) keepToRecordType(range);
  if (range.all && range.panel > 0) requireInUse(window_, range.panel);
  // Asked before any command is made, so that declining leaves nothing half done.
  if (command == EditorCommand::Download)
    if (const QString unseen = spec_.notUploaded(losesUnseen(range), "The download replaces what it has of this kind.");
        !unseen.isEmpty() && !window_.confirm(unseen + "\n\nDownload anyway?", Buttons::NoByDefault))
      throw Stopped();
  // By the same road as the editor's own, so that they stay ahead.
  if (command == EditorCommand::Upload)
    for (RecordType type : spec_.uploadsFirst) {
      TCommand first(window_.site(), type);
      // The types that go first follow the same range when all is chosen. For a few numbers they
      // are still uploaded whole for the panel, as those numbers belong to the main type.
      range.all ? EditorWindow::transfer(command, first, range) : first.UploadAll(range.panel);
    }
  TCommand request(window_.site(), spec_.recordType);
  if (!spec_.deletesBeforeDownload) request.SetDeleteFirst(false);
  EditorWindow::transfer(command, request, range);
}

// Whoever then uploaded only the shown record would take the numbers of all others for free.
bool RecordTransfers::isNoneHere(int panel) const {
  // Passes on the last fixed number, or -1 where the type has no fixed records.
  const int fixed = spec_.fixed ? spec_.fixed->numbers.last : -1;
  return !belongsToControllers(spec_.recordType) && schema_.isKey("DROVANTEERNO") &&
         panelsWithoutRecords(window_.site(), schema_.name, panel, fixed).contains(panel);
}

void RecordTransfers::keepToRecordType(DeviceRange& range) const {
  const NumberRange held = numbersOf(range.panel);
  // If 1 to 50 are held, 40 to 60 becomes 40 to 50, while 60 to 70 becomes 60 to 50 and is
  // refused.
  range.first = std::max(range.first, held.first);
  range.last = std::min(range.last, held.last);
  if (range.first > range.last)
    throw Refusal{QString("Only the numbers %1 to %2 are transferred.").arg(held.first).arg(held.last)};
}

// Beside the shown record. Fixed records are never sent, so they don't count.
std::optional<NumberRange> RecordTransfers::numbersInUse() const {
  TFlushTable table(window_.database(), schema_.name);
  // All key parts but the last are held at the shown record's values, and the last one runs from
  // just after the fixed records: with fixed numbers up to 2 it starts at 3.
  table.setRange(keys_.key().first(schema_.key.size() - 1), spec_.fixed ? spec_.fixed->numbers.last + 1 : 0, INT_MAX);
  if (!table.first()) return std::nullopt;
  // The first number must be read before last() moves the table to another row.
  const int first = table.row().integer(schema_.key.back());
  table.last();
  return NumberRange{first, table.row().integer(schema_.key.back())};
}

RecordTransfers::Address RecordTransfers::addressOf(const QVariantList& key) const {
  // A table without this key column gives -1 here and so panel 0.
  const qsizetype panelPlace = schema_.key.indexOf("DROVANTEERNO");
  return {.panel = panelPlace < 0 ? 0 : key[panelPlace].toInt(),
          .master = hasMaster() ? key[2].toInt() : 0,
          .number = isOnePerPanel() ? 1 : key.back().toInt()};
}

bool RecordTransfers::hasMaster() const {
  // A fourth key part means that a master stands between panel and number, at index 2, where
  // addressOf() reads it.
  return schema_.key.size() > 3;
}

bool RecordTransfers::isOnePerPanel() const {
  // When the key ends with the panel, there is no record number to ask for or to check.
  return schema_.key.back() == "DROVANTEERNO";
}
