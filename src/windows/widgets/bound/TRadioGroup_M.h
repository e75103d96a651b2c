/*
 * Offers a number as radio buttons, with the stored number as the button's id in a QButtonGroup,
 * so reading and setting need no table. Null, or a number without a button, shows as no choice and
 * reads back as null. Whatever sets the value or the offered items here also sorts out anew which
 * buttons Tab can reach.
 */
#pragma once

#include <QButtonGroup>
#include <QGridLayout>
#include <QGroupBox>
#include <QRadioButton>

#include "windows/widgets/Locked.h"
#include "windows/widgets/bound/BoundControl.h"
#include "windows/widgets/bound/ListItem.h"

// A framed group of radio buttons for one number.
class TRadioGroup_M : public QGroupBox, public BoundControl {
 public:
  TRadioGroup_M(const QString& caption, const ListItems& items, int columns) : QGroupBox(caption) {
    auto* grid = new QGridLayout(this);
    for (const ListItem& item : items) {
      auto* button = new QRadioButton(item.text);
      const int place = int(buttons_.buttons().size());
      // Ids must not be negative: -1 is Qt's sign for no button, and value() reads anything below
      // 0 as null.
      buttons_.addButton(button, item.value.toInt());
      // Counted before the button was added, place starts at 0: with three columns, place 4 is row
      // 1, column 1.
      grid->addWidget(button, place / columns, place % columns);
    }
    connect(&buttons_, &QButtonGroup::idToggled, this, [this](int, bool on) {
      // A switch toggles two buttons, one off and one on; only the second is told. Clearing the
      // choice therefore tells nothing.
      if (on) tellChange();
    });
  }

  void setItemEnabled(int number, bool enabled) {
    setApplies(buttons_.button(number), enabled);
    leadTabToChoice();
  }
  void offerOnly(const ListItems& items) {
    // All are turned off first, then the listed ones on again. The chosen button stays ticked even
    // if it is no longer offered.
    for (QAbstractButton* button : buttons_.buttons()) setApplies(button, false);
    for (const ListItem& item : items)
      if (QAbstractButton* button = buttons_.button(item.value.toInt())) {
        button->setText(item.text);
        setApplies(button, true);
      }
    leadTabToChoice();
  }

  void setValue(const QVariant& value) override {
    QAbstractButton* chosen = value.isNull() ? nullptr : buttons_.button(value.toInt());
    // An exclusive group refuses to untick its chosen button, so without this a null would leave
    // the old choice standing.
    buttons_.setExclusive(false);
    for (QAbstractButton* button : buttons_.buttons()) button->setChecked(button == chosen);
    buttons_.setExclusive(true);
    leadTabToChoice();
  }
  QVariant value() const override { return buttons_.checkedId() < 0 ? QVariant() : buttons_.checkedId(); }
  void setReadOnlyState(bool readOnly) override { setLocked(this, readOnly); }

 private:
  // Qt remembers where the keyboard was last; from a button that isn't chosen the arrow keys choose nothing.
  void leadTabToChoice() {
    const QAbstractButton* chosen = buttons_.checkedButton();
    // Asked relative to the group, so a choice still counts as enabled when only the group around
    // it is disabled.
    const bool leads = chosen && chosen->isEnabledTo(this);
    // With a usable choice the others take the keyboard by click only, and Tab lands on the
    // choice. Without one, Tab can reach them all.
    for (QAbstractButton* button : buttons_.buttons())
      button->setFocusPolicy(leads && button != chosen ? Qt::ClickFocus : Qt::StrongFocus);
  }

  QButtonGroup buttons_;
};
