#include <QHBoxLayout>
#include <algorithm>

#include "core/work/TextWords.h"
#include "core/work/transfers/Requests.h"
#include "windows/WindowRegistry.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/rows/RecordGrid.h"
#include "zeltlite/editors/Editors.h"
#include "zeltlite/editors/Followers.h"

namespace {

constexpr int kEventTextsHelp = 74;
constexpr const char* kTextsReport = "DoEventDescription_Report";
constexpr const char* kTexts = "EVNTDSC";
const ValueKind kEvent(VFT_EVENT, "Event No.", 1, 255, ValueKind::kNone);

QVariantList keyOf(const Row& row) {
  return {row.value("SYSTEMNO"), row.value("DROVANTEERNO"), row.value("DEVICENO")};
}

// Without a description a flag looks free, and whoever takes it for something else sets off what still goes by it.
std::vector<Followers> followersOfEvent(TDataModule1& site, const Row& event) {
  const Shown flag = shownIn(site.database, site.model(event.integer("DROVANTEERNO")), event);
  const int number = event.integer("DEVICENO");
  if (number == 0) return {};  // none
  std::vector<Followers> all;
  for (const WindowSpec& window : editorWindows()) {
    std::vector<const FieldSpec*> fields = window.editor ? window.editor->allFields() : std::vector<const FieldSpec*>();
    std::erase_if(fields, [](const FieldSpec* field) { return !field->look.isEventFlag; });
    const auto hasFlag = [&](const Row& record) {
      return std::ranges::any_of(fields, [&](const FieldSpec* field) {
        return record.integer(field->name()) == number &&
               field->lookIn(shownIn(site.database, flag.model, record)).isEventFlag;
      });
    };
    if (!fields.empty())
      all.push_back(followersIn(flag, window.editor->caption, recordType(window.editor->recordType).table, hasFlag));
  }
  return all;
}

// Descriptions of the panels' event flags, typed into a grid.
class TInstaller_Events : public EditorWindow {
 public:
  explicit TInstaller_Events(Workspace& workspace);

  void New1Click(int panel = 0) override;
  void FindRecord(int panel, int number) override;
  bool mayClose() override;

 protected:
  bool finishEdit() override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;

 private:
  void reload();
  void insert(int panel);
  void settlePending();
  void post();
  void store(const Row& stored, Row& row);
  void erase(const Row& row);
  void send(const Row& row);
  void save();
  void remove();
  void transferShown(EditorCommand command);

  RecordGrid* grid_;
  bool isRefusalUntold_ = false;  // of what was typed; until then no command is carried out
  QVariantList nameless_;         // the flag that the grid was opened to name; a save gives it a first name meanwhile
};

}  // namespace

extern const WindowSpec kEventDescriptionEditor{
    .key = "TInstaller_Events",
    .create = [](Workspace& workspace) { return new TInstaller_Events(workspace); },
    .single = true,
    .table = kTexts,
};

TInstaller_Events::TInstaller_Events(Workspace& workspace) : EditorWindow(workspace) {
  setWindowTitle("Event Flag Descriptions");
  grid_ = new RecordGrid(database(), kTexts,
                         {{"DROVANTEERNO", "Drova No", 90, VFT_DROVANTEER},
                          {"DEVICENO", "Event No", 90, kEvent, "Event No. Out of Range.\nAllowed Range 1 to 255!"},
                          {.name = "DESCRIPTION", .label = "Description", .width = 340, .length = 30}},
                         {site().system()});
  grid_->store = [this](const Row& stored, Row& row) { store(stored, row); };
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(8, 4, 8, 8);
  all->addLayout(toolbar());
  all->addWidget(grid_, 1);
  resize(605, 336);
  enableButtons();

  const auto typeAgain = [this](const QString& text, const QPersistentModelIndex& cell) {
    isRefusalUntold_ = false;
    attempt([&] {
      complain(text);
      if (cell.isValid()) grid_->editCell(cell);
    });
  };
  connect(grid_, &RecordGrid::refused, this, [this] { isRefusalUntold_ = true; });
  connect(grid_, &RecordGrid::refused, this, typeAgain, Qt::QueuedConnection);
  connect(
      grid_, &RecordGrid::rowLeft, this, [this] { attempt([&] { post(); }); }, Qt::QueuedConnection);
  connect(&site().refresh, &TStdRefreshMsgSender::refresh, this, [this](const QObject* sender) {
    if (sender != this && !grid_->isTypedInto()) attempt([&] { reload(); });
  });
  attempt([&] { grid_->first(); });
}

void TInstaller_Events::New1Click(int panel) {
  panel == 0 ? run(EditorCommand::New) : static_cast<void>(attempt([&] { insert(panel); }));
}

// When the current row was deleted elsewhere, none becomes current: the next key would change or delete that.
void TInstaller_Events::reload() {
  const Row before = grid_->current();
  grid_->reload();
  if (!before.isEmpty() && keyOf(grid_->current()) != keyOf(before)) grid_->setCurrentIndex({});
}

void TInstaller_Events::insert(int panel) {
  settlePending();
  nameless_.clear();
  grid_->insert({{"SYSTEMNO", site().system()}, {"DROVANTEERNO", panel}}, "DEVICENO");
}

void TInstaller_Events::FindRecord(int panel, int number) {
  attempt([&] {
    settlePending();
    nameless_ = {site().system(), panel, number};
    if (database().exists(kTexts, nameless_))
      grid_->goTo(nameless_);
    else
      grid_->insert({{"SYSTEMNO", site().system()}, {"DROVANTEERNO", panel}, {"DEVICENO", number}}, "DESCRIPTION");
  });
}

bool TInstaller_Events::mayClose() {
  return attempt([&] {
    if (!finishEdit()) throw Stopped();
    settlePending();
  });
}

bool TInstaller_Events::finishEdit() {
  grid_->finishCell();
  return !isRefusalUntold_;
}

bool TInstaller_Events::isAllowed(EditorCommand command) const {
  return command == EditorCommand::Print ? workspace().allowed(kTextsReport) : command != EditorCommand::Search;
}

void TInstaller_Events::carryOut(EditorCommand command) {
  switch (command) {
    case EditorCommand::New:
      return insert(grid_->current().integer("DROVANTEERNO", 1));
    case EditorCommand::Save:
      return save();
    case EditorCommand::Cancel:
      if (grid_->isPending() && confirm("Confirm Cancel", Buttons::NoByDefault)) grid_->cancel();
      return;
    case EditorCommand::Delete:
      return remove();
    case EditorCommand::First:
      settlePending();
      return grid_->first();
    case EditorCommand::Prior:
      settlePending();
      return grid_->prior();
    case EditorCommand::Next:
      settlePending();
      return grid_->next();
    case EditorCommand::Last:
      settlePending();
      return grid_->last();
    case EditorCommand::Upload:
    case EditorCommand::Download:
      return transferShown(command);
    case EditorCommand::Print:
      settlePending();
      workspace().open(kTextsReport);
      return;
    case EditorCommand::Help:
      return workspace().showHelp(kEventTextsHelp);
    default:
      return;
  }
}

// The row that comes by itself for a flag is nobody's work until it has a name.
void TInstaller_Events::settlePending() {
  const bool isNameless = grid_->loaded().isEmpty() && grid_->current().isNothing("DESCRIPTION");
  settle(grid_->isPending() && !isNameless, "Do you want to save your changes ?", [this] { post(); });
  grid_->cancel();  // after a No
}

void TInstaller_Events::post() {
  try {
    grid_->post();
  } catch (const DatabaseError& error) {
    if (error.kind() != DatabaseError::Kind::KeyViolation) throw;
    inform("Ensure the pair of Drovanteer number and event number is unique.");
    throw Stopped();
  }
}

void TInstaller_Events::store(const Row& stored, Row& row) {
  if (row.isNothing("DROVANTEERNO") || row.isNothing("DEVICENO"))
    throw Refusal{"Ensure both Drovanteer and event number are entered."};
  if (!database().exists("DROVA", {site().system(), row.value("DROVANTEERNO")}))
    throw Refusal{QString("Drovanteer %1 does not exist").arg(row.integer("DROVANTEERNO"))};
  if (!stored.isEmpty()) confirmIfDeleted(kTexts, keyOf(stored));
  if (HasIllegalCharacters(row.text("DESCRIPTION"))) {
    complain(kIllegalCharactersMessage);
    row.setNothing("DESCRIPTION");
  }
  row.setNothing("TAG");  // or a running upload would take it for gone
  const bool isMoved = !stored.isEmpty() && keyOf(stored) != keyOf(row);
  const bool isNew = stored.isEmpty() && keyOf(row) != nameless_;
  Transaction transaction(database());
  if (isMoved) erase(stored);
  isNew || isMoved ? database().insert(kTexts, row) : database().upsert(kTexts, row);
  send(row);
  transaction.commit();
  workspace().LogRecordChange(row.integer("DROVANTEERNO"), row.integer("DEVICENO"), RecordType::EventDescription);
  site().refresh.SendExcept(this, 0, 0);
}

void TInstaller_Events::erase(const Row& row) {
  const int event = row.integer("DEVICENO");
  database().remove(kTexts, keyOf(row));
  if (event > 0) TCommand(site(), RecordType::EventFlagName).Delete(row.integer("DROVANTEERNO"), 0, event, event);
}

void TInstaller_Events::send(const Row& row) {
  const int event = row.integer("DEVICENO");
  if (event > 0) TCommand(site(), RecordType::EventFlagName).Download(row.integer("DROVANTEERNO"), 0, event, event);
}

// A row that has changed is sent when it is stored, also by moving to another one.
void TInstaller_Events::save() {
  if (grid_->isPending())
    post();
  else if (!grid_->isEmpty())
    send(grid_->current());
}

// The record goes that was loaded into the row, whatever numbers have been typed there since. A new row has none.
void TInstaller_Events::remove() {
  const Row row = grid_->loaded();
  const std::vector<Followers> followers = followersOfEvent(site(), row);
  if (grid_->isEmpty() || !confirm(questionBeforeDelete(row.integer("DROVANTEERNO"), followers), Buttons::NoByDefault))
    return;
  if (row.isEmpty()) return grid_->cancel();
  {
    Transaction transaction(database());
    erase(row);
    transaction.commit();
  }
  grid_->cancel();
  grid_->reload();
  site().refresh.SendExcept(this, 0, 0);
}

void TInstaller_Events::transferShown(EditorCommand command) {
  settlePending();
  const Row row = grid_->current();
  const int event = row.integer("DEVICENO", 1);
  transfer(command, RecordType::EventFlagName, {.v8 = kEvent, .drovanteer10 = kEvent},
           {.panel = row.integer("DROVANTEERNO", 1), .first = event, .last = event});
}
