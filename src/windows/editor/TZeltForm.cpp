#include "windows/editor/TZeltForm.h"

#include <QApplication>
#include <QCloseEvent>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QVBoxLayout>
#include <algorithm>

#include "base/Texts.h"
#include "core/records/UnseenRecords.h"
#include "core/work/transfers/Requests.h"
#include "core/work/transfers/UnknownRecords.h"
#include "database/TableFields.h"
#include "windows/editor/EditorHelp.h"
#include "windows/editor/MissingReferences.h"
#include "windows/editor/bulk/BulkSave.h"
#include "windows/editor/rows/DetailRecords.h"
#include "windows/editor/rows/DetailRows.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

constexpr int kCodedNotice = 5000;
constexpr int kReloadLater = 200;  // milliseconds

TableSchema schemaOf(const EditorSpec& spec) {
  TableSchema schema = Schema::instance().table(spec.table.isEmpty() ? recordType(spec.recordType).table : spec.table);
  if (spec.rowsAreOneRecord) schema.key.removeLast();
  return schema;
}

// A new record in place of a panel's only one: such bits belong to other editors, or to the panel.
void keepBitsWithoutBox(const EditorSpec& spec, PanelModel model, const Row& replaced, Row& record) {
  QHash<QString, quint32> withBox;
  for (const FieldSpec* field : spec.allFields())
    if (field->control == FieldControl::Boxes)
      for (const QString& column : field->columns)
        withBox[column] |= field->models.testFlag(model) ? field->bitsOf(column) & ~field->bitsOf(column, model) : 0;
  for (auto bits = withBox.cbegin(); bits != withBox.cend(); ++bits)
    if (!replaced.isNothing(bits.key()))
      record.set(bits.key(), int((record.integer(bits.key()) & *bits) | (replaced.integer(bits.key()) & ~*bits)));
}

// Each box is a setting of its own. Those that neither the operator nor a rule has changed stay as they are stored now.
void keepUntouchedBits(const EditorSpec& spec, const Row& stored, const Row& before, const Row& changes, Row& record) {
  QStringList columns;
  for (const FieldSpec* field : spec.allFields())
    if (field->control == FieldControl::Boxes) columns += field->columns;
  columns.removeDuplicates();
  for (const QString& column : columns) {
    if (!changes.has(column)) continue;
    const int touched = record.integer(column) ^ before.integer(column);
    record.set(column, (record.integer(column) & touched) | (stored.integer(column) & ~touched));
  }
}

}  // namespace

TZeltForm::TZeltForm(Workspace& workspace, const EditorSpec& spec)
    : EditorWindow(workspace),
      spec_(spec),
      schema_(schemaOf(spec)),
      table_(workspace.site().database, schema_.name),
      keys_(*this, *this, spec, schema_),
      pages_(new RecordPages(spec.pages, schema_, database())),  // after the key, as Tab goes
      references_(*this, keys_, *pages_),
      transfers_(*this, keys_, spec, schema_) {
  if (schema_.key.size() > 1) table_.setRange({system()});
  if (spec.rowsAreOneRecord) table_.setFilter(R"("DEVICENO" = 1)");
  auto* all = new QVBoxLayout(this);
  all->setContentsMargins(8, 4, 8, 8);
  all->addLayout(toolbar());
  all->addLayout(keys_.layout());
  all->addWidget(pages_, 1);
  if (spec.allPanels) all->addWidget(allPanels_.emplace(*this, spec, schema_).box());
  connectFields();
  if (!spec.bulkSave.isEmpty()) addButton(Picture::BulkSave, "Bulk Save", [this] { BulkSave1Click(); });
  setWindowTitle(spec.caption);
  showWhetherSaved();
  connect(&site().refresh, &TStdRefreshMsgSender::refresh, this, &TZeltForm::RefreshNotify);
  const auto reload = [this] { RefreshNotify(nullptr, 0, 0); };
  connect(&database(), &TMyDatabase::changedElsewhere, this, reload);
  reloadLater_.setSingleShot(true);
  reloadLater_.setInterval(kReloadLater);
  connect(&reloadLater_, &QTimer::timeout, this, reload);
}

// --- the window

void TZeltForm::connectFields() {
  connect(pages_, &RecordPages::changed, this, [this](const QString& column) {
    fieldChanged(column);
    refreshStates();
  });
  // A tab leaves the keyboard in the number, and the page would be that of the record before.
  for (TVEdit* edit : keys_.edits()) connect(pages_, &RecordPages::currentChanged, edit, &TVEdit::finishLater);
  for (const RecordField& field : pages_->fields()) {
    if (field.button)
      connect(field.button, &QAbstractButton::clicked, this,
              [this, name = field.spec->name()] { attempt([&] { buttonPressed(name); }); });
    if (auto* rows = dynamic_cast<DetailRows*>(field.widget)) connectRows(*rows, field.spec->texts);
  }
  if (!spec_.words) return;
  name_.emplace(*spec_.words, *pages_, site());
  for (const QString& column : spec_.words->words + spec_.words->numbers)
    connect(pages_->control<TVEdit>(column), &TVEdit::left, this,
            [this] { attempt([&] { name_->wordsChanged(panel()); }); });
  connect(pages_->control<TVEdit>(spec_.words->text), &TVEdit::left, this,
          [this] { attempt([&] { name_->nameChanged(panel(), this); }); });
}

void TZeltForm::connectRows(DetailRows& rows, const RowTexts& texts) {
  connect(&rows, &DetailRows::numberTaken, this, [this, &texts] { attempt([&] { throw Refusal{texts.taken}; }); });
  connect(&rows, &DetailRows::removeWanted, this, [this, &rows, &texts] {
    attempt([&] {
      const bool savesAtOnce = !texts.remove.isEmpty();
      if (rows.selectedRows().empty() || (savesAtOnce && !confirm(texts.remove, Buttons::NoByDefault))) return;
      rows.removeSelected();
      if (savesAtOnce) SaveRecord();
    });
  });
}

// What is typed looks as if it held already. Fields, rows and cards change in many ways, so they are asked.
void TZeltForm::showWhetherSaved() {
  constexpr int kMoment = 300;
  const char* const text = "Not saved";
  QLabel* unsaved = boldLabel(text);
  unsaved->setObjectName("Unsaved");
  unsaved->setMinimumWidth(unsaved->sizeHint().width());
  unsaved->clear();
  toolbar()->addWidget(unsaved);
  auto* timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, [=, this] {
    if (isVisible()) setRedText(*unsaved, IsModified() ? text : "");
  });
  timer->start(kMoment);
}

// "Areas : Drova 3 (Workshop) , No. 2 (Store)"
QString TZeltForm::BuildCaption() const {
  if (!spec_.keyInCaption) return spec_.caption;
  QString text = spec_.caption + (isChangeLocked() || !keys_.isAdmitted() ? " - READ ONLY : " : " : ");
  if (keyEdit("DROVANTEERNO")) {
    text += QString("Drova %1").arg(panel());
    if (const QString name = panelRecord(panel()).text("DESCRIPTION"); !name.isEmpty()) text += " (" + name + ')';
    if (keyEdit("DEVICENO")) text += " , ";
  }
  if (keyEdit("DEVICENO")) text += QString("No. %1").arg(keys_.value("DEVICENO"));
  const QString description = isNew() ? QString() : table_.row().text("DESCRIPTION");
  if (spec_.describedInCaption && !description.isEmpty()) text += " (" + description + ')';
  return text;
}

void TZeltForm::refreshStates() {
  if (refreshing_) return;
  const QScopedValueRollback refreshing(refreshing_, true);
  const bool locked = isLocked();
  const bool hadKeyboard = isAncestorOf(QApplication::focusWidget());
  keys_.showRanges();
  pages_->showStates(locked, [this](const QString& column) { return isFieldEnabled(column); });
  if (allPanels_) allPanels_->box()->setEnabled(!locked);
  enableButtons();
  // A control that is switched off may take the keyboard with it, and no key would work any more.
  if (hadKeyboard && !isAncestorOf(QApplication::focusWidget())) keys_.focusNumber();
}

bool TZeltForm::isLocked() const {
  return isChangeLocked() || keys_.isFixed(FixedRecords::Changing) || !keys_.isAdmitted();
}

// --- steps of the operator

void TZeltForm::focusColumn(const QString& column) {
  QWidget* widget = keyEdit(column);
  if (!widget) widget = pages_->field(column).widget;
  pages_->showPageOf(widget);
  widget->setFocus();
  if (auto* edit = dynamic_cast<TVEdit*>(widget); edit && !edit->hasWords()) edit->selectAll();
}

// Users and others of the system begin with their names. A panel's inputs and doors are known by their numbers, and one
// that is typed mustn't become the name of the number that was free.
void TZeltForm::startTyping() {
  pages_->setCurrentIndex(0);
  keys_.focusNumber();
  if (keyEdit("DROVANTEERNO")) return;
  keys_.edits().back()->deselect();  // which it does by itself only once it has been shown
  focusNextChild();
}

bool TZeltForm::finishEdit() {
  auto* edit = dynamic_cast<TVEdit*>(focusWidget());
  const int before = interruptions();
  return !edit || (edit->finish() && interruptions() == before);
}

bool TZeltForm::isAllowed(EditorCommand command) const {
  // Also a record that its own model can't do without may go, once the panel has been converted.
  if (command == EditorCommand::Delete && !isNew() && !keys_.isAdmitted()) return true;
  if (std::ranges::count(spec_.without, command) > 0) return false;
  switch (command) {
    case EditorCommand::Print:
      return !spec_.report.isEmpty() && workspace().allowed(spec_.report);
    case EditorCommand::Save:
      return !keys_.isFixed(FixedRecords::Changing);
    case EditorCommand::Delete:
      return !keys_.isFixed(FixedRecords::Deleting);
    case EditorCommand::Upload:
    case EditorCommand::Download:
      return transfers_.CanUpDownLoad();
    default:
      return true;
  }
}

void TZeltForm::refuse(EditorCommand command) {
  if (!keys_.isFixed(FixedRecords::Deleting)) return;
  const QString text = command == EditorCommand::Delete ? spec_.fixed->deleteRefused
                       : command == EditorCommand::Save ? spec_.fixed->saveRefused
                                                        : QString();
  if (!text.isEmpty()) throw Refusal{text};
}

void TZeltForm::carryOut(EditorCommand command) {
  switch (command) {
    case EditorCommand::Search:
      return Search1Click();
    case EditorCommand::New:
      mayChange();
      ConfirmSaveChanges();
      ClearForNew();
      return startTyping();
    case EditorCommand::Save:
      return SaveRecord();
    case EditorCommand::Cancel:
      keys_.setStaysNew(spec_.cancelStaysNew && isNew());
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
      ConfirmSaveChanges();
      return transfers_.UpDownLoadDialog(command);
    case EditorCommand::Help:
      return workspace().showHelp(spec_.help, editorHelp(spec_));
    case EditorCommand::Print:
      return PrintRecords();
  }
}

void TZeltForm::PrintRecords() {
  ConfirmSaveChanges();
  workspace().open(spec_.report);
}

bool TZeltForm::eventFilter(QObject* object, QEvent* event) {
  if (event->type() == QEvent::FocusIn)
    if (auto* edit = dynamic_cast<TVEdit*>(object); edit && isAncestorOf(edit)) references_.entered(*edit);
  return EditorWindow::eventFilter(object, event);
}

bool TZeltForm::mayClose() {
  return attempt([&] {
    if (auto* edit = dynamic_cast<TVEdit*>(focusWidget())) {
      if (std::ranges::count(keys_.edits(), edit) > 0)
        keys_.showKey();
      else if (!finishEdit())
        throw Stopped();
    }
    settleChanges();
    try {
      dropChanges();
    } catch (const DatabaseError&) {
      // Whoever doesn't want them may also leave while the server is lost.
    }
  });
}

// --- the record

bool TZeltForm::IsModified() const {
  return pages_->isModified();
}

bool TZeltForm::start() {
  if (spec_.fill) attempt([&] { spec_.fill(site()); });
  if (!attempt([&] { showFirst(); })) return false;
  layout()->activate();  // the main window asks for the size next
  isNew() ? startTyping() : keys_.focusNumber();
  return true;
}

void TZeltForm::showFirst() {
  if (const QVariantList key = openingKey(); !key.isEmpty() && GotoRecord(key)) return;
  table_.first();
  if (spec_.models == Models::All) return showCurrent();
  if (!GotoRecord({system(), keys_.firstPanel()})) startNewAt(keys_.firstNewKey());
}

void TZeltForm::New1Click(int panel) {
  if (panel == 0 || schema_.key.size() < 3 || !isAllowed(EditorCommand::New)) return run(EditorCommand::New);
  attempt([&] {
    mayChange();
    ConfirmSaveChanges();
    keys_.gotoPanel(panel);
    if (!isNew()) ClearForNew();
  });
}

void TZeltForm::FindRecord(int panel, int number) {
  attempt([&] {
    const QVariantList key = keys_.keyOf(panel, number);
    ConfirmSaveChanges();
    if (!GotoRecord(key)) startNewAt(key);
  });
}

void TZeltForm::show(Target target, const Row& record) {
  interrupt();
  target_ = target;
  keys_.showKey();
  Row shown = record;
  detail_ = detail();
  shown.merge(detail_);
  pages_->setOwner(model(), keys_.asRow());
  pages_->load(shown);
  showPanel();
  loaded();
  if (name_) name_->shown(panel());
  pages_->keepAsShown();
  setWindowTitle(BuildCaption());
}

void TZeltForm::showNew(Target target) {
  pages_->setOwner(model(), keys_.asRow());
  Row record = pages_->defaults();
  const bool isOneRow = keys_.isOnePerPanel() && !spec_.rowsAreOneRecord;
  if (const auto replaced = isOneRow ? database().find(table(), key()) : std::nullopt)
    keepBitsWithoutBox(spec_, model(), *replaced, record);
  show(target, record);
}

// What depends on the panel that the record belongs to.
void TZeltForm::showPanel() {
  refreshStates();
  references_.showNames();
  panelShown();
}

void TZeltForm::showCurrent() {
  if (table_.isEmpty()) return startNewAt(keys_.firstNewKey());
  keys_.setKey(keyOf(schema_, table_.row()));
  show(Target::Stored, table_.row());
}

Row TZeltForm::detail() const {
  Row all;
  for (const RecordField& field : pages_->fields())
    if (field.spec->control == FieldControl::Detail && !isNew())
      all.append(field.spec->name(), loadDetail(database(), *field.spec, key()));
  return all;
}

void TZeltForm::LoadRecord() {
  if (!table_.isEmpty()) table_.refresh();
  showCurrent();
}

bool TZeltForm::GotoRecord(const QVariantList& key) {
  if (!table_.find(key)) return false;
  showCurrent();
  return true;
}

// An editor that had no records shows the first that an upload brings, but not in place of this one.
void TZeltForm::ClearForNew() {
  if (table_.isEmpty()) table_.first();
  startNewAt(newKey());
}

// The question comes first: where the server has gone meanwhile, the record before stays whole.
void TZeltForm::startNewAt(const QVariantList& key) {
  const bool isStored = database().exists(table(), key);
  keys_.setKey(key);
  showNew(keys_.isOnePerPanel() && isStored ? Target::Replaces : Target::New);
}

// An upload has brought the panel's only record while a new one was shown for it. What was typed changes that one.
void TZeltForm::takeUploaded() {
  Row typed = pages_->wholeChanges();
  keepUntouchedBits(spec_, table_.row(), pages_->shown(), pages_->changes(), typed);
  showCurrent();
  pages_->setValues(typed);
}

void TZeltForm::newRecordMoved() {
  target_ = Target::New;
  pages_->setOwner(model(), keys_.asRow());
  pages_->takeDefaultsAnew([this] { showPanel(); });
  if (name_) name_->moved(panel());
  setWindowTitle(BuildCaption());
}

// --- leaving, saving, deleting

void TZeltForm::ConfirmSaveChanges() {
  settleChanges();
  dropChanges();
}

void TZeltForm::settleChanges() {
  EditorWindow::settle(IsModified(), "Record has Changed\nDo you want to Save", [this] { SaveRecord(); });
}

// Changes that the operator doesn't want are dropped at once, so that nothing asks about them again. What others have
// changed in the record meanwhile can be shown now.
void TZeltForm::dropChanges() {
  if (!IsModified()) return;
  isNew() ? showNew(target_) : showCurrent();
  reloadLater_.start();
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
  for (TVEdit* edit : keys_.edits()) check(edit);
  for (TVEdit* edit : pages_->editsToCheck(isNew())) check(edit);
}

// Numbers and areas mean something else there, so what was typed might go to another input.
void TZeltForm::CheckPanelGeneration() {
  if (pages_->model() != model())
    throw Refusal{QString("Drovanteer %1 is of another type now.\nPlease cancel your changes (F4), and begin anew.")
                      .arg(panel())};
}

bool TZeltForm::isSystemDeleted() {
  return schema_.key.size() > 1 && !database().exists("ALRMSYS", {system()}) && database().exists("ALRMSYS", {});
}

// What was stored for a system that another workplace has deleted would belong to the next one of its number.
void TZeltForm::checkSystemExists() {
  if (target_ == Target::Lost || isSystemDeleted())
    throw Refusal{QString("System %1 has been deleted.\r\nPlease change to a different system first.").arg(system())};
}

void TZeltForm::checkRecord() {
  mayChange();
  checkSystemExists();
  CheckPanelGeneration();
  if (!keys_.isAdmitted()) keys_.CheckPanelExists(panel());
  ValidateEdits();
  if (name_) name_->nameChanged(panel(), this);
  const Row record = withKey(pages_->values(), schema_, key());
  for (const SaveCheck& check : spec_.checks)
    if (const QString fault = check.sparesStored ? newIn(record, check.fault) : check.fault(record, site());
        !fault.isEmpty())
      throw Refusal{fault, check.column};
  if (keyEdit("DROVANTEERNO") && table() != "DROVA") keys_.CheckPanelExists(panel());
  ValidateRecord(record);
}

Row TZeltForm::panelRecord(int panel) const {
  return database().find("DROVA", {system(), panel}).value_or(Row());
}

// That of the same number, unless the panel has it without anybody's doing.
Row TZeltForm::recordOn(int panel) const {
  if (!spec_.transfers || keys_.isFixed(FixedRecords::Deleting)) return {};
  QVariantList key = this->key();
  if (const qsizetype place = schema_.key.indexOf("DROVANTEERNO"); place >= 0) key[place] = panel;
  return database().find(table(), key).value_or(Row());
}

// One question for the first of many: whoever has entered some here goes by these.
bool TZeltForm::replacesUnseen(int panel, const Row& record) {
  if (!mayHoldUnseen(panelRecord(panel), spec_.recordType, record)) return false;
  const int fixed = spec_.fixed ? spec_.fixed->numbers.last : -1;
  return keys_.isOnePerPanel() || isFilledIn(spec_.recordType) || !hasOwnRecords(site(), table(), panel, fixed);
}

// Empty where the stored record says the same of itself.
QString TZeltForm::newIn(const Row& record, const SaveDoubt& text) {
  const QString now = text(record, site());
  return isNew() || now != text(stored(), site()) ? now : QString();
}

// A tick box that both have changed is the same at both.
QStringList TZeltForm::changedElsewhere(const Row& now) const {
  const Row typed = pages_->values();
  const Row rows = detail();
  QStringList labels;
  for (const RecordField& field : pages_->fields()) {
    const FieldSpec& spec = *field.spec;
    const auto isOther = [&](const QString& column) {
      if (spec.control == FieldControl::Detail)
        return isChangedTwice(pages_->shown().value(column), typed.value(column), detail_.value(column),
                              rows.value(column));
      return now.value(column) != stored().value(column) && now.value(column) != typed.value(column);
    };
    if (field.isChanged() && spec.control != FieldControl::Check && spec.boxes.empty() &&
        std::ranges::any_of(spec.columns, isOther))
      labels += field.look().label;
  }
  return labels;
}

QStringList TZeltForm::doubts(const std::set<int>& panels) {
  const Row record = withKey(pages_->values(), schema_, key());
  QStringList all;
  const Rows now = target_ == Target::Stored ? database().rows(table(), key()) : Rows();
  if (QStringList fields = now.empty() ? QStringList() : changedElsewhere(now.front()); !fields.isEmpty()) {
    fields.removeIf([](const QString& label) { return label.size() < 3; });  // in a table it is "1.", or empty
    fields.removeDuplicates();
    all += "This has been changed elsewhere meanwhile" + (fields.isEmpty() ? "" : ": " + fields.join(", ")) + '.';
  }
  for (const SaveDoubt& doubt : spec_.doubts) all += newIn(record, doubt);
  std::set<int> unseen;
  for (const int each : panels)
    if (replacesUnseen(each, recordOn(each))) unseen.insert(each);
  if (target_ == Target::Replaces && !isForAll() && unseen.empty())
    all += QString("Drovanteer %1 has these settings already. Saving replaces them.").arg(panel());
  // A time zone that a panel lacks is never on there, and a group controls nothing: people would be shut out, or
  // couldn't disarm.
  if (const QString missing = missingReferences(spec_, changesToWrite(), site(), system(), panels); !missing.isEmpty())
    all += missing + "Until you add it under that number, this can't work there.";
  const QString place = keys_.isOnePerPanel() ? "here" : QString("under number %1").arg(recordNumber());
  return all << spec_.notUploaded(unseen, "Saving replaces what it has " + place + '.');
}

void TZeltForm::confirmDoubts(const std::set<int>& panels) {
  QStringList all = doubts(panels);
  all.removeAll(QString());
  if (!all.isEmpty() && !confirm(all.join("\n\n") + "\n\nSave anyway?", Buttons::NoByDefault)) throw Stopped();
}

Row TZeltForm::changesToWrite() const {
  return isForAll() || isNew() ? pages_->values() : pages_->toWrite();
}

void TZeltForm::SaveRecord() {
  if (target_ == Target::New && keys_.isOnePerPanel() && table_.find(key())) takeUploaded();
  checkRecord();
  const bool isForAll = this->isForAll();
  const std::vector<QVariantList> keys = isForAll ? allPanels_->askKeys(key()) : std::vector{key()};
  std::set<int> panels;  // 0: it has none
  for (const QVariantList& each : keys) panels.insert(withKey({}, schema_, each).integer("DROVANTEERNO"));
  confirmDoubts(panels);
  // While a question was open the record may have been deleted, or a system have gone live.
  if (!isNew()) confirmIfDeleted(table(), key());
  mayChange();
  Row changes = changesToWrite();
  complete(changes);
  aroundStoring([&] {
    Transaction transaction(database());
    for (const QVariantList& each : keys)
      each == key() ? WriteRecord(changes) : writeOther(each, allPanels_->fitted(changes, panel(), each));
    transaction.commit();
  });
  copied_ = {};
  keys_.setStaysNew(false);
  table_.find(key());
  showCurrent();
  saved(changes);
  for (const QVariantList& each : keys) NotifyRecordChanged(each);
  NotifyOtherForms();
  if (isForAll) allPanels_->tellRemarks();
}

// Or a running upload would take it for gone. It doesn't count as confirmed: of a panel without any, all records stay.
void TZeltForm::takeOutOfUpload(Row& row, const std::optional<Row>& stored) const {
  if (isFilledIn(spec_.recordType))
    row.set("TAG", false);
  else if (stored && stored->boolean("TAG"))
    row.setNothing("TAG");
}

// Writes only what the operator changed, so that an upload or another window's change in the same record stays.
void TZeltForm::WriteRecord(const Row& changes) {
  const auto current = target_ == Target::New ? std::nullopt : database().find(table(), key());
  const bool exists = current.has_value();
  Row row;
  for (const Row& part : {exists ? Row() : pages_->values(), changes})
    for (const auto& [column, value] : part)
      if (!column.startsWith('_')) row.set(column, value);
  if (exists && target_ == Target::Stored) keepUntouchedBits(spec_, *current, stored(), pages_->changes(), row);
  takeOutOfUpload(row, current);
  if (schema_.field("MODIFIED")) row.set("MODIFIED", true);
  row = withKey(row, schema_, key());
  exists ? database().upsert(table(), row) : database().insert(table(), row);
  for (const RecordField& field : pages_->fields()) {
    if (field.spec->control != FieldControl::Detail) continue;
    if (!exists) database().remove(field.spec->detailTable, key());  // left behind by an earlier record of this number
    storeDetail(database(), *field.spec, key(), exists ? pages_->shown().value(field.spec->name()) : QVariant(),
                field.control->value());
  }
  transfers_.DownloadSavedRecord(key());
}

// A new record starts as New would make it: without its type, an input would be "Not Used".
void TZeltForm::writeOther(const QVariantList& key, Row fields) {
  const auto stored = database().find(table(), key);
  if (!stored) {
    const Row keyFields = withKey({}, schema_, key);
    const PanelModel model = site().models.model(system(), keyFields.integer("DROVANTEERNO"));
    for (const auto& [column, value] : pages_->defaults(model, keyFields))
      if (!column.startsWith('_') && !fields.has(column)) fields.set(column, value);
  }
  if (schema_.field("MODIFIED")) fields.set("MODIFIED", true);
  takeOutOfUpload(fields, stored);
  database().upsert(table(), withKey(fields, schema_, key));
  transfers_.DownloadSavedRecord(key);
}

void TZeltForm::NotifyRecordChanged(const QVariantList& key) {
  const Row parts = withKey({}, schema_, key);
  if (spec_.logsChanges)
    workspace().LogRecordChange(parts.integer("DROVANTEERNO"), parts.integer("DEVICENO"), spec_.recordType);
}

QString TZeltForm::warningBeforeDelete() {
  const bool isUnseen = mayHoldUnseen(panelRecord(panel()), spec_.recordType, recordOn(panel()));
  return isUnseen ? spec_.notUploaded({panel()}, "What it has here may be something else than is shown.") : QString();
}

void TZeltForm::confirmDelete() {
  const Row record = withKey(isNew() ? Row() : stored(), schema_, key());
  QString question = warningBeforeDelete();
  if (!question.isEmpty()) question += "\n\n";
  question += questionBeforeDelete(
      panel(), spec_.followers ? spec_.followers(shownIn(database(), model(), record)) : std::vector<Followers>());
  if (!confirm(question, Buttons::NoByDefault)) throw Stopped();
}

// A record that only the panel has is deleted there too.
void TZeltForm::DeleteShownRecord() {
  database().remove(table(), key());
  for (const Dependent& dependent : spec_.dependents)
    for (int owner : removeDependents(database(), dependent, key()))
      if (dependent.sentAnew) TCommand(site(), *dependent.sentAnew).Download(panel(), 0, owner, owner);
  for (const RecordField& field : pages_->fields())
    if (field.spec->control == FieldControl::Detail) database().remove(field.spec->detailTable, key());
  transfers_.recordDeleted(key());
}

void TZeltForm::Delete1Click() {
  mayChange();
  confirmDelete();
  mayChange();
  {
    Transaction transaction(database());
    DeleteShownRecord();
    transaction.commit();
  }
  deleted();
  AfterDelete();
}

// The next New or Delete is meant for the same panel, also when its last record has gone.
void TZeltForm::AfterDelete() {
  const QVariantList owner = key().first(key().size() - 1);
  const auto isOwners = [&] { return !table_.isEmpty() && keyOf(schema_, table_.row()).first(owner.size()) == owner; };
  table_.refresh();
  const bool stays = owner.size() < 2 || isOwners() || (table_.prior() && isOwners());
  stays ? showCurrent() : startNewAt(newKey());
  NotifyOtherForms();
}

void TZeltForm::NotifyOtherForms() {
  site().refresh.SendExcept(this, spec_.notice.first, spec_.notice.second);
}

// What was typed is never lost to a change elsewhere. And while the operator is asked whether to delete a record, no
// other takes its place; nor of one that is gone, or the next key would change or delete that.
void TZeltForm::RefreshNotify(const QObject* sender, int kind, int code) {
  if (sender == this || key().isEmpty()) return;
  const bool isAsking = isInStep();
  attempt([&] {
    if (kind == kCodedNotice) HandleRefreshCode(code);
    refreshStates();  // which can go by other records
    const bool mustReload = kind == kCodedNotice && code == 0;
    if (IsModified()) {
      if (isSystemDeleted()) target_ = Target::Lost;  // its number may be another system's when they are saved
      return;
    }
    if (isAsking || keys_.isBeingTyped()) return reloadLater_.start();
    if (target_ == Target::New && keys_.isOnePerPanel() && GotoRecord(key())) return;
    // There was no record at all; an upload may have brought some.
    if (table_.isEmpty() && table_.first()) return showCurrent();
    if (isNew() || table_.isEmpty()) return;
    if (!database().exists(table(), key())) return setWindowTitle(BuildCaption() + " - DELETED");
    if (mustReload || pages_->model() != model() || table_.isChangedElsewhere() || detail() != detail_ ||
        windowTitle() != BuildCaption())
      LoadRecord();
  });
}

// --- moving and searching

// Each row is read when it is wanted. One that was read ahead would be half shown when the server has gone since.
void TZeltForm::move(EditorCommand command) {
  ConfirmSaveChanges();
  const bool leadsBack = isNew() && command == EditorCommand::Prior;  // to the record that was shown before
  const bool hasMoved = leadsBack                         ? false
                        : command == EditorCommand::First ? table_.first()
                        : command == EditorCommand::Prior ? !table_.prior(1).empty()
                        : command == EditorCommand::Next  ? !table_.next(1).empty()
                                                          : table_.last();
  if (!hasMoved) table_.refresh();  // the record that stays may have been changed meanwhile
  if (table_.isEmpty()) return;
  showCurrent();
}

// Searches for what the edit entered last refers to, else for records of the editor's own kind.
void TZeltForm::Search1Click() {
  if (!references_.pickForLastEntered()) keys_.searchRecord();
}

// --- many records at once

BulkCopy TZeltForm::bulkCopy(bool onlyModified) {
  Row fields;
  for (const auto& [column, value] : onlyModified ? pages_->wholeChanges() : pages_->values())
    if (!column.startsWith('_')) fields.set(column, value);
  // A number that a list lacks shows as nothing. As nothing an input's type would be "Not Used".
  for (const RecordField& field : pages_->fields())
    if (const QString& name = field.spec->name();
        field.spec->control == FieldControl::Combo && !isNew() && !field.isChanged() && fields.has(name))
      fields.set(name, stored().value(name));
  return {fields, [this](const QVariantList& key, const Row& fields) { writeOther(key, fields); }};
}

// Whoever thinks of one panel, or has corrected a name along with what he wants to copy, can still go back.
QString TZeltForm::questionBeforeBulkSave(const BulkSaveOptions& options, const BulkSave& run) {
  const Row& fields = copied_.copy.fields;
  QStringList remarks;
  if (!options.isRange && schema_.isKey("DROVANTEERNO")) remarks += "These are the records of all Drovanteers.";
  if (options.CreateNew) {
    remarks += QString("%1 of the records exist already.").arg(run.existing());
    if (replacesUnseen(options.PanelNo, {}))
      remarks += spec_.notUploaded({options.PanelNo}, "New records replace what it has under their numbers.");
  }
  if (spec_.words && fields.has(spec_.words->text))
    remarks += QString("All of them get the name \"%1\".").arg(stored().text(spec_.words->text));
  remarks << copied_.copy.remark << "The one shown is saved already.";
  remarks.removeAll(QString());
  return QString(
             "Are you sure you would like to overwrite existing data?\r\n%1 records are affected.\r\n%2 "
             "fields have been modified.\r\n\r\n")
             .arg(run.count())
             .arg(fields.size()) +
         remarks.join("\r\n");
}

// The shown record is saved first; then its fields go to the others. After that nothing is modified any more: whoever
// does it again, to go on after a run that was broken off or to reach others, means the same fields.
void TZeltForm::BulkSave1Click() {
  mayChange();
  std::unique_ptr<BulkSave> run;
  const auto start = [&](const BulkSaveOptions& options) -> std::optional<int> {
    int count = 0;
    const auto sourceOf = [this](const Row& fields) {
      Row source;
      for (const auto& [column, value] : fields) source.append(column, stored().value(column));
      return withKey(source, schema_, key());
    };
    const bool started = attempt([&] {
      if (isNew() || IsModified() || copied_.source != sourceOf(copied_.copy.fields) ||
          copied_.onlyModified != options.OnlyModified)
        copied_ = {.copy = bulkCopy(options.OnlyModified)};
      const BulkCopy copy = copied_.copy;
      SaveRecord();
      copied_ = {sourceOf(copy.fields), options.OnlyModified, copy};
      if (copy.fields.isEmpty()) {
        inform("No modifications were detected.");
        throw Stopped();
      }
      run = std::make_unique<BulkSave>(site(), spec_, table(), key(), options, copy.fields, copy.write);
      count = run->count();
      if (!confirm(questionBeforeBulkSave(options, *run), Buttons::NoByDefault)) {
        run.reset();
        throw Stopped();
      }
    });
    return started ? std::optional(count) : std::nullopt;
  };
  const auto step = [&] {
    const int done = run->step();
    for (const QVariantList& key : run->lastChanged()) NotifyRecordChanged(key);
    return done;
  };
  const QPointer<TZeltForm> self(this);
  TBulkSaveOptionsForm form(site(), spec_, panel(), {start, step}, this);
  // A step that fails ends the run; what was stored before stays, and is told.
  QString stored = "0 records were changed.";
  connect(&database(), &TMyDatabase::committed, &form, [&] {
    if (run) stored = run->report();
  });
  form.exec();
  if (!self) throw Stopped();
  window()->activateWindow();  // two dialogs closing at once can leave the keyboard to nobody
  if (!run) throw Stopped();
  if (form.failure()) attempt([&] { throw *form.failure(); });
  if (!self) throw Stopped();
  if (database().isAnswering()) {  // else all windows show what is stored as soon as it does
    LoadRecord();
    NotifyOtherForms();
  }
  inform(form.failure() ? stored : run->report());
}
