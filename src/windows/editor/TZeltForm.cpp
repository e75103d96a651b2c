#include "windows/editor/TZeltForm.h"

#include <QCloseEvent>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>

#include "core/records/FreeNumbers.h"
#include "core/records/Panels.h"
#include "core/work/Requests.h"
#include "windows/editor/BulkSave.h"
#include "windows/editor/DetailRecords.h"
#include "windows/editor/DetailRows.h"
#include "windows/editor/EditorHelp.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/TVEdit.h"

namespace {

constexpr int kCodedNotice = 5000;
constexpr const char* kNumberTaken = "There is already a row with this number.";

Row withKey(Row row, const TableSchema& table, const QVariantList& key) {
  for (qsizetype i = 0; i < key.size(); ++i) row.set(table.key[i], key[i]);
  return row;
}

}  // namespace

TZeltForm::TZeltForm(Workspace& workspace, const EditorSpec& spec)
    : EditorWindow(workspace),
      spec_(spec),
      schema_(Schema::instance().table(spec.table.isEmpty() ? recordType(spec.recordType).table : spec.table)),
      system_(workspace.site().system()),
      table_(workspace.site().database, schema_.name) {
  if (schema_.key.size() > 1) table_.setRange({system_});
  auto* keyRow = new QHBoxLayout;
  createKeyRow(*keyRow);
  pages_ = new RecordPages(spec.pages, schema_, database());  // after the key, as Tab goes
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(8, 4, 8, 8);
  all->addLayout(toolbar());
  all->addLayout(keyRow);
  all->addWidget(pages_, 1);
  connectFields();
  if (!spec.bulkSave.isEmpty()) addButton(Picture::BulkSave, "Bulk Save", [this] { BulkSave1Click(); });
  setWindowTitle(spec.caption);
  connect(&site().refresh, &TStdRefreshMsgSender::refresh, this, &TZeltForm::RefreshNotify);
  connect(&database(), &TMyDatabase::changedElsewhere, this, [this] { RefreshNotify(nullptr, 0, 0); });
}

// --- the window

void TZeltForm::createKeyRow(QHBoxLayout& row) {
  const bool isSystem = schema_.key.size() == 1;
  for (const QString& column : schema_.key) {
    if (column == "SYSTEMNO" && !isSystem) continue;
    const bool isPanel = column == "DROVANTEERNO";
    const KindByModel& kind = isMaster(column) ? spec_.master : spec_.number;
    auto* edit = new TVEdit(isPanel ? ValueKind(VFT_DROVANTEER) : kind.v8, ValueUse::Key);
    if (!isPanel) edit->SetValidateNo(kind.drovanteer10);
    edit->setObjectName(column);
    edit->setMandatory(true);
    if (isPanel) edit->setToolTip("Click Right Mouse Button or Double Click to Select a Drovanteer : Range 1 to 1024");
    edit->setPick([this, isPanel, alone = schema_.key.size() == 2] {
      attempt([&] { isPanel && !alone ? searchPanel() : searchRecord(); });
    });
    auto* label = new QLabel(isPanel ? "Drovanteer No" : isMaster(column) ? spec_.masterLabel : spec_.numberLabel);
    label->setBuddy(edit);
    row.addWidget(label);
    row.addWidget(edit);
    row.addSpacing(16);
    const KeyEdit key{column, edit};
    keys_.push_back(key);
    connect(edit, &TVEdit::left, this, [this, key] { keyLeft(key); });
  }
  row.addStretch(1);
}

bool TZeltForm::isMaster(const QString& keyColumn) const {
  return schema_.key.size() > 3 && keyColumn == schema_.key[2];
}

TVEdit* TZeltForm::keyEdit(const QString& column) const {
  for (const KeyEdit& key : keys_)
    if (key.column == column) return key.edit;
  return nullptr;
}

void TZeltForm::connectFields() {
  connect(pages_, &RecordPages::changed, this, [this](const QString& column) {
    fieldChanged(column);
    refreshStates();
  });
  connect(pages_, &RecordPages::pickWanted, this,
          [this](TVEdit& edit, const SearchListInfo& list) { attempt([&] { pickReference(edit, list); }); });
  for (const RecordPages::Field& field : pages_->fields()) {
    const FieldSpec& spec = *field.spec;
    if (field.button)
      connect(field.button, &QAbstractButton::clicked, this,
              [this, name = spec.name()] { attempt([&] { buttonPressed(name); }); });
    if (auto* edit = dynamic_cast<TVEdit*>(field.widget); edit && spec.isEventFlag)
      connect(edit, &TVEdit::left, this,
              [this, edit] { attempt([&] { CheckEventFlagDescribed(edit->number().value_or(0)); }); });
    if (auto* rows = dynamic_cast<DetailRows*>(field.widget)) {
      rows->nameOf = [this](const SearchListInfo& list, int number) { return nameOf(list, number); };
      connect(rows, &DetailRows::assignWanted, this, [this, rows] { attempt([&] { assignDetail(*rows); }); });
      connect(rows, &DetailRows::numberTaken, this, [this] { attempt([] { throw Refusal{kNumberTaken}; }); });
    }
    if (auto* boxes = dynamic_cast<TAreasPanel*>(field.widget); boxes && spec.areAreas)
      connect(boxes, &TAreasPanel::rightClicked, this, [this](int bit) {
        if (auto* areas = dynamic_cast<RecordWindow*>(workspace().open("TE_AreaFrm")))
          areas->showRecord(panel(), bit + 1);
      });
  }
  if (!spec_.words) return;
  name_.emplace(*spec_.words, *pages_, site());
  for (const QString& column : spec_.words->words + spec_.words->numbers)
    connect(pages_->control<TVEdit>(column), &TVEdit::left, this,
            [this] { attempt([&] { name_->wordsChanged(panel()); }); });
  connect(pages_->control<TVEdit>(spec_.words->text), &TVEdit::left, this,
          [this] { attempt([&] { name_->nameChanged(panel(), this); }); });
}

// "Areas : Drova 3 (Workshop) , No. 2 (Store)"
QString TZeltForm::BuildCaption() const {
  if (!spec_.keyInCaption) return spec_.caption;
  QString text = spec_.caption + (isChangeLocked() ? " - READ ONLY : " : " : ");
  if (keyEdit("DROVANTEERNO")) {
    text += QString("Drova %1").arg(panel());
    if (const auto row = database().find("DROVA", {system_, panel()}); row && !row->text("DESCRIPTION").isEmpty())
      text += " (" + row->text("DESCRIPTION") + ')';
    if (keyEdit("DEVICENO")) text += " , ";
  }
  if (keyEdit("DEVICENO")) text += QString("No. %1").arg(keyValue("DEVICENO"));
  const QString description = isNew_ ? QString() : table_.row().text("DESCRIPTION");
  if (spec_.describedInCaption && !description.isEmpty()) text += " (" + description + ')';
  return text;
}

void TZeltForm::refreshStates() {
  if (refreshing_) return;
  refreshing_ = true;
  const bool locked = isChangeLocked();
  const bool fixed = isFixed();
  for (const KeyEdit& key : keys_)
    if (key.column != "DROVANTEERNO")
      if (const ValueKind& kind = (isMaster(key.column) ? spec_.master : spec_.number).of(model());
          kind.code != key.edit->kind().code)
        key.edit->SetValidateNo(kind);
  pages_->showStates(model(), locked || fixed, [this](const QString& column) { return isFieldEnabled(column); });
  enableButtons();
  refreshing_ = false;
}

// --- steps of the operator

void TZeltForm::focusColumn(const QString& column) {
  QWidget* widget = keyEdit(column);
  if (!widget) widget = pages_->field(column).widget;
  pages_->showPageOf(widget);
  widget->setFocus();
}

bool TZeltForm::finishEdit() {
  auto* edit = dynamic_cast<TVEdit*>(focusWidget());
  const int before = interruptions();
  return !edit || (edit->finish() && interruptions() == before);
}

bool TZeltForm::isAllowed(EditorCommand command) const {
  switch (command) {
    case EditorCommand::Print:
      return false;  // there are no reports yet
    case EditorCommand::Save:
    case EditorCommand::Delete:
      return !isFixed();
    case EditorCommand::Upload:
    case EditorCommand::Download:
      return spec_.transfers && !isFixed();
    default:
      return true;
  }
}

void TZeltForm::refuse(EditorCommand command) {
  if (command == EditorCommand::Delete && isFixed()) throw Refusal{spec_.fixed->deleteRefused};
}

void TZeltForm::carryOut(EditorCommand command) {
  switch (command) {
    case EditorCommand::Search:
      return Search1Click();
    case EditorCommand::New:
      mayChange();
      ConfirmSaveChanges();
      return ClearForNew(key_.first(key_.size() - 1));
    case EditorCommand::Save:
      return SaveRecord();
    case EditorCommand::Cancel:
      staysNew_ = spec_.cancelStaysNew && isNew_;
      LoadRecord();
      return NotifyOtherForms();
    case EditorCommand::Delete:
      return Delete1Click();
    case EditorCommand::First:
    case EditorCommand::Prior:
    case EditorCommand::Next:
    case EditorCommand::Last:
      return move(command);
    case EditorCommand::Upload:
    case EditorCommand::Download:
      return transfer(command);
    case EditorCommand::Help:
      return workspace().showHelp(spec_.help, editorHelp(spec_));
    case EditorCommand::Print:
      return;
  }
}

bool TZeltForm::eventFilter(QObject* object, QEvent* event) {
  if (event->type() == QEvent::FocusIn)
    if (auto* edit = dynamic_cast<TVEdit*>(object); edit && isAncestorOf(edit)) lastEntered_ = edit;
  if (spec_.f12TurnsPages && turnsPage(object, event)) return true;
  return EditorWindow::eventFilter(object, event);
}

bool TZeltForm::turnsPage(QObject* object, QEvent* event) {
  if (event->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(event)->key() != Qt::Key_F12) return false;
  auto* widget = qobject_cast<QWidget*>(object);
  if (!widget || !isAncestorOf(widget)) return false;
  pages_->setCurrentIndex((pages_->currentIndex() + 1) % pages_->count());
  return true;
}

bool TZeltForm::mayClose() {
  return attempt([&] {
    if (auto* edit = dynamic_cast<TVEdit*>(focusWidget())) {
      if (std::any_of(keys_.begin(), keys_.end(), [&](const KeyEdit& key) { return key.edit == edit; }))
        showKey();
      else if (!finishEdit())
        throw Stopped();
    }
    ConfirmSaveChanges();
  });
}

// --- the record

bool TZeltForm::IsModified() const {
  return !pages_->changes().isEmpty();
}

int TZeltForm::keyValue(const QString& column) const {
  const qsizetype place = schema_.key.indexOf(column);
  return place < 0 || place >= key_.size() ? 0 : key_[place].toInt();
}

bool TZeltForm::isFixed() const {
  return spec_.fixed && spec_.fixed->numbers.contains(recordNumber());
}

void TZeltForm::start() {
  attempt([&] {
    const QVariantList key = openingKey();
    if (key.isEmpty() || !table_.find(key)) table_.first();
    showCurrent();
  });
  layout()->activate();  // the main window asks for the size next
  keys_.back().edit->setFocus();
}

void TZeltForm::New1Click(int panel) {
  if (panel == 0 || schema_.key.size() < 3) return run(EditorCommand::New);
  attempt([&] {
    mayChange();
    ConfirmSaveChanges();
    PanelKeyExit({system_, panel});
    if (!isNew_) ClearForNew(key_.first(key_.size() - 1));
  });
}

void TZeltForm::showRecord(int panel, int number) {
  attempt([&] {
    QVariantList key;
    for (const QString& column : schema_.key)
      key += column == "SYSTEMNO" && schema_.key.size() > 1 ? system_ : column == "DROVANTEERNO" ? panel : number;
    ConfirmSaveChanges();
    if (table_.find(key))
      showCurrent();
    else
      startNewAt(key);
  });
}

void TZeltForm::show(const Row& record) {
  interrupt();
  showKey();
  Row shown = record;
  detail_ = detail();
  shown.merge(detail_);
  pages_->load(shown);
  showPanel();
  loaded();
  if (name_) name_->shown();
  pages_->keepAsShown();
  setWindowTitle(BuildCaption());
}

// What depends on the panel that the record belongs to.
void TZeltForm::showPanel() {
  refreshStates();
  ShowAreaNames();
  for (const RecordPages::Field& field : pages_->fields())
    if (auto* rows = dynamic_cast<DetailRows*>(field.widget)) rows->showNames();
  panelShown();
}

void TZeltForm::showCurrent() {
  if (table_.isEmpty()) {
    const QVariantList first{system_, firstPanel(), std::max(1, spec_.master.of(model()).minimum)};
    return ClearForNew(schema_.key.size() == 1 ? QVariantList() : first.first(schema_.key.size() - 1));
  }
  isNew_ = false;
  key_.clear();
  for (const QString& column : schema_.key) key_ += table_.row().value(column);
  show(table_.row());
}

Row TZeltForm::detail() const {
  Row all;
  for (const RecordPages::Field& field : pages_->fields())
    if (field.spec->control == FieldControl::Detail && !isNew_)
      all.append(field.spec->name(), loadDetail(database(), *field.spec, key_));
  return all;
}

void TZeltForm::showKey() {
  for (const KeyEdit& key : keys_) key.edit->setValue(keyValue(key.column));
}

void TZeltForm::LoadRecord() {
  if (!isNew_) table_.refresh();
  showCurrent();
}

void TZeltForm::GotoRecord(const QVariantList& key) {
  if (table_.find(key)) showCurrent();
}

int TZeltForm::firstPanel() const {
  const Rows rows = database().select(
      "DROVA",
      database().limited(
          R"(SELECT "DROVANTEERNO" FROM "DROVA" WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "DROVANTEERNO")", 1),
      {system_});
  return rows.empty() ? 1 : rows.front().integer("DROVANTEERNO");
}

int TZeltForm::freeNumber(const QVariantList& prefix) const {
  const qsizetype panelPlace = schema_.key.indexOf("DROVANTEERNO");
  const int panel = panelPlace >= 0 && panelPlace < prefix.size() ? prefix[panelPlace].toInt() : 0;
  const ValueKind& kind = schema_.key.back() == "DROVANTEERNO" ? ValueKind(VFT_DROVANTEER)
                                                               : spec_.number.of(site().models.model(system_, panel));
  const auto number = firstFreeNumber(database(), table(), prefix, {std::max(1, kind.minimum), kind.maximum}, kind.gap);
  if (!number) throw Refusal{spec_.allUsed};
  return *number;
}

void TZeltForm::ClearForNew(const QVariantList& prefix) {
  startNewAt(prefix + QVariantList{freeNumber(prefix)});
}

void TZeltForm::startNewAt(const QVariantList& key) {
  isNew_ = true;
  key_ = key;
  show(pages_->defaults(model()));
}

// --- typed keys

void TZeltForm::keyLeft(const KeyEdit& key) {
  const QPointer<TZeltForm> self(this);
  const bool done = attempt([&] {
    const auto typed = key.edit->number();
    if (!typed) {
      if (!spec_.numberMissing.isEmpty()) inform(spec_.numberMissing);
      throw Stopped();
    }
    const qsizetype place = schema_.key.indexOf(key.column);
    if (key_[place].toInt() == *typed) return;
    QVariantList wanted = key_.first(place + 1);
    wanted[place] = *typed;
    place + 1 < schema_.key.size() ? PanelKeyExit(wanted) : DeviceKeyExit(wanted);
  });
  if (done || !self) return;
  showKey();
  if (!pages_->isAncestorOf(focusWidget())) key.edit->setFocus();
}

// Goes to the first record below this part of the key. A new record moves along with what was typed into it.
void TZeltForm::PanelKeyExit(const QVariantList& prefix) {
  if (prefix.size() == 2 && schema_.key[1] == "DROVANTEERNO") CheckPanelExists(prefix[1].toInt());
  if (isNew_) {
    QVariantList key = prefix;
    while (key.size() + 1 < schema_.key.size()) key += key_[key.size()];
    key_ = key + QVariantList{freeNumber(key)};
    showKey();
    showPanel();
    setWindowTitle(BuildCaption());
    return;
  }
  ConfirmSaveChanges();
  if (table_.find(prefix)) return showCurrent();
  QVariantList key = prefix;
  while (key.size() + 1 < schema_.key.size()) key += 1;
  ClearForNew(key);
}

void TZeltForm::DeviceKeyExit(const QVariantList& key) {
  const bool isPanelRecord = schema_.key.back() == "DROVANTEERNO";
  const bool exists = database().exists(table(), key);
  if (!exists && isPanelRecord && table() != "DROVA") CheckPanelExists(key.back().toInt());
  if (!exists && isNew_) {
    key_ = key;
    showPanel();
    setWindowTitle(BuildCaption());
    return;
  }
  if (!exists && !isPanelRecord && !staysNew_ && !confirm(spec_.notFound)) throw Stopped();
  if (!exists) mayChange();
  ConfirmSaveChanges();
  if (exists)
    GotoRecord(key);
  else
    startNewAt(key);
}

void TZeltForm::CheckPanelExists(int panel) {
  if (!database().exists("DROVA", {system_, panel})) {
    if (confirm("Drovanteer does not exist\nWould you like to create it?"))
      if (auto* panels = dynamic_cast<RecordWindow*>(workspace().open("TE_DrovaFrm"))) panels->showRecord(panel, panel);
    throw Stopped();
  }
  if (!spec_.models.testFlag(site().models.model(system_, panel)))
    throw Refusal{spec_.models.testFlag(PanelModel::V8) ? "A Drovanteer V8 panel number must be entered."
                                                        : "A Drovanteer10 panel number must be entered."};
}

// --- leaving, saving, deleting

void TZeltForm::ConfirmSaveChanges() {
  EditorWindow::settle(IsModified(), "Record has Changed\nDo you want to Save", [this] { SaveRecord(); });
}

void TZeltForm::mayChange() {
  if (isChangeLocked())
    throw Refusal{
        "It is illegal to edit this dialog while a system is active\r\nTo edit this record, first deactivate the "
        "current system by deselecting the \"active system\"\r\ncheck on the File - Open / System dialog."};
}

bool TZeltForm::isChangeLocked() const {
  return spec_.lockedWhileLive && isAnySystemLive();
}

bool TZeltForm::isAnySystemLive() const {
  return !database().select("ALRMSYS", R"(SELECT "SYSTEMNO" FROM "ALRMSYS" WHERE "LIVESYSTEM" = 'T')").empty();
}

void TZeltForm::ValidateEdits() {
  const QPointer<TZeltForm> self(this);
  const auto check = [&](TVEdit* edit) {
    if (edit->ValidateValue()) return;
    if (self) pages_->showPageOf(edit);
    throw Stopped();
  };
  for (const KeyEdit& key : keys_) check(key.edit);
  for (TVEdit* edit : pages_->findChildren<TVEdit*>())
    if (edit->isEnabled()) check(edit);
}

void TZeltForm::SaveRecord() {
  mayChange();
  ValidateEdits();
  if (name_) name_->nameChanged(panel(), this);
  const Row record = withKey(pages_->values(), schema_, key_);
  for (const SaveCheck& check : spec_.checks)
    if (const QString fault = check.fault(record, site()); !fault.isEmpty()) throw Refusal{fault, check.column};
  if (keyEdit("DROVANTEERNO") && table() != "DROVA") CheckPanelExists(panel());
  ValidateRecord(record);

  Row changes = isNew_ ? pages_->values() : pages_->changes();
  complete(changes);
  {
    Transaction transaction(database());
    WriteRecord(changes);
    transaction.commit();
  }
  staysNew_ = false;
  table_.find(key_);
  showCurrent();
  saved(changes);
  workspace().LogRecordChange(panel(), keyValue("DEVICENO"), spec_.recordType);
  NotifyOtherForms();
}

// Writes only what the operator changed, so that an upload or another window's change in the same record stays.
void TZeltForm::WriteRecord(const Row& changes) {
  const bool exists = !isNew_ && database().exists(table(), key_);
  Row row;
  for (const Row& part : {exists ? Row() : pages_->values(), changes})
    for (const auto& [column, value] : part)
      if (!column.startsWith('_')) row.set(column, value);
  if (schema_.field("MODIFIED")) row.set("MODIFIED", true);
  row = withKey(row, schema_, key_);
  exists ? database().upsert(table(), row) : database().insert(table(), row);
  for (const RecordPages::Field& field : pages_->fields())
    if (field.spec->control == FieldControl::Detail)
      storeDetail(database(), *field.spec, key_, exists ? pages_->shown().value(field.spec->name()) : QVariant(),
                  field.control->value());
  transferRecord(RequestType::Download, key_);
}

void TZeltForm::transferRecord(RequestType request, const QVariantList& key) {
  if (!spec_.transfers || isFixed()) return;
  const qsizetype panelPlace = schema_.key.indexOf("DROVANTEERNO");
  const int panel = panelPlace < 0 ? 0 : key[panelPlace].toInt();
  const int number = schema_.key.back() == "DROVANTEERNO" ? 1 : key.back().toInt();
  const int master = key.size() > 3 ? key[2].toInt() : 0;
  TCommand command(site(), spec_.recordType);
  request == RequestType::Delete ? command.Delete(panel, master, number, number)
                                 : command.Download(panel, master, number, number);
}

void TZeltForm::confirmDelete() {
  if (!confirm("Confirm Delete")) throw Stopped();
}

// A record that only the panel has is deleted there too.
void TZeltForm::DeleteShownRecord() {
  database().remove(table(), key_);
  for (const QString& dependent : spec_.dependents) database().remove(dependent, key_);
  for (const RecordPages::Field& field : pages_->fields())
    if (field.spec->control == FieldControl::Detail) database().remove(field.spec->detailTable, key_);
  transferRecord(RequestType::Delete, key_);
}

void TZeltForm::Delete1Click() {
  mayChange();
  confirmDelete();
  {
    Transaction transaction(database());
    DeleteShownRecord();
    transaction.commit();
  }
  deleted();
  AfterDelete();
}

void TZeltForm::AfterDelete() {
  if (!table_.isEmpty()) table_.refresh();
  showCurrent();
  NotifyOtherForms();
}

void TZeltForm::NotifyOtherForms() {
  site().refresh.SendExcept(this, spec_.notice.first, spec_.notice.second);
}

// What was typed is never lost to a change elsewhere.
void TZeltForm::RefreshNotify(const QObject* sender, int kind, int code) {
  if (sender == this || key_.isEmpty()) return;
  attempt([&] {
    if (kind == kCodedNotice) HandleRefreshCode(code);
    const bool mustReload = kind == kCodedNotice && code == 0;
    if (IsModified()) return;
    // There was no record at all; an upload may have brought some.
    if (table_.isEmpty() && table_.first()) return showCurrent();
    if (!isNew_ && !table_.isEmpty() && (mustReload || table_.isChangedElsewhere() || detail() != detail_))
      LoadRecord();
  });
}

// --- moving and searching

void TZeltForm::move(EditorCommand command) {
  ConfirmSaveChanges();
  switch (command) {
    case EditorCommand::First:
      table_.first();
      break;
    case EditorCommand::Prior:
      table_.prior();
      break;
    case EditorCommand::Next:
      table_.next();
      break;
    default:
      table_.last();
  }
  if (table_.isEmpty()) return;
  showCurrent();
}

// Searches for what the edit entered last refers to, else for records of the editor's own kind.
void TZeltForm::Search1Click() {
  if (lastEntered_ && lastEntered_->isEnabled() && lastEntered_->canPick())
    lastEntered_->pick();
  else
    searchRecord();
}

void TZeltForm::searchPanel() {
  const QPointer<TZeltForm> self(this);
  const auto row = pickRecord(workspace(), TDrovaSrchlst, 0, this);
  if (!self || !row) throw Stopped();
  if (row->panel != panel()) PanelKeyExit({system_, row->panel});
}

void TZeltForm::searchRecord() {
  if (!spec_.list) return;
  ConfirmSaveChanges();
  const QPointer<TZeltForm> self(this);
  const auto row = pickRecord(workspace(), *spec_.list, schema_.key.size() > 2 ? panel() : 0, this);
  if (!self || !row) throw Stopped();
  QVariantList key{row->system};
  if (schema_.isKey("DROVANTEERNO")) key += row->panel;
  if (row->device > 0) key += row->device;
  if (row->subDevice > 0) key += row->subDevice;
  if (key != key_ || isNew_) DeviceKeyExit(key);
}

void TZeltForm::assignDetail(DetailRows& rows) {
  const QPointer<DetailRows> open(&rows);
  for (const SearchRow& row :
       pickSeveral(workspace(), *pages_->field(rows.columns().front()).spec->detail.front().list, panel(), this))
    if (open) open->add(row.device);
}

QString TZeltForm::nameOf(const SearchListInfo& info, int number) const {
  TSearchList list(database(), info);
  list.SetSystemNo(system_);
  list.SetPanelNo(panel());
  list.SetDeviceNo(number);
  const SearchRows found = list.first(1);
  return found.empty() || found.front().device != number ? QString() : found.front().name;
}

void TZeltForm::pickReference(TVEdit& edit, const SearchListInfo& list) {
  const QPointer<TVEdit> field(&edit);
  const auto row = pickRecord(workspace(), list, &list == &TRegionSrchlst ? 0 : panel(), this);
  if (!field || !row) throw Stopped();
  // Event flags and relays of another panel are for a record there.
  const bool belongsToPanel = &list == &TEventSrchlst || &list == &TRelaySrchlst;
  if (belongsToPanel && row->panel != panel()) PanelKeyExit({system_, row->panel});
  field->setNumber(row->device > 0 ? row->device : row->panel);
  field->setFocus();
  field->finish();
}

// --- what fields of certain kinds do

void TZeltForm::CheckEventFlagDescribed(int number) {
  if (number == 0 || database().exists("EVNTDSC", {system_, panel(), number})) return;
  if (auto* events = dynamic_cast<RecordWindow*>(workspace().open("TInstaller_Events")))
    events->showRecord(panel(), number);
}

// Boxes of areas tell the area's name; an area that the panel doesn't have can't be chosen.
void TZeltForm::ShowAreaNames() {
  for (const RecordPages::Field& field : pages_->fields()) {
    if (!field.spec->areAreas) continue;
    QHash<int, QString> names;
    quint32 existing = 0;
    for (const Row& area : database().rows("AREA", {system_, panel()})) {
      const int bit = area.integer("DEVICENO") - 1;
      if (bit >= 32) break;
      names[bit] = area.text("DESCRIPTION");
      existing |= 1u << bit;
    }
    auto* boxes = static_cast<TAreasPanel*>(field.widget);
    boxes->SetHints(names);
    boxes->setEnabledBits(existing);
  }
}

void TZeltForm::transfer(EditorCommand command) {
  ConfirmSaveChanges();
  const bool hasController = schema_.key.size() > 3;
  const RangeQuestion question{.v8 = spec_.number.v8,
                               .drovanteer10 = spec_.number.drovanteer10,
                               .controller = hasController,
                               .devices = schema_.key.back() != "DROVANTEERNO"};
  EditorWindow::transfer(command, spec_.recordType, question,
                         {.panel = panel(),
                          .controller = hasController ? key_[2].toInt() : 0,
                          .first = recordNumber(),
                          .last = recordNumber()});
}

// The shown record is saved first; then its fields go to the others.
void TZeltForm::BulkSave1Click() {
  mayChange();
  std::unique_ptr<BulkSave> run;
  const auto start = [&](const BulkSaveOptions& options) -> std::optional<int> {
    int count = 0;
    const bool started = attempt([&] {
      Row fields;
      for (const auto& [column, value] : options.OnlyModified ? pages_->changes() : pages_->values())
        if (!column.startsWith('_')) fields.set(column, value);
      SaveRecord();
      if (fields.isEmpty()) {
        inform("No modifications were detected.");
        throw Stopped();
      }
      run = std::make_unique<BulkSave>(site(), spec_, table(), system_, options, fields,
                                       [this](const QVariantList& key, const Row& fields) {
                                         database().upsert(table(), withKey(fields, schema_, key));
                                         transferRecord(RequestType::Download, key);
                                       });
      count = run->count();
      if (!confirm(QString("Are you sure you would like to overwrite existing data?\r\n%1 records are affected.\r\n%2 "
                           "fields have been modified.")
                       .arg(count)
                       .arg(fields.size()))) {
        run.reset();
        throw Stopped();
      }
    });
    return started ? std::optional(count) : std::nullopt;
  };
  // A step that fails ends the run; what was stored before stays, and is told.
  const auto step = [&] {
    int done = INT_MAX;
    attempt([&] {
      done = run->step();
      for (const QVariantList& key : run->lastChanged())
        workspace().LogRecordChange(schema_.isKey("DROVANTEERNO") ? key[1].toInt() : 0, key.back().toInt(),
                                    spec_.recordType);
    });
    return done;
  };
  const QPointer<TZeltForm> self(this);
  TBulkSaveOptionsForm(site(), spec_, panel(), {start, step}, this).exec();
  if (!self || !run) throw Stopped();
  LoadRecord();
  NotifyOtherForms();
  inform(run->report());
}
