#pragma once

#include <functional>
#include <optional>

#include "core/records/PanelModel.h"
#include "core/records/SearchLists.h"
#include "core/records/ValueKinds.h"
#include "windows/widgets/ListItem.h"
#include "windows/widgets/TAreasPanel.h"
#include "windows/widgets/TED_DateTime.h"

struct TDataModule1;

// What an editor is, told in a declaration. The window, the binding of its
// controls, toolbar, keys, checks, new numbers, search and transfers follow
// from it. An editor with rules of its own derives from TZeltForm.

// Panels that take names as numbers of text words.
inline constexpr PanelModelSet kPanelsWithWords{PanelModel::V8, PanelModel::Drovanteer10Before06};

// A value kind that depends on the panel's model.
struct KindByModel {
  KindByModel(TVEditCodes all = VFT_NONE) : v8(all), drovanteer10(all) {}
  KindByModel(const ValueKind& v8, const ValueKind& drovanteer10) : v8(v8), drovanteer10(drovanteer10) {}
  KindByModel(const ValueKind& all) : v8(all), drovanteer10(all) {}

  const ValueKind& of(PanelModel model) const { return model == PanelModel::V8 ? v8 : drovanteer10; }

  ValueKind v8;
  ValueKind drovanteer10;
};

// Holds while the number shown for a column is one of these; with isNot(),
// while it is none of them.
struct Condition {
  QString column;
  std::vector<int> numbers;
  bool wanted = true;
};
inline Condition is(const QString& column, std::vector<int> numbers) {
  return {column, std::move(numbers)};
}
template <class Enum>
requires std::is_enum_v<Enum> Condition is(const QString& column, std::initializer_list<Enum> values) {
  Condition condition{column, {}};
  for (Enum value : values) condition.numbers.push_back(int(value));
  return condition;
}
template <class Enum>
requires std::is_enum_v<Enum> Condition isNot(const QString& column, std::initializer_list<Enum> values) {
  Condition condition = is(column, values);
  condition.wanted = false;
  return condition;
}
inline Condition isNot(const QString& column, std::vector<int> numbers) {
  return {column, std::move(numbers), false};
}

enum class FieldControl {
  Text,
  Number,
  Check,
  Combo,
  Radio,
  Boxes,
  Time,
  Date,
  AreaOrGroup,
  Address,
  SubnetMask,
  KeyBytes,
  Colour,
  Memo,
  Picture,
  Detail,
  Label,
  Note
};

// A field, or a few that one control shows, with its label.
struct FieldSpec {
  FieldControl control = FieldControl::Text;
  QStringList columns;  // the first one is the field's name
  QString label;
  KindByModel kind = {};
  int length = 0;                        // of a text; 0: as the table allows
  ListItems items = {};                  // of a combo or radio group
  const char* lookup = "";               // or the table that they come from
  std::vector<BitBox> boxes = {};        // of a bit panel
  int columnsOfItems = 1;                // of a radio group or bit panel
  const SearchListInfo* list = nullptr;  // records to choose the number from

  QString detailTable = {};            // rows that belong to the record
  std::vector<FieldSpec> detail = {};  // their fields, first their number

  // The rest is set by the functions below, which return the changed field.
  QString unitText = {};
  QString hintText = {};
  QString buttonText = {};
  std::vector<Condition> buttonIf = {};
  PanelModelSet models = Models::All;
  bool hiddenElsewhere = false;
  bool emptyWhenDisabled = false;
  std::vector<Condition> enabledIf = {};
  std::vector<Condition> visibleIf = {};
  QVariant initial = {};
  QVariant initialV8 = {};
  bool onlyDigits = false;
  bool readOnly = false;
  bool isSecret = false;
  bool isEventFlag = false;
  bool areAreas = false;

  const QString& name() const { return columns.front(); }

  FieldSpec unit(const char* text) const { return with(&FieldSpec::unitText, QString(text)); }
  FieldSpec hint(const char* text) const { return with(&FieldSpec::hintText, QString(text)); }
  FieldSpec button(const char* text, std::vector<Condition> enabledIf = {}) const {
    return with(&FieldSpec::buttonText, QString(text)).with(&FieldSpec::buttonIf, std::move(enabledIf));
  }
  // On other panels the control is disabled, or with onlyOn() not shown.
  FieldSpec on(PanelModelSet set) const { return with(&FieldSpec::models, set); }
  FieldSpec onlyOn(PanelModelSet set) const { return on(set).with(&FieldSpec::hiddenElsewhere, true); }
  FieldSpec emptied() const { return with(&FieldSpec::emptyWhenDisabled, true); }
  FieldSpec enabledWhen(std::vector<Condition> all) const { return with(&FieldSpec::enabledIf, std::move(all)); }
  FieldSpec shownWhen(std::vector<Condition> all) const { return with(&FieldSpec::visibleIf, std::move(all)); }
  FieldSpec initially(const QVariant& value) const { return with(&FieldSpec::initial, value); }
  FieldSpec initially(const QVariant& v8, const QVariant& newer) const {
    return initially(newer).with(&FieldSpec::initialV8, v8);
  }
  FieldSpec digits() const { return with(&FieldSpec::onlyDigits, true); }
  FieldSpec locked() const { return with(&FieldSpec::readOnly, true); }

 private:
  template <class T>
  FieldSpec with(T FieldSpec::*member, T value) const {
    FieldSpec changed = *this;
    changed.*member = std::move(value);
    return changed;
  }
};

// The fields of editors, by what they hold.
namespace fields {

FieldSpec text(const QString& column, const QString& label, int length = 0);
FieldSpec secret(const QString& column, const QString& label, int length);  // readable only while it is typed
FieldSpec number(const QString& column, const QString& label, KindByModel kind);
FieldSpec reference(const QString& column, const QString& label, KindByModel kind, const SearchListInfo& list);
FieldSpec eventFlag(const QString& column,
                    const QString& label);  // offers to describe a flag that has no description yet
FieldSpec check(const QString& column, const QString& label);
FieldSpec combo(const QString& column, const QString& label, ListItems items);
FieldSpec lookup(const QString& column, const QString& label, const char* table);
FieldSpec radio(const QString& column, const QString& label, ListItems items, int inRow);
FieldSpec boxes(const QString& column, const QString& label, std::vector<BitBox> boxes, int inRow);
FieldSpec areas(const QString& column,
                const QString& label);  // areas 1 to 16 of the panel, as bits
FieldSpec areaOrGroup(const QString& type, const QString& number, const QString& label);
FieldSpec time(const QString& column, const QString& label);
FieldSpec date(const QString& column, const QString& label);
FieldSpec ipAddress(const QString& prefix, const QString& label);   // columns PREFIX3 to PREFIX0
FieldSpec subnetMask(const QString& prefix, const QString& label);  // likewise
FieldSpec keyBytes(const QString& column, const QString& label);
FieldSpec picture(const QString& column, const QString& label);
FieldSpec colour(const QString& column, const QString& label);
FieldSpec memo(const QString& column, const QString& label);
// Rows that belong to the record, in a table whose key is the record's and a number of their own. They are loaded,
// saved and deleted with it.
FieldSpec detail(const QString& table, const QString& label, std::vector<FieldSpec> fields);
FieldSpec label(const QString& name,
                const QString& label);  // no field: the editor's code says what it shows

FieldSpec note(const QString& text);  // explains the fields above it

}  // namespace fields

struct GroupSpec {
  QString caption;  // empty: no frame
  std::vector<FieldSpec> fields;
  int columns = 1;            // of fields beside each other
  QStringList headings = {};  // above these columns
};

struct PageSpec {
  QString caption;
  std::vector<GroupSpec> groups;
};

// The description of a record as panels before the newest firmware know it:
// numbers of words, each followed by a number or not. The word edits are fields
// of the editor.
struct WordsSpec {
  QString text;
  QStringList words;
  QStringList numbers = {};
};

// A condition for saving: the text that refuses the record, or an empty one.
struct SaveCheck {
  QString column;  // gets the focus
  std::function<QString(const Row& record, TDataModule1& site)> fault;
};
SaveCheck legalText(const QString& column);
SaveCheck notEmpty(const QString& column, const QString& message);

// Records that the system itself keeps.
struct FixedRecords {
  NumberRange numbers;
  QString deleteRefused;
};

struct EditorSpec {
  QString caption;
  int help = 0;
  RecordType recordType = RecordType::Special;
  QString table = {};     // empty: that of the record type
  bool transfers = true;  // the panels hold these records
  const SearchListInfo* list = nullptr;
  QString report = {};

  // Of records that belong to a device of the panel, such as a door controller: the device's number.
  QString masterLabel = {};
  KindByModel master = {};

  // The record's own number.
  QString numberLabel = {};
  KindByModel number = {};
  QString numberMissing = {};  // the message when it is left empty
  QString allUsed = {};
  QString notFound = "Record not found\nDo you want to create a new record";  // after a number without a record

  PanelModelSet models = Models::All;  // others are refused
  bool lockedWhileLive = false;        // what a running engine uses can't be changed
  bool describedInCaption = true;
  bool keyInCaption = true;        // false: the caption stays as it is
  bool downloadsAllInUse = false;  // Download offers the panel's first to last number, not the shown one
  bool f12TurnsPages = false;
  bool cancelStaysNew = false;          // after a cancelled new record, an unknown number starts the next one unasked
  std::pair<int, int> notice = {0, 0};  // sent to other windows after a change
  QString bulkSave = {};  // caption of the dialog that copies fields to many records; empty: there is none
  std::optional<FixedRecords> fixed = {};
  QStringList dependents = {};  // tables whose rows of the same key are deleted along
  std::optional<WordsSpec> words = {};
  std::vector<PageSpec> pages;
  std::vector<SaveCheck> checks = {};
};
