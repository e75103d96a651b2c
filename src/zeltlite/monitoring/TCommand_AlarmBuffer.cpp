/*
 * Fetches events from the memory of the selected panels in two rounds and can save them to a file.
 * recall() queues a header command for each ticked buffer; the header's reply goes to
 * ParseBufferHeader, which turns the ring's pointers into record ranges and queues commands for
 * them. ParseBufferRecord then decodes one event per reply and puts it in front of both events_
 * and the result lines. Replies come later and independently, so the record count is read when a
 * header arrives, not when Recall is pressed. save() numbers what has arrived so far and leaves
 * the writing to a job of the main window.
 */
#include "zeltlite/monitoring/TCommand_AlarmBuffer.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QSpinBox>

#include "base/ByteReader.h"
#include "core/site/TDataModule1.h"
#include "panel/engine/events/EventDecoder.h"
#include "windows/StatusReplies.h"
#include "windows/Workspace.h"
#include "windows/control/ResultLines.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"
#include "windows/program/Box.h"
#include "zeltlite/monitoring/DiskQuestions.h"

// A ring's name for the debug log and its two commands. The header command is sent as it is;
// records is a template that ParseBufferHeader copies and completes with panel and range.
struct TCommand_AlarmBuffer::Buffer {
  QString name;
  Command header, records;
};

namespace {

constexpr int kMostRecords = 5000, kMostRecordsOfV8 = 1000;
constexpr int kPackLevel = 5, kVolumeMegabytes = 50;

const PanelDialogSpec kFullLog{.caption = "Full Log Upload",
                               .helpTopic = 12,
                               .columns = {{"Date / Time", 150}, {"Description"}},
                               .nothingSelected = "At least one Drovanteer must be selected"};

// The reply subscriptions keep pointers to this constant and the next, so both must outlive every
// dialog, which they do at namespace scope.
const TCommand_AlarmBuffer::Buffer kAlarms{"Alarm",
                                           {.request = RequestType::AlarmBuffer,
                                            .record = RecordType::AlarmBuffer,
                                            .description = "Drovanteer Get Alarm Buffer"},
                                           {.request = RequestType::AlarmBufferRecord,
                                            .record = RecordType::AlarmBufferRecord,
                                            .description = "Alarm Buffer Record"}};
const TCommand_AlarmBuffer::Buffer kAccesses{"Access",
                                             {.request = RequestType::AccessBuffer,
                                              .record = RecordType::AccessBuffer,
                                              .description = "Drovanteer Get Access Buffer"},
                                             {.request = RequestType::AccessBufferRecord,
                                              .record = RecordType::AccessBufferRecord,
                                              .description = "Access Buffer Record"}};

// The question whether to replace comes later, about the files that are really written.
QString askForFile(QWidget* parent) {
  auto* dialog = new FileDialog(parent, "Save As", QDir::homePath(), "Database Table (*.db)");
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setDefaultSuffix("db");
  dialog->setOption(QFileDialog::DontConfirmOverwrite);
  return chosenBy(dialog);
}

// The job belongs to the main window: closing the dialog doesn't cost the file.
void SaveEventsToTable(QWidget* mainWindow, TDataModule1& site, const Rows& events, const BackupTarget& target) {
  // The worker gets copies of the events and the target, and the system number is read here on the
  // caller's thread, so the job needs nothing of the dialog once it has started.
  auto* job = new LongJob(mainWindow);
  QObject::connect(job, &LongJob::finished, mainWindow, [=](const LongJob::Outcome& outcome) {
    // The job is still emitting this signal, so it may not be deleted on the spot.
    job->deleteLater();
    if (outcome.error) showBox(mainWindow, QMessageBox::Critical, outcome.error->message());
  });
  job->start(site.database.alias(), [events, target, system = site.system()](LongJob::Worker& worker) {
    Backup backup(worker, target);
    backup.add(system, events);
    backup.write();
  });
}

}  // namespace

// Testing length alone is enough: the fields are read in order, and if an earlier one is cut off,
// too few bytes remain for the last word as well. The test is for a missing word, not for zero;
// span and requests deal with a length of 0 themselves. On a V8 the flag is the low two bits of
// its byte, so 6 gives 2; on others it is 0.
std::optional<BufferHeader> BufferHeader::read(ByteReader& in, bool isV8) {
  const auto flag = in.byte();
  const auto remove = in.word(), add = in.word();
  if (isV8) in.skip(6);
  const auto length = in.word();
  if (!length) return std::nullopt;
  return BufferHeader{.flag = isV8 ? *flag & 3 : 0, .remove = *remove, .add = *add, .length = *length};
}

// With flag 1 the range starts at remove and wraps: length 100, remove 95 and count 10 give 95 to
// 4. With flag 0 it ends at add and starts count places earlier, but not before remove: length
// 1000, remove 0, add 250 and count 100 give 150 to 250. The early return keeps a length of 0 out
// of the remainders.
BufferHeader::Range BufferHeader::span(int count) const {
  if (length == 0 || flag > 1) return {};
  if (flag == 1) return {remove % length, (remove - 1 + count) % length};
  return {std::max(remove % length, add % length - count), add % length};
}

std::vector<BufferHeader::Range> BufferHeader::requests(int count) const {
  if (length == 0 || flag == 2) return {};
  // A span that doesn't wrap is fetched with one command.
  if (const Range whole = span(count); whole.last >= whole.first) return {whole};
  // From here on the span wraps, and a command needs a first record that isn't behind its last.
  // The ranges are therefore counted back from two places before remove.
  const int newest = remove - 2;
  // Enough records lie below newest for one range: remove 95 and count 10 make newest 93 and the
  // range 83 to 93.
  if (newest > count) return {{newest - count, newest}};
  // Otherwise the low end of the ring is joined by a piece from its high end. Length 100, remove
  // 50 and count 60 make newest 48, and so the ranges 1 to 48 and 88 to 100.
  std::vector<Range> ranges;
  if (newest > 0) ranges.push_back({1, newest});
  if (length + newest - count > 0) ranges.push_back({length + newest - count, length});
  return ranges;
}

TCommand_AlarmBuffer::TCommand_AlarmBuffer(Workspace& workspace) : PanelDialog(workspace, kFullLog) {
  addControls(makeChoices());
  addButton("Re&call", [this] { recall(); });
  addButton("Save DB", [this] { save(false); });
  addButton("Zip DB", [this] { save(true); });
  for (const Buffer* buffer : {&kAlarms, &kAccesses}) {
    // The lambda copies the pointer to the constant, not the loop variable, which is gone when a
    // reply comes.
    workspace.replies().subscribe(this, buffer->header.record,
                                  [this, buffer](const QByteArray& reply) { ParseBufferHeader(*buffer, reply); });
    workspace.replies().subscribe(this, buffer->records.record,
                                  [this](const QByteArray& reply) { ParseBufferRecord(reply); });
  }
}

QWidget* TCommand_AlarmBuffer::makeChoices() {
  auto* choices = new QWidget;
  auto* row = new QHBoxLayout(choices);
  row->setContentsMargins({});
  row->addWidget(alarms_ = new QCheckBox("Alarm Events"));
  row->addWidget(accesses_ = new QCheckBox("Access Events"));
  for (QCheckBox* events : {alarms_, accesses_}) events->setChecked(true);
  row->addStretch();
  row->addWidget(new QLabel("Record Count"));
  row->addWidget(recordCount_ = new QSpinBox);
  recordCount_->setRange(10, kMostRecords);
  recordCount_->setSingleStep(10);
  recordCount_->setValue(100);
  return choices;
}

// Without a selection the earlier events stay. Otherwise events_ and the lines are cleared
// together, as save() writes events_ and the user expects what the lines show.
void TCommand_AlarmBuffer::recall() {
  if (NeedsSelection()) return;
  events_.clear();
  results().clear();
  if (alarms_->isChecked()) QueueSelection(kAlarms.header);
  if (accesses_->isChecked()) QueueSelection(kAccesses.header);
}

void TCommand_AlarmBuffer::ParseBufferHeader(const Buffer& buffer, const QByteArray& reply) {
  TDataModule1& site = workspace().site();
  ByteReader in(reply);
  in.skip(1);
  const auto panel = in.word();
  in.skip(1);
  // A reply too short for a panel number or a full header is dropped without a message.
  const auto header = panel ? BufferHeader::read(in, site.isV8(*panel)) : std::nullopt;
  if (!header) return;
  // This must come before the count is read below. The spin box cuts its value down to a new
  // maximum, so an entry of 3000 becomes 1000 when a V8 answers.
  recordCount_->setMaximum(site.isV8(*panel) ? kMostRecordsOfV8 : kMostRecords);
  if (header->flag != 2) trace(buffer, *panel, *header);

  std::vector<Command> commands;
  for (const BufferHeader::Range& range : header->requests(recordCount_->value())) {
    // A copy of the template, so its request, record type and description stay as they are for the
    // next range.
    Command& command = commands.emplace_back(buffer.records);
    command.panel = *panel;
    command.first = range.first;
    command.last = range.last;
  }
  site.queue.AddCommands(commands);
}

void TCommand_AlarmBuffer::trace(const Buffer& buffer, int panel, const BufferHeader& header) {
  TDataModule1& site = workspace().site();
  const auto record = site.database.find("DROVA", {site.system(), panel});
  const BufferHeader::Range span = header.span(recordCount_->value());
  const QString numbers = QString::asprintf(
      "bufferLen=%d, histRemove=%d, histAdd=%d, flag=%d, StartRec=%d, FinishRec=%d, RCount=%d", header.length,
      header.remove, header.add, header.flag, span.first, span.last, recordCount_->value());
  // All five texts go into one arg call, so a percent sign in a panel's description can't be taken
  // for a place marker.
  site.shell.DebugLog(
      1, 3,
      QString("%1 event - Sys.Drova: %2, ChDesc: %3, %4, \r\n%1 event - %5")
          .arg(buffer.name, QString::asprintf("%.4d.%.4d", site.system(), panel),
               record ? record->text("DESCRIPTION") : QString(" "), site.isV8(panel) ? "V8" : "V10", numbers));
}

void TCommand_AlarmBuffer::ParseBufferRecord(const QByteArray& reply) {
  ByteReader in(reply);
  in.skip(1);
  const auto panel = in.word();
  in.skip(2);  // the record's place in the ring
  const auto record = in.bytes(12);
  // Twelve bytes at this place mean that the panel number before them was there too, so it can be
  // dereferenced below.
  if (!record) return;
  const Row event = EventDecoder(workspace().site()).DecodeEvent(*panel, record->toByteArray()).row;
  // Both lists grow at the front, which keeps events_ in the order of the lines: the last event
  // received is on top.
  events_.push_front(event);
  results().prepend({dateTimeText(event.dateTime("ALARMDATE")), event.text("ALARMDETAILS")});
}

// Works on a copy, so saving twice numbers afresh. Numbers start at 1 with the top line, the event
// received last.
Rows TCommand_AlarmBuffer::numberedEvents() const {
  Rows events(events_.begin(), events_.end());
  for (int number = 0; Row & event : events)
    event.merge({{"SYSTEMNO", workspace().site().system()},
                 {"ALARMNUMBER", ++number},
                 {"USERNAME", event.text("USERNAME").toUpper()},
                 {"INTERNAL", 0}});
  return events;
}

void TCommand_AlarmBuffer::save(bool packs) {
  // The dialog can be closed and destroyed while a question is on the screen. The pointer then
  // turns null, and no member may be used any more.
  const QPointer<QWidget> open(this);
  const QFileInfo file(askForFile(window()));
  if (!open || file.fileName().isEmpty()) return;
  // Name and ending split at the last dot: "log.1.db" gives "log.1" and ".db".
  BackupTarget target{.folder = file.path(),
                      .name = file.completeBaseName(),
                      .ending = file.fileName().sliced(file.completeBaseName().size()),
                      .packLevel = packs ? kPackLevel : 0,
                      .volumeSize = BackupTarget::volumeBytes(kVolumeMegabytes)};
  // Asked after the target is filled in, and replaces is set before the job takes its copy.
  const QStringList older = target.inTheWay();
  target.replaces = !older.isEmpty();
  // It may be a backup of the whole site.
  if (target.replaces && !workspace().allowed("SystemCopy1"))
    return showInformation(this, "File Exists. Please choose another name.");
  // The order matters: open is tested after the question has been answered and before
  // numberedEvents() reads the dialog's events.
  if (mayReplace(this, older) && open) SaveEventsToTable(window(), workspace().site(), numberedEvents(), target);
}
