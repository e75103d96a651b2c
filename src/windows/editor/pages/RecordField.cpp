/*
 * Keeps the control of one field in step with the record and the panel's model. load() fills it
 * from a row, showState() sets what is visible, enabled and read-only, and followChange() adapts
 * it to a change elsewhere; all three go through showLook() first, which compares the look wanted
 * now with the one last applied. showsOwnValue_ marks a control whose value was put there by this
 * class and not taken from the loaded row.
 */
#include "windows/editor/pages/RecordField.h"

#include <QGroupBox>
#include <QLabel>
#include <algorithm>

#include "windows/editor/rows/DetailRows.h"
#include "windows/widgets/bound/KeyEdit.h"
#include "windows/widgets/bound/TAreasPanel.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "windows/widgets/bound/TRadioGroup_M.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

constexpr const char* kEventFlagHint = "Click Right Mouse Button or Double Click to Select an Event : Range 0 to 255";

// The order counts too: the same items in another order are a different list.
bool areSame(const ListItems& a, const ListItems& b) {
  return std::ranges::equal(
      a, b, [](const ListItem& x, const ListItem& y) { return x.value == y.value && x.text == y.text; });
}

TAreasPanel::State stateOf(const BitBox& box, const Shown& shown) {
  using enum TAreasPanel::State;
  // A box that the model lacks is never merely locked: readOnly is looked at only for models that
  // have it.
  if (!box.models.testFlag(shown.model)) return box.hiddenElsewhere ? Hidden : Absent;
  return box.readOnly ? Locked : Usable;
}

}  // namespace

RecordField::RecordField(const FieldSpec& declared, const TableSchema& table, TMyDatabase& database,
                         const PickWanted& pick)
    : spec(&declared), pick_(pick), look_(declared.look) {
  const MadeControl made = createControl(declared, table, database, pick);
  widget = made.widget;
  control = made.control;
  widget->setObjectName(declared.name());
  if (!declared.hintText.isEmpty()) widget->setToolTip(declared.hintText);
  // Taken before any look is applied, so that showLook() can return to it when a look names no
  // length.
  if (auto* edit = dynamic_cast<TVEdit*>(widget)) usualLength_ = edit->maxLength();
  if (control) control->bind(declared.columns);
}

Row RecordField::values() const {
  Row record;
  if (control) control->store(record);
  return record;
}

// The look comes first: it has the items that the value is one of.
void RecordField::load(const Row& record, const Shown& shown) {
  showLook(shown);
  if (!control) return;
  control->load(record);
  auto* edit = dynamic_cast<TVEdit*>(widget);
  // A 0 that the edit's own range refuses stands for no value. With a range of 1 to 128 it is
  // shown as blank, with 0 to 255 it stays 0. This needs the kind that showLook() has just set.
  const bool meansNone = edit && edit->number() == 0 && !check(edit->kind(), "0").isEmpty();  // as panels send it
  if (meansNone) edit->setValue({});
  // A declared substitute is shown when the column holds nothing or such a 0, and is marked as not
  // being the record's own value.
  showsOwnValue_ = spec->inPlaceOfNothing && (meansNone || record.isNothing(spec->name()));
  if (showsOwnValue_) control->setValue(spec->inPlaceOfNothing(shown));
}

void RecordField::showState(const Shown& shown, bool readOnly, bool isAllowed) {
  showLook(shown);
  const bool hasIt = spec->models.testFlag(shown.model);
  const bool enabled = hasIt && isAllowed && allHold(spec->enabledIf, shown);
  const bool visible =
      (hasIt || !spec->hiddenElsewhere) && spec->control != FieldControl::Hidden && allHold(spec->visibleIf, shown);
  widget->setVisible(visible);
  for (QWidget* other : around) {
    other->setVisible(visible);
    // The button needs more than its neighbours: the record must be open to changes and buttonIf
    // must hold.
    other->setEnabled(enabled && (other != button || (!readOnly && allHold(spec->buttonIf, shown))));
  }
  if (!control) return;

  const bool isComputed = spec->always && allHold(spec->alwaysIf, shown);
  if (enabled) widget->setEnabled(true);
  // A disabled control isn't marked read-only as well. Disabling comes after this call, so that it
  // has the last word.
  control->setReadOnlyState(enabled && (readOnly || spec->readOnly || isComputed));
  if (!enabled) widget->setEnabled(false);
  // A computed value goes before emptying, so a disabled field that is computed still shows its
  // result. When neither applies, the return leaves showsOwnValue_ as it was.
  if (isComputed)
    control->setValue(spec->always(shown));
  else if (!enabled && spec->emptyWhenDisabled)
    control->clearValue();
  else
    return;
  showsOwnValue_ = true;
}

void RecordField::followChange(const Shown& shown) {
  // showLook() replaces look_, so the old length has to be kept here to tell whether a key must be
  // cut.
  const int length = look_.length;
  showLook(shown);
  if (spec->isCleared && control) control->clearValue();
  if (auto* key = dynamic_cast<KeyEdit*>(widget); key && look_.length != length) key->cutToLength();
}

void RecordField::showInstead(const Row& values) {
  // control isn't tested, so this is for fields that have one, not for labels or buttons.
  control->load(values);
  showsOwnValue_ = true;
  keepAsShown();
}

void RecordField::showLook(const Shown& shown) {
  Look look = spec->lookIn(shown);
  if (look.label != look_.label) showLabel(look.label);
  const bool hasOtherItems = !areSame(look.items, look_.items);
  // Text, Combo and Radio are touched only when their part of the look differs. The other kinds
  // are set every time, because they depend on the model as well.
  switch (spec->control) {
    case FieldControl::Number:
      showNumber(*static_cast<TVEdit*>(widget), look, shown.model);
      break;
    case FieldControl::Text:
      if (look.length != look_.length)
        static_cast<TVEdit*>(widget)->setMaxLength(look.length > 0 ? look.length : usualLength_);
      break;
    case FieldControl::Combo:
      if (hasOtherItems) static_cast<TComboBox_M*>(widget)->replaceItems(look.items);
      break;
    case FieldControl::Radio:
      if (hasOtherItems) static_cast<TRadioGroup_M*>(widget)->offerOnly(look.items);
      break;
    case FieldControl::Boxes:
      showBoxes(shown);
      break;
    case FieldControl::KeyBytes:
      static_cast<KeyEdit*>(widget)->setLength(look.length, spec->bytesOn.testFlag(shown.model));
      break;
    case FieldControl::Detail:
      static_cast<DetailRows*>(widget)->setModel(shown.model);
      break;
    default:
      break;
  }
  // Comes last, since the comparisons above and in showNumber() need the look that was applied
  // before.
  look_ = std::move(look);
}

void RecordField::showLabel(const QString& text) {
  // Without a separate label the control carries its own text, which a group box has in the
  // property title and a check box or button in text.
  if (label)
    label->setText(text);
  else
    widget->setProperty(spec->control == FieldControl::Radio ? "title" : "text", text);
}

void RecordField::showNumber(TVEdit& edit, const Look& look, PanelModel model) {
  const ValueKind& kind = look.kind.of(model);
  // A kind without a range still gets limits, from 0 to INT_MAX, so negative numbers are out.
  edit.SetValidateNo(kind.hasRange() ? kind : fields::range(look.label, 0, INT_MAX));
  if (!spec->hintText.isEmpty() || look.isEventFlag)
    edit.setToolTip(spec->hintText.isEmpty() ? kEventFlagHint : spec->hintText);
  // The pick action is replaced only when the list is another one; an empty function takes it away
  // when the new look has none.
  if (look.list == look_.list) return;
  if (look.list)
    edit.setPick([pick = pick_, &edit, list = look.list] { pick(edit, *list); });
  else
    edit.setPick({});
}

void RecordField::showBoxes(const Shown& shown) {
  for (size_t place = 0; place < spec->boxes.size(); ++place) {
    const BitBox& box = spec->boxes[place];
    // place is the index in spec->boxes, in the order in which createBoxes() added them.
    static_cast<TAreasPanel*>(widget)->setState(place, stateOf(box, shown),
                                                box.otherModels.testFlag(shown.model) ? box.otherCaption : box.caption);
  }
}

// Of rows, each stands for itself.
std::vector<TVEdit*> RecordField::editsToCheck(bool all) const {
  // isHidden() is true only for a widget hidden itself, so fields on a page that isn't in front
  // are still checked.
  if (widget->isHidden()) return {};
  auto* rows = dynamic_cast<DetailRows*>(widget);
  QList<TVEdit*> edits = rows ? rows->edits() : widget->findChildren<TVEdit*>();
  // findChildren() doesn't include the widget itself, which here can be the edit.
  if (auto* edit = dynamic_cast<TVEdit*>(widget)) edits += edit;
  std::vector<TVEdit*> wanted;
  // With all set, untouched edits count too, except in rows, where an edit must have been touched
  // in either case. Disabled edits are left out.
  for (TVEdit* edit : edits)
    if (edit->isEnabled() && ((all && !rows) || edit->isTouched())) wanted.push_back(edit);
  return wanted;
}
