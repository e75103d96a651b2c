#pragma once

#include "core/records/SearchLists.h"
#include "core/records/ValueKinds.h"
#include "windows/editor/Shown.h"
#include "windows/widgets/bound/ListItem.h"

// The fields of an editor's declaration. One of the functions at the end makes a field; those of FieldSpec say more:
//   number("ACTIVETIME", "Time to Trigger", VFT_GENERAL_0TO65535).unit("s").on(Models::Newest).initially(5)

// Panels that take names as numbers of text words.
inline constexpr PanelModelSet kPanelsWithWords{PanelModel::V8, PanelModel::Drovanteer10Before06};

// A value kind that depends on the panel's model.
struct KindByModel {
  KindByModel(TVEditCodes all = VFT_NONE) : v8(all), drovanteer10(all) {}
  KindByModel(const ValueKind& v8, const ValueKind& drovanteer10) : v8(v8), drovanteer10(drovanteer10) {}
  KindByModel(const ValueKind& all) : v8(all), drovanteer10(all) {}

  const ValueKind& of(PanelModel model) const { return model == PanelModel::V8 ? v8 : drovanteer10; }
  bool hasRange() const { return v8.hasRange() || drovanteer10.hasRange(); }

  ValueKind v8;
  ValueKind drovanteer10;
};

// A box for one bit: {"Siren Event", 14}, or with more to say, bit("Disarm only", 19).on(Models::V8). Boxes write only
// their own bits, so several fields can share a column, and a bit without a box stays.
struct BitBox {
  QString caption;
  int bit = 0;
  QString column = {};  // empty: the field's

  PanelModelSet models = Models::All;
  bool hiddenElsewhere = false;
  bool readOnly = false;
  PanelModelSet otherModels = {};
  QString otherCaption = {};

  // On other panels it is disabled and unticked, or with onlyOn() not shown. The bit stays.
  BitBox on(PanelModelSet set) const;
  BitBox onlyOn(PanelModelSet set) const;
  BitBox locked() const;                                           // shows its bit
  BitBox captioned(PanelModelSet set, const QString& text) const;  // on these panels
};

// What of a field can follow the model or another field. Whatever is left out stays as the field has it, but a number
// of another kind refers to something else: it has only the list and the offer that are named with it.
struct Look {
  QString label = {};
  KindByModel kind = {};
  const SearchListInfo* list = nullptr;  // records to choose the number from
  bool isEventFlag = false;              // offers to describe a flag that has no description yet
  ListItems items = {};                  // of a combo or radio group
  int length = 0;                        // of a text or key; 0: as the table allows
};

// What rows that belong to a record say to the operator.
struct RowTexts {
  QString taken = "There is already a row with this number.";
  QString remove = {};  // Remove asks this, and then saves the record; empty: it does neither
};

// clang-format off
enum class FieldControl {
  Text, Number, Check, Combo, Radio, Boxes, Time, HourMinute, Date, DateTime, AreaOrGroup, Address, SubnetMask, KeyBytes,
  Colour, Memo, Picture, Detail, Hidden,
  Label, RecordName, Note, Button  // these hold no value
};
// clang-format on

// A field, or a few that one control shows, with its label.
struct FieldSpec {
  FieldControl control = FieldControl::Text;
  QStringList columns;  // the first one is the field's name; one that begins with _ isn't in the table
  Look look = {};
  const char* lookup = "";             // the table that a combo's items come from
  std::vector<BitBox> boxes = {};      // of a bit panel
  int columnsOfItems = 1;              // of a radio group or bit panel
  int firstArea = 0;                   // the boxes are areas, from this one on
  QString detailTable = {};            // rows that belong to the record
  std::vector<FieldSpec> detail = {};  // their fields, first their number

  // --- What stands around it
  FieldSpec unit(const QString& text) const;
  FieldSpec hint(const QString& text) const;
  FieldSpec button(const QString& text, Conditions enabledIf = {}) const;  // leads to TZeltForm::buttonPressed()

  // --- Where and when it can be changed
  FieldSpec on(PanelModelSet set) const;      // disabled on other panels
  FieldSpec onlyOn(PanelModelSet set) const;  // not shown there; nor is a group or page with nothing to show
  FieldSpec enabledWhen(Conditions all) const;
  FieldSpec shownWhen(Conditions all) const;
  FieldSpec locked() const;

  // --- What it takes
  FieldSpec digits() const;
  FieldSpec years(int first, int last) const;        // of a date
  FieldSpec refusal(const QString& text) const;      // in place of the value kind's own message
  FieldSpec secret() const;                          // a text, number or key, readable only while it is typed
  FieldSpec withText(PanelModelSet bytesToo) const;  // a key is typed as text, on these panels as bytes too
  FieldSpec rowTexts(const RowTexts& texts) const;

  // --- What it follows. Of several, the first that holds counts.
  FieldSpec when(Conditions all, const Look& other) const;
  FieldSpec follows(const QStringList& columns, std::function<Look(const Shown&)> other) const;  // these, or the key
  FieldSpec cleared() const;  // when the operator changes a field that it follows; never on loading

  // --- The value of a new record. Until the operator touches it, it is taken anew when the record's key changes. A
  // field of several columns takes a QVariantList.
  FieldSpec initially(const FieldValue& value) const;
  FieldSpec initially(const FieldValue& v8, const FieldValue& newer) const;  // {} is nothing
  FieldSpec keptByNew() const;                                               // as in the record shown before

  // --- What it shows in place of the stored value. That is no change to be asked about, but the next save writes it.
  FieldSpec whenEmpty(const FieldValue& value) const;
  FieldSpec emptied() const;  // while it is disabled
  // Always this; the field is locked, or with a condition the operator's own while that doesn't hold.
  FieldSpec computed(const FieldValue& value, Conditions when = {}) const;

  // --- How it travels, where not to every panel and back. The help tells it.
  FieldSpec sentTo(PanelModelSet set) const;
  FieldSpec neverSent() const { return sentTo({}); }
  FieldSpec neverRead() const;

  const QString& name() const { return columns.front(); }
  Look lookIn(const Shown& shown) const;
  Row defaultIn(const Shown& shown) const;
  quint32 bitsOf(const QString& column, PanelModelSet absentOn = {}) const;  // of its boxes, or those these models lack

  // Set by the functions above.
  struct Variant {
    Conditions conditions;
    Look look;
  };
  QString unitText = {};
  QString hintText = {};
  QString buttonText = {};
  Conditions buttonIf = {};
  PanelModelSet models = Models::All;
  bool hiddenElsewhere = false;
  Conditions enabledIf = {};
  Conditions visibleIf = {};
  bool readOnly = false;
  const char* pattern = "";  // of what can be typed
  bool inCapitals = false;
  NumberRange yearRange = {1, 9999};
  QString refusalText = {};
  bool isSecret = false;
  bool hasText = false;
  PanelModelSet bytesOn = Models::All;
  RowTexts texts = {};
  std::vector<Variant> variants = {};
  std::function<Look(const Shown&)> otherLook = {};
  QStringList followed = {};
  bool isCleared = false;
  FieldValue initial = {};
  bool isKeptByNew = false;
  FieldValue inPlaceOfNothing = {};
  bool emptyWhenDisabled = false;
  FieldValue always = {};
  Conditions alwaysIf = {};
  PanelModelSet travelsTo = Models::All;
  bool comesBack = true;

 private:
  template <class T>
  FieldSpec with(T FieldSpec::*member, std::type_identity_t<T> value) const;
};

// The fields of editors, by what they hold.
namespace fields {

FieldSpec text(const QString& column, const QString& label, int length = 0);
FieldSpec description(const QString& label, int length = 0);  // DESCRIPTION, of a kind that the newest panels keep
FieldSpec secret(const QString& column, const QString& label, int length);
FieldSpec phone(const QString& column, const QString& label);  // what a panel can dial: ten of digits, P and #
FieldSpec memo(const QString& column, const QString& label, int length = 0);

// Every number has a range; where no value kind fits, one of its own. A stored 0 outside of it shows as empty.
ValueKind range(const QString& label, int minimum, int maximum, int disabled = ValueKind::kNone);
FieldSpec number(const QString& column, const QString& label, KindByModel kind);
FieldSpec reference(const QString& column, const QString& label, KindByModel kind, const SearchListInfo& list);
FieldSpec eventFlag(const QString& column, const QString& label);
FieldSpec panelNumber(const QString& column, const QString& label);  // always that of the record's panel
FieldSpec areaOrGroup(const QString& type, const QString& number, const QString& label);

FieldSpec check(const QString& column, const QString& label);
FieldSpec combo(const QString& column, const QString& label, ListItems items);
FieldSpec lookup(const QString& column, const QString& label, const char* table);
FieldSpec radio(const QString& column, const QString& label, ListItems items, int inRow);

BitBox bit(const QString& caption, int bit, const QString& column = {});
std::vector<BitBox> numberedBits(int first, int count);  // captioned with numbers, from bit 0
FieldSpec boxes(const QString& column, const QString& label, std::vector<BitBox> boxes, int inRow);
FieldSpec areas(const QString& column, const QString& label, int first = 1, int inRow = 8);  // sixteen, up to area 99

FieldSpec time(const QString& column, const QString& label);
FieldSpec hourMinute(const QString& column, const QString& label);  // 00:00 to 23:59
FieldSpec date(const QString& column, const QString& label);

FieldSpec ipAddress(const QString& prefix, const QString& label);   // columns PREFIX3 to PREFIX0
FieldSpec subnetMask(const QString& prefix, const QString& label);  // likewise
// 16 bytes, or 32 by the length of a Look. A key that the operator doesn't change stays as it is stored.
FieldSpec keyBytes(const QString& column, const QString& label);
FieldSpec picture(const QString& column, const QString& label);
FieldSpec colour(const QString& column, const QString& label);

// Rows that belong to the record, in a table whose key is the record's and a number of their own. They are loaded,
// saved and deleted with it. The field's name is that of the table, after a _; its control is a DetailRows.
FieldSpec detail(const QString& table, const QString& label, std::vector<FieldSpec> fields);

FieldSpec hidden(const QString& column);  // not shown: for a default, a computed value, or the editor's code

// These hold no value.
FieldSpec label(const QString& name, const QString& label);  // the editor's code says what it shows
FieldSpec recordName(const QString& label, const SearchListInfo& list, const QString& column);  // a field or key part
FieldSpec note(const QString& text);                             // explains the fields above it
FieldSpec note(std::function<QString(const Shown&)> text);       // tells something of the shown record, if not empty
FieldSpec pushButton(const QString& name, const QString& text);  // leads to TZeltForm::buttonPressed()

}  // namespace fields
