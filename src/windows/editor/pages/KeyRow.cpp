/*
 * Holds the key of the shown record and decides where the editor goes when the operator types or
 * picks another. editLeft() compares a typed number with key_ and passes the wanted key to
 * PanelKeyExit() when further parts follow, or to DeviceKeyExit() when it is complete. These have
 * record_ save its changes and then go to a stored record, start a new one, or move a new one
 * along. A step ends early by throwing Stopped or Refusal; after a typed key, showKey() then puts
 * the edits back to key_.
 */
#include "windows/editor/pages/KeyRow.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPointer>
#include <algorithm>

#include "core/records/FreeNumbers.h"
#include "database/TableFields.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/pages/FieldControls.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "windows/widgets/bound/TVEdit.h"

KeyRow::KeyRow(EditorWindow& window, KeyedRecord& record, const EditorSpec& spec, const TableSchema& schema)
    : window_(window),
      record_(record),
      spec_(spec),
      schema_(schema),
      system_(window.site().system()),
      layout_(new QHBoxLayout) {
  for (const QString& column : schema_.key)
    if (column != "SYSTEMNO" || schema_.key.size() == 1) addEdit(column);
  layout_->addStretch(1);
}

// --- the key

int KeyRow::value(const QString& column) const {
  // 0 stands both for a column that the key doesn't have and for a key that isn't set yet.
  const qsizetype place = schema_.key.indexOf(column);
  return place < 0 || place >= key_.size() ? 0 : key_[place].toInt();
}

PanelModel KeyRow::model() const {
  return window_.site().models.model(system_, panel());
}

bool KeyRow::isFixed(FixedRecords::Locks locked) const {
  return spec_.fixed && spec_.fixed->locks >= locked && spec_.fixed->numbers.contains(number());
}

bool KeyRow::isOnePerPanel() const {
  // DROVA is left out because a number unknown there means a new panel, whereas for other tables
  // it means that the owner is missing.
  return schema_.key.back() == "DROVANTEERNO" && schema_.name != "DROVA";
}

Row KeyRow::asRow() const {
  return withKey({}, schema_, key_);
}

QVariantList KeyRow::keyOf(int panel, int number) const {
  QVariantList key;
  // With panel 3 and number 7, a key of SYSTEMNO, DROVANTEERNO and one more column becomes the
  // system, 3, 7. Where SYSTEMNO is the whole key, it takes the number.
  for (const QString& column : schema_.key)
    key += column == "SYSTEMNO" && schema_.key.size() > 1 ? system_ : column == "DROVANTEERNO" ? panel : number;
  return key;
}

bool KeyRow::isMaster(const QString& column) const {
  // Only keys of four or more parts have a master, in third place: system, panel, master, number.
  return schema_.key.size() > 3 && column == schema_.key[2];
}

// --- the edits

void KeyRow::addEdit(const QString& column) {
  const bool isPanel = column == "DROVANTEERNO";
  const KindByModel& kind = isMaster(column) ? spec_.master : spec_.number;
  // The edit is given the kinds of both models, as no record is shown yet; showRanges() later sets
  // the one that fits the panel.
  auto* edit = new TVEdit(isPanel ? ValueKind(VFT_DROVANTEER) : kind.v8, ValueUse::Key);
  if (!isPanel) edit->SetValidateNo(kind.drovanteer10);
  edit->setObjectName(column);
  edit->setMandatory(true);
  if (isPanel) edit->setToolTip("Click Right Mouse Button or Double Click to Select a Drovanteer : Range 1 to 1024");
  // Where the key is just system and panel, the panel's edit identifies the record itself, so it
  // opens the list of records and not that of panels.
  edit->setPick([this, isPanel, alone = schema_.key.size() == 2] {
    window_.attempt([&] { isPanel && !alone ? searchPanel() : searchRecord(); });
  });
  auto* label = new QLabel(isPanel ? "Drovanteer No" : isMaster(column) ? spec_.masterLabel : spec_.numberLabel);
  label->setBuddy(edit);
  layout_->addWidget(label);
  layout_->addWidget(edit);
  if (column == schema_.key.back()) edit->setRefusal(spec_.numberRefused);
  if (column == schema_.key.back() && *spec_.numberNames) addNames(*edit);
  layout_->addSpacing(16);
  edits_.push_back(edit);
  QObject::connect(edit, &TVEdit::returnPressed, edit, &TVEdit::selectAll);  // also when its record is shown already
  QObject::connect(edit, &TVEdit::returnPressed, edit, &TVEdit::finishLater);
  QObject::connect(edit, &TVEdit::left, &window_, [this, edit, column] { editLeft(*edit, column); });
}

// Choosing a name is typing its number.
void KeyRow::addNames(TVEdit& edit) {
  names_ = new TComboBox_M(itemsOf(window_.database(), spec_.numberNames));
  layout_->addWidget(names_);
  edit.hide();
  // activated comes from the operator's choice alone, so showKey() can set the combo box without
  // starting a move. The hidden edit still holds the number, and finish() sends it the usual way.
  QObject::connect(names_, &QComboBox::activated, &window_, [this, &edit] {
    edit.setNumber(names_->value().toInt());
    edit.finish();
  });
}

void KeyRow::focusNumber() {
  if (names_) return names_->setFocus();
  typeAnew(edits_.back());
}

TVEdit* KeyRow::edit(const QString& column) const {
  for (TVEdit* edit : edits_)
    if (edit->objectName() == column) return edit;
  return nullptr;
}

// What is typed next is another number, not more digits of this one.
void KeyRow::showKey() {
  for (TVEdit* edit : edits_) {
    edit->setValue(value(edit->objectName()));
    if (edit == window_.focusWidget()) edit->selectAll();
  }
  if (names_) names_->setValue(number());
}

bool KeyRow::isBeingTyped() const {
  // Focus alone isn't enough: an edit that was entered but not changed doesn't count.
  return std::ranges::any_of(
      edits_, [this](const TVEdit* edit) { return edit == window_.focusWidget() && edit->isModified(); });
}

void KeyRow::showRanges() {
  for (TVEdit* edit : edits_) {
    const QString column = edit->objectName();
    if (column != "DROVANTEERNO") edit->SetValidateNo((isMaster(column) ? spec_.master : spec_.number).of(model()));
  }
}

// --- keys of new records

QVariantList KeyRow::firstNewKey() const {
  // All leading parts are prepared and then cut to the key's length less one. A key of two parts
  // keeps the system, one of three adds the panel, one of four the master's lowest number, which
  // is at least 1; the free number goes last.
  const QVariantList first{system_, firstPanel(), std::max(1, spec_.master.of(model()).minimum)};
  return isOnePerPanel() ? first.first(2) : withFreeNumber(first.first(schema_.key.size() - 1));
}

QVariantList KeyRow::nextNewKey() const {
  // A panel whose model this editor doesn't admit can't take the new record, so the search starts
  // over at the first admitted panel.
  if (!isAdmitted()) return firstNewKey();
  return isOnePerPanel() ? key_ : withFreeNumber(key_.first(key_.size() - 1));
}

int KeyRow::firstPanel() const {
  const Rows rows = window_.database().select(
      "DROVA", R"(SELECT "DROVANTEERNO" FROM "DROVA" WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "DROVANTEERNO")",
      {system_});
  // The rows come in order of number, so the lowest admitted panel is found. Without one the
  // result is 1, which need not exist.
  for (const Row& row : rows)
    if (const int panel = row.integer("DROVANTEERNO");
        spec_.models.testFlag(window_.site().models.model(system_, panel)))
      return panel;
  return 1;
}

QVariantList KeyRow::withFreeNumber(const QVariantList& prefix) const {
  const qsizetype panelPlace = schema_.key.indexOf("DROVANTEERNO");
  // The model is taken from the prefix, not from the shown record, because the new record may go
  // to another panel. The panel stays 0 when the prefix has none.
  const int panel = panelPlace >= 0 && panelPlace < prefix.size() ? prefix[panelPlace].toInt() : 0;
  const ValueKind& kind = schema_.key.back() == "DROVANTEERNO"
                              ? ValueKind(VFT_DROVANTEER)
                              : spec_.number.of(window_.site().models.model(system_, panel));
  // Numbers start at 1 even where the kind allows 0. If the system keeps 1 to 4 for itself, the
  // search starts at 5.
  int first = std::max(1, kind.minimum);
  if (spec_.fixed && spec_.fixed->numbers.contains(first)) first = spec_.fixed->numbers.last + 1;
  const auto free = [&](int from) {
    return firstFreeNumber(window_.database(), schema_.name, prefix, {from, kind.maximum}, kind.gap);
  };
  const auto number = free(first);
  if (!number) throw Refusal{spec_.allUsed};
  // A free number that nothing refers to is preferred. If 5 and 6 are free and 5 still has
  // followers, 6 is taken; if every free number has followers, the first free one is used after
  // all.
  auto unfollowed = number;
  while (unfollowed && hasFollowers(prefix + QVariantList{*unfollowed})) unfollowed = free(*unfollowed + 1);
  return prefix + QVariantList{unfollowed.value_or(*number)};
}

// They went by a record that was deleted since.
bool KeyRow::hasFollowers(const QVariantList& key) const {
  if (!spec_.leaves) return false;
  // No record is stored under a free number, so the search for followers gets a row that has
  // nothing but the key.
  const Row record = withKey({}, schema_, key);
  const PanelModel model = window_.site().model(record.integer("DROVANTEERNO"));
  return std::ranges::any_of(spec_.leaves(shownIn(window_.database(), model, record)),
                             [](const Followers& some) { return !some.numbers.isEmpty(); });
}

// --- typed keys

void KeyRow::editLeft(TVEdit& edit, const QString& column) {
  // The step may ask the operator, and the window can be closed meanwhile. The pointer is on the
  // stack, so it can be tested before any member is touched.
  const QPointer<EditorWindow> open(&window_);
  const bool done = window_.attempt([&] {
    const auto typed = edit.number();
    if (!typed) {
      const bool isOwnersNumber = column == "DROVANTEERNO" && schema_.name != "DROVA";
      const QString message = isOwnersNumber ? "Drovanteer number must be entered" : spec_.numberMissing;
      if (!message.isEmpty()) window_.inform(message);
      throw Stopped();
    }
    const qsizetype place = schema_.key.indexOf(column);
    // An unchanged number is no move, so leaving the edit neither saves nor loads anything.
    if (key_[place].toInt() == *typed) return;
    // Parts after the typed one are dropped. With 1, 3, 7 shown, typing 5 as the panel gives 1, 5
    // for PanelKeyExit(); typing 9 as the last part gives 1, 3, 9 for DeviceKeyExit().
    QVariantList wanted = key_.first(place + 1);
    wanted[place] = *typed;
    place + 1 < schema_.key.size() ? PanelKeyExit(wanted) : DeviceKeyExit(wanted);
  });
  if (done || !open) return;
  showKey();
  if (!record_.hasFocusInFields() && !edit.isHidden()) edit.setFocus();
}

void KeyRow::gotoPanel(int panel) {
  isOnePerPanel() ? DeviceKeyExit({system_, panel}) : PanelKeyExit({system_, panel});
}

// Goes to the first record below this part of the key. A new record moves along with what was typed into it.
void KeyRow::PanelKeyExit(const QVariantList& prefix) {
  if (prefix.size() == 2 && schema_.key[1] == "DROVANTEERNO") CheckPanelExists(prefix[1].toInt());
  QVariantList key = prefix;
  // The parts between the prefix and the number are kept from the old key. If 1, 3, 2, 7 is new
  // and the panel becomes 5, the key is 1, 5, 2 and a free number.
  if (record_.isNew()) {
    while (key.size() + 1 < schema_.key.size()) key += key_[key.size()];
    key_ = withFreeNumber(key);
    showKey();
    return record_.newRecordMoved();
  }
  record_.ConfirmSaveChanges();
  // Where nothing is stored below the prefix, missing middle parts become 1: prefix 1, 5 in a key
  // of four parts starts a record at 1, 5, 1 and a free number.
  if (record_.GotoRecord(prefix)) return;
  while (key.size() + 1 < schema_.key.size()) key += 1;
  record_.startNewAt(withFreeNumber(key));
}

void KeyRow::DeviceKeyExit(const QVariantList& key) {
  const bool exists = window_.database().exists(schema_.name, key);
  if (!exists && isOnePerPanel()) CheckPanelExists(key.back().toInt());
  // A record that isn't stored yet just takes the other number. Nothing is saved or loaded, so
  // there is nothing to confirm.
  if (!exists && record_.isNew()) {
    key_ = key;
    showKey();
    return record_.newRecordMoved();
  }
  // This comes before the changes are saved: after a No the shown record stays as it is, with its
  // changes still open.
  if (!exists) confirmNew();
  record_.ConfirmSaveChanges();
  if (exists)
    record_.GotoRecord(key);
  else
    record_.startNewAt(key);
}

void KeyRow::confirmNew() {
  QString question = spec_.notFound;
  // Keys that end in the panel get no standard question, so without a text of their own they start
  // a new record unasked.
  if (question.isEmpty() && schema_.key.back() != "DROVANTEERNO")
    question = "Record not found\nDo you want to create a new record";
  if (!question.isEmpty() && !staysNew_ && !window_.confirm(question)) {
    focusNumber();  // another one is typed next, and nothing into the record that is still shown
    throw Stopped();
  }
  record_.mayChange();
}

void KeyRow::CheckPanelExists(int panel) {
  // A missing panel ends the step in every case, even when the operator goes on to create it in
  // the other window; the number has to be entered again afterwards.
  if (!window_.database().exists("DROVA", {system_, panel})) {
    if (!mayOpenEditorOf(window_.workspace(), "DROVA")) throw Refusal{"Drovanteer does not exist", "DROVANTEERNO"};
    const bool isWanted = window_.confirm("Drovanteer does not exist\nWould you like to create it?");
    focusNumber();
    if (isWanted)
      if (auto* panels = dynamic_cast<RecordWindow*>(window_.workspace().open(window_.workspace().editorOf("DROVA"))))
        panels->FindRecord(panel, panel);
    throw Stopped();
  }
  if (spec_.models.testFlag(window_.site().models.model(system_, panel))) return;
  if (!spec_.wrongModel.isEmpty()) throw Refusal{spec_.wrongModel, "DROVANTEERNO"};
  throw Refusal{spec_.models.testFlag(PanelModel::V8) ? "A Drovanteer V8 panel number must be entered."
                                                      : "A Drovanteer10 panel number must be entered.",
                "DROVANTEERNO"};
}

// --- picked keys

// The operator can widen the list's filter. The system editor alone goes from one system to another.
SearchRow KeyRow::pick(const SearchListInfo& list, int panel, int preselected) {
  const QPointer<EditorWindow> open(&window_);
  const auto row = pickRecord(window_.workspace(), list, panel, &window_, preselected);
  // Closing the window and leaving the list without a choice both end the step. The window is
  // tested first, since system_ is read below.
  if (!open || !row) throw Stopped();
  if (schema_.key.size() > 1 && row->system != 0 && row->system != system_)
    throw Refusal{
        QString("This record belongs to system %1.\nOnly records of the current system, %2, can be used here.")
            .arg(row->system)
            .arg(system_)};
  return *row;
}

void KeyRow::searchPanel() {
  if (const int picked = pick(TDrovaSrchlst, 0).panel; picked != panel()) gotoPanel(picked);
}

void KeyRow::searchRecord() {
  if (!spec_.list) return;
  record_.ConfirmSaveChanges();
  // The shown panel narrows the list only where the records lie below a panel.
  const SearchRow row = pick(*spec_.list, schema_.key.size() > 2 ? panel() : 0);
  QVariantList key{schema_.key.size() > 1 ? system_ : row.system};
  if (schema_.isKey("DROVANTEERNO")) key += row.panel;
  key += {row.device, row.subDevice};
  // The key is built at full length and then cut: for system, panel and number, the subDevice
  // falls away.
  key.resize(schema_.key.size());
  // Picking the shown record again does nothing, unless it is a new one.
  if (key != key_ || record_.isNew()) DeviceKeyExit(key);
}
