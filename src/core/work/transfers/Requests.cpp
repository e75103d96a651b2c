/*
 * Turns a wish to upload, download, delete or describe records into commands for the panels. The
 * public methods gather commands in commands_, through add() or, for comm paths,
 * transferCommPaths(), and uploads of everything also gather marks_. take() hands both over as one
 * CommandBatch, and queue() stores it, in a transaction when there are marks. all() returns the
 * batch unqueued. The order of the commands counts: a delete goes before the downloads it makes
 * room for, and the end of an upload after the uploads. Download() and DownloadAll() pass users on
 * to DownloadUsers() instead.
 */
#include "core/work/transfers/Requests.h"

#include <algorithm>
#include <utility>

#include "core/records/ExpanderNumbers.h"
#include "core/records/Panels.h"
#include "core/records/UnseenRecords.h"
#include "core/site/Failures.h"
#include "core/site/TDataModule1.h"
#include "core/site/queue/UploadMarks.h"
#include "core/work/transfers/UserDownloads.h"

namespace {

constexpr int kCommPathUser = 5;       // the last part of a path; 4 was never used
constexpr int kPanelDescription = 16;  // the expander number under which a panel's own description travels
constexpr int kSteps = 3;              // level of the debug log

// Transfers of all doors, lifts or macros go by the expanders: the installer sees which of them were taken.
QString lineOfExpander(const Command& command) {
  const bool isUpload = command.request == RequestType::Upload;
  // A download of all begins with the deletion.
  if (command.record == RecordType::ControllerMacro && (isUpload || command.request == RequestType::Delete))
    return QString(isUpload ? "UpLd All CtrlMcr: DGP = %1" : "DnLd All CtrlMcr: DGP = %1").arg(command.master);
  // An empty line tells log() that this command has nothing to say about expanders.
  if (!isUpload || recordType(command.record).requests != RequestKind::DoorsAndLifts) return {};
  return QString(command.record == RecordType::Lift ? "Dgp %1 - Upload Lift %2 to %3" : "Dgp %1 - Upload Door %2 to %3")
      .arg(expanderOf(command.first))
      .arg(command.first)
      .arg(command.last);
}

void log(TDataModule1& site, const CommandBatch& batch) {
  for (const Command& command : batch.commands)
    if (const QString line = lineOfExpander(command); !line.isEmpty()) site.shell.DebugLog(1, kSteps, line);
  const TableSchema* table = Schema::instance().find(recordType(batch.type).table);
  if (!table) return;
  for (const CommandBatch::Mark& mark : batch.marks)
    site.shell.DebugLog(1, kSteps,
                        table->field("TAG")
                            ? QString("%1: %2.%3 - TAG ==> TRUE").arg(table->name).arg(site.system()).arg(mark.panel)
                            : table->name + ": No TAG field");
}

}  // namespace

bool hasCommPathUser(const QString& version, int build) {
  // Both have to hold. V10-06 with build 19250 counts as without the user part, and so does a
  // version text without V10-06, whatever its build.
  return version.contains("V10-06") && build >= 19251;
}

void TCommand::Upload(int panel, int master, int first, int last) {
  upload(panel, master, first, last);
  queue();
}

void TCommand::Download(int panel, int master, int first, int last) {
  if (info_.requests == RequestKind::Users) return void(DownloadUsers(site_, panel, first, last));
  download(panel, master, first, last);
  queue();
}

void TCommand::Delete(int panel, int master, int first, int last) {
  // Users are deleted only in one given panel that is in use. Panel 0 is ruled out by itself,
  // since panelsInUse() wouldn't take it for a single panel.
  if (info_.requests == RequestKind::Users && (panel == 0 || panelsInUse(panel).empty())) return;
  // The delete of a lift names its controller.
  if (info_.type == RecordType::Lift && first >= kFirstDoor) master = expanderOf(first);
  add(RequestType::Delete, panel, master, first, last);
  queue();
}

void TCommand::UploadAll(int panel) {
  queue(all(TransferDirection::Upload, panel));
}

void TCommand::DownloadAll(int panel) {
  if (info_.requests == RequestKind::Users) return void(DownloadUsers(site_, panel, 0, 0));
  queue(all(TransferDirection::Download, panel));
}

// Queues nothing, so the caller can store the batch within his own transaction. A direction that
// is neither Upload nor Download concerns the descriptions.
CommandBatch TCommand::all(TransferDirection direction, int panel) {
  if (direction == TransferDirection::Upload)
    uploadAll(panel);
  else if (direction == TransferDirection::Download)
    downloadAll(panel);
  else
    transferAllDescriptions(panel, direction == TransferDirection::UploadDescriptions);
  return take();
}

void TCommand::uploadAll(int wanted) {
  if (info_.requests == RequestKind::DoorsAndLifts) {
    uploadByExpanders(wanted);
  } else if (info_.requests == RequestKind::ControllerMacros) {
    transferAllMacros(wanted, true);
  } else {
    for (int panel : panelsInUse(wanted)) {
      const NumberRange numbers = info_.numbers(site_.model(panel));
      // Users get a single mark for the whole system, left with the first accepted panel; the
      // other types here get one for each panel. A panel that add() would refuse gets none, as no
      // upload would follow it.
      const bool isMarked = info_.requests == RequestKind::Users && !marks_.empty();  // they are the system's
      if (accepts(panel) && !isMarked) marks_.push_back({.panel = panel, .from = numbers.first});
      // Door controllers are asked for one by one, so the numbers 1 to 3 make three commands. The
      // other types here go as one range, in which alarm groups name their first number as the
      // master.
      if (info_.requests == RequestKind::DoorControllers)
        for (int number = numbers.first; number <= numbers.last; ++number) upload(panel, 0, number, number);
      else
        upload(panel, info_.requests == RequestKind::AlarmGroups ? numbers.first : 0, numbers.first, numbers.last);
      // Door groups come in two halves; whoever asks for these also queues the end.
      if (info_.requests != RequestKind::DoorGroups) add(RequestType::UploadComplete, panel, 0, 0, 0, {}, info_.table);
    }
  }
}

void TCommand::downloadAll(int wanted) {
  if (info_.requests == RequestKind::ControllerMacros) return transferAllMacros(wanted, false);
  for (int panel : panelsInUse(wanted)) {
    // Filled in beforehand, so that accepts() needn't look each panel up in the database again.
    accepts_.insert(panel, info_.models.testFlag(site_.model(panel)));  // that it exists has just been read
    const NumberRange numbers = info_.numbers(site_.model(panel));
    // The other way round, the delete would clear what has just been sent.
    deleteBeforeDownload(panel);
    // transferCommPaths() sends each number of its range, stored or not, so only the stored ones
    // are handed to it here, one at a time.
    if (info_.requests == RequestKind::CommPaths)
      for (int path : existing(panel, numbers.first, numbers.last)) download(panel, 0, path, path);
    else
      download(panel, info_.requests == RequestKind::AlarmGroups ? numbers.first : 0, numbers.first, numbers.last);
  }
}

void TCommand::UploadDescription(int panel, int master, int first, int last) {
  add(RequestType::UploadDescription, panel, master, first, last);
  queue();
}

void TCommand::DownloadDescription(int panel, int master, int first, int last) {
  downloadDescription(panel, master, first, last);
  queue();
}

void TCommand::DeleteDescription(int panel, int master, int first, int last) {
  add(RequestType::DeleteDescription, panel, master, first, last);
  queue();
}

void TCommand::transferAllDescriptions(int wanted, bool isUpload) {
  const auto [first, last] = info_.drovanteer10;
  for (int panel : panelsInUse(wanted)) {
    if (site_.model(panel) != PanelModel::Drovanteer10) continue;
    if (isUpload)
      add(RequestType::UploadDescription, panel, 0, first, last);
    else
      downloadDescription(panel, 0, first, last);
  }
}

void TCommand::upload(int panel, int master, int first, int last) {
  if (info_.requests == RequestKind::CommPaths) return transferCommPaths(RequestType::Upload, panel, first, last);
  // The alarm groups below are the same in every panel.
  if (info_.requests == RequestKind::AlarmGroups) first = std::max(first, info_.v8.first);
  // If the groups of a V8 panel began at 11, a wish for 5 to 20 would become 11 to 20, and one for
  // 1 to 8 would become 11 to 8, which asks for nothing.
  if (info_.requests != RequestKind::AlarmGroups || first <= last) add(RequestType::Upload, panel, master, first, last);
}

void TCommand::download(int panel, int master, int first, int last) {
  // None and Single go as one command for the whole range, whether stored or not. The types that
  // end in existing() get a command for each stored number, so gaps are skipped, and with nothing
  // stored nothing is queued.
  switch (info_.requests) {
    case RequestKind::None:
    case RequestKind::Single:
      return add(RequestType::Download, panel, master, first, last);
    case RequestKind::CommPaths:
      return transferCommPaths(RequestType::Download, panel, first, last);
    case RequestKind::ControllerMacros:
      // A macro's own number is SUBDEVICENO, below the expander in the key, so existing(), which
      // reads DEVICENO, can't serve here.
      for (const Row& macro : site_.database.rows(info_.table, {site_.system(), panel, master}))
        if (const int number = macro.integer("SUBDEVICENO"); NumberRange{first, last}.contains(number))
          add(RequestType::Download, panel, master, number, number);
      return;
    case RequestKind::DoorControllers:
      for (int number : doorControllers(panel, first, last)) add(RequestType::Download, panel, master, number, number);
      return;
    case RequestKind::AlarmGroups:
    case RequestKind::TimeZones:
      first = std::max(first, info_.v8.first);
      [[fallthrough]];
    default:
      for (int number : existing(panel, first, last)) add(RequestType::Download, panel, master, number, number);
  }
}

void TCommand::downloadDescription(int panel, int master, int first, int last) {
  // These get a command for each number without a look at what is stored; the other types only for
  // stored numbers.
  if (info_.requests == RequestKind::Single || info_.requests == RequestKind::Users)
    for (int number = first; number <= last; ++number)
      add(RequestType::DownloadDescription, panel, master, number, number);
  else
    for (int number : existing(panel, first, last))
      add(RequestType::DownloadDescription, panel, master, number, number);
  if (info_.requests == RequestKind::Dgps && first == info_.drovanteer10.first && last == info_.drovanteer10.last)
    add(RequestType::DownloadPanelDescription, panel, master, kPanelDescription, kPanelDescription);
}

// A path travels in parts; the last number says which. Whether the panel knows the user part is sure only once it has
// told its version, so until then the question goes into the queue.
void TCommand::transferCommPaths(RequestType request, int panel, int first, int last) {
  // These commands don't pass through add(), so the model is tested here, once for the whole call.
  if (site_.isV8(panel)) return;
  const bool isUpload = request == RequestType::Upload;
  const QString text = isUpload ? "UpLoad Comm Path Sub-header " : "DownLoad Comm Path Sub-header ";
  const auto running = site_.shell.FindDrova(panel);
  const auto addPart = [&](RequestType how, int path, int part) {
    commands_.push_back({.request = how,
                         .record = info_.type,
                         .panel = panel,
                         .first = path,
                         .last = part,
                         .description = text + QString::number(part)});
  };
  for (int path = first; path <= last; ++path) {
    for (int part = 0; part < 4; ++part) addPart(request, path, part);
    // Path 2 gives parts 0, 1, 2 and 3 in any case. A build of 0 or a panel that isn't running
    // adds the open question; a build that is known adds part 5 itself or, where hasCommPathUser()
    // says no, nothing.
    if (!running || running->build == 0)
      addPart(isUpload ? RequestType::UploadCommPathUser : RequestType::DownloadCommPathUser, path, kCommPathUser);
    else if (hasCommPathUser(running->version, running->build))
      addPart(request, path, kCommPathUser);
  }
}

// Doors and lifts belong to the expanders that control them, four to each.
void TCommand::uploadByExpanders(int panel) {
  for (const Expander& expander : controllers(panel)) {
    if (info_.type == RecordType::Lift ? expander.type != 2 : expander.type != 1 && expander.type != 2) continue;
    // With four doors to each, expander 3 has kFirstDoor + 8 to kFirstDoor + 11.
    const int first = kFirstDoor + (expander.number - 1) * kDoorsOfExpander;
    add(RequestType::Upload, expander.panel, 0, first, first + kDoorsOfExpander - 1);
  }
}

void TCommand::transferAllMacros(int panel, bool isUpload) {
  const auto [first, last] = info_.v8;
  for (const Expander& expander : controllers(panel)) {
    // Only the low four bits count: type 17 gives 1 and goes on, type 16 gives 0 and is passed
    // over.
    if ((expander.type & 15) == 0) continue;
    const auto addForAll = [&](RequestType request, int from, int to) {
      add(request, expander.panel, expander.number, from, to, {}, info_.table);
    };
    if (isUpload) {
      // The mark names the expander as master, so the macros of each are marked by themselves.
      if (accepts(expander.panel))
        marks_.push_back({.panel = expander.panel, .from = first, .master = expander.number});
      addForAll(RequestType::Upload, first, last);
      add(RequestType::UploadComplete, expander.panel, 0, 0, 0, {}, info_.table);
    } else {
      if (deleteFirst_) addForAll(RequestType::Delete, 0, 0);
      // Each by itself: an upload that is queued next would find none of them yet, and delete them here.
      download(expander.panel, expander.number, first, last);
    }
  }
}

// Most types are cleared in the panel as a whole; doors and lifts for each of their controllers, and of the
// communication paths only those that aren't stored.
void TCommand::deleteBeforeDownload(int panel) {
  // The first two cases don't ask deleteFirst_: doors, lifts and comm paths are cleared even
  // without it.
  if (info_.requests == RequestKind::DoorsAndLifts) {
    for (const Row& controller : site_.database.rows("CONTRLR", {site_.system(), panel})) {
      const int number = controller.integer("DEVICENO");
      const auto expander = site_.database.find("DGP", {site_.system(), panel, number});
      // A controller without a row in DGP counts as type 0 and gets no delete.
      const int type = expander ? expander->integer("DGPTYP") : 0;
      // Type 2 gets a delete for lifts and, when doors are transferred, one for doors; type 3 only
      // the one for doors, since 3 & 15 isn't 2 but 3 & 2 isn't 0.
      if (info_.type == RecordType::Lift ? (type & 15) == 2 : (type & 15) == 1 || (type & 2) != 0)
        add(RequestType::Delete, panel, number, 0, 0, info_.type == RecordType::Lift ? "Delete lifts" : "");
    }
  } else if (info_.requests == RequestKind::CommPaths) {
    // Without any, nobody has read or made them yet, as after a conversion. The panel would report to nobody.
    const auto [first, last] = info_.drovanteer10;
    const std::vector<int> stored = existing(panel, first, last);
    // With 1 and 3 stored out of 1 to 4, paths 2 and 4 are deleted.
    for (int path = first; path <= last && !stored.empty(); ++path)
      if (std::ranges::count(stored, path) == 0) add(RequestType::Delete, panel, 0, path, path, "Delete Comm Path");
  } else if (deleteFirst_ && !lacksSettings(panel)) {
    add(RequestType::Delete, panel, 0, 0, 0);
  }
}

// Every panel has such a record. Where none is stored, the panel would lose its site codes and the like for nothing, or
// the area group by which its masters arm and disarm.
bool TCommand::lacksSettings(int panel) const {
  const bool isInEveryPanel = info_.requests == RequestKind::Single || info_.type == RecordType::AreaGroup;
  // A type without a table can't be looked up and counts as lacking nothing, so its delete isn't
  // held back.
  return isInEveryPanel && info_.table[0] != '\0' && !site_.database.exists(info_.table, {site_.system(), panel});
}

void TCommand::add(RequestType request, int panel, int master, int first, int last, const QString& extra,
                   const QString& data) {
  if (!accepts(panel)) return;
  commands_.push_back({.request = request,
                       .record = info_.type,
                       .panel = panel,
                       .master = master,
                       .first = first,
                       .last = last,
                       .data = data,
                       .extra = extra});
}

bool TCommand::accepts(int panel) {
  // The answer is kept, a refusal too, so the message about a missing panel comes once for a
  // batch, however many commands ask.
  if (const auto known = accepts_.constFind(panel); known != accepts_.constEnd()) return *known;
  bool accepted = info_.models.testFlag(site_.model(panel));
  // Panel 0 and types without a table are judged by the model alone.
  if (panel != 0 && info_.table[0] != '\0' && !site_.database.exists("DROVA", {site_.system(), panel})) {
    site_.shell.showError(QString("Drovanteer %1 does not exist").arg(panel));
    accepted = false;
  }
  return *accepts_.insert(panel, accepted);
}

CommandBatch TCommand::take() {
  accepts_.clear();
  return {info_.type, std::exchange(commands_, {}), std::exchange(marks_, {})};
}

// Users are the system's. Whom another panel has just confirmed, this one needn't know.
bool CommandBatch::keepsMarks(TDataModule1& site) const {
  if (type != RecordType::User || marks.empty()) return false;
  // Leaves the panels that are still asked for users and aren't in this batch. If only panel 2 is
  // waiting and the batch asks panel 3, panel 2 remains and the marks that are there stay; if the
  // batch asks panel 2 again, they are set anew.
  QSet<int> others = panelsAskedForUsers(site.database, site.system());
  for (const Command& command : commands) others.remove(command.panel);
  return !others.isEmpty();
}

bool CommandBatch::queue(TDataModule1& site) const {
  const std::vector<Mark> marked = keepsMarks(site) ? std::vector<Mark>() : marks;
  for (const Mark& mark : marked) leaveEndToNextUpload(site.database, site.system(), type, mark.panel);
  // Without commands in the queue no upload would settle the marks, so none are set.
  if (!site.queue.AddCommands(commands)) return false;
  for (const Mark& mark : marked)
    MarkPendingChanges(site.database, site.system(), type, mark.panel, mark.from, mark.master);
  if (site.session.DebugMode) log(site, *this);
  return true;
}

void TCommand::queue(const CommandBatch& batch) {
  if (batch.marks.empty()) {
    site_.queue.AddCommands(batch.commands);
    return;
  }
  // Commands and marks are stored together or, after a DatabaseError, not at all.
  try {
    Transaction transaction(site_.database);
    batch.queue(site_);
    transaction.commit();
  } catch (const DatabaseError& error) {
    tellFailure(site_.shell, error);
  }
}

std::vector<int> TCommand::panelsInUse(int panel) const {
  std::vector<int> numbers;
  for (const Row& row : panels(site_.database, site_.system(), panel, PanelUse::InUse))
    numbers.push_back(row.integer("DROVANTEERNO"));
  return numbers;
}

std::vector<int> TCommand::existing(int panel, int first, int last) const {
  std::vector<int> numbers;
  // DISTINCT, because a table may have several rows with one DEVICENO, told apart by further parts
  // of the key.
  for (const Row& row : site_.database.select(info_.table,
                                              QString(R"(SELECT DISTINCT "DEVICENO" FROM "%1" WHERE "SYSTEMNO" = ?
                                                         AND "DROVANTEERNO" = ? AND "DEVICENO" BETWEEN ? AND ?
                                                         ORDER BY "DEVICENO")")
                                                  .arg(info_.table),
                                              {site_.system(), panel, first, last}))
    numbers.push_back(row.integer("DEVICENO"));
  return numbers;
}

// Doors and lifts go with their controller, so one counts also while nobody has made its own settings.
std::set<int> TCommand::doorControllers(int panel, int first, int last) const {
  // The set puts both sources in order and holds a controller once that is in both.
  const std::vector<int> withSettings = existing(panel, first, last);
  std::set<int> numbers(withSettings.begin(), withSettings.end());
  for (const Expander& expander : controllers(panel))
    if ((expander.type & 15) != 0 && NumberRange{first, last}.contains(expander.number))
      numbers.insert(expander.number);
  return numbers;
}

std::vector<TCommand::Expander> TCommand::controllers(int wanted) const {
  // Expanders that aren't polled are left out, so the transfers built on this don't reach them.
  std::vector<Expander> polled;
  for (int panel : panelsInUse(wanted))
    for (const Row& row : site_.database.rows("DGP", {site_.system(), panel}))
      if (row.boolean("POLLDGP")) polled.push_back({panel, row.integer("DEVICENO"), row.integer("DGPTYP")});
  return polled;
}
