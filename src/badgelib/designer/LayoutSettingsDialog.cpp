/*
 * Edits a copy of a layout's measures and orientation, and offers OK only while the margins leave
 * room. Each measure is kept as a member pointer with its spin box, so chosen() can write the
 * boxes back in one loop. The same chosen() serves the check at each change and the caller's
 * result.
 */
#include "badgelib/designer/LayoutSettingsDialog.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QGroupBox>

#include "windows/widgets/Buttons.h"

// One decimal is kept, so 12.34 becomes 12.3. The box has no parent until a layout takes it in.
QDoubleSpinBox* millimetreBox(double least, double most) {
  auto* box = new QDoubleSpinBox;
  box->setDecimals(1);
  box->setSingleStep(0.5);
  box->setRange(least, most);
  box->setSuffix(" mm");
  box->setAlignment(Qt::AlignRight);
  return box;
}

LayoutSettingsDialog::LayoutSettingsDialog(const CardLayout& layout, QWidget* parent)
    : QDialog(parent), before_(layout), orientation_(new QComboBox) {
  setWindowTitle("Card Layout Settings");
  auto *card = new QGroupBox("Card"), *margins = new QGroupBox("Margins");
  auto *cardForm = new QFormLayout(card), *marginForm = new QFormLayout(margins);
  auto* fault = new QLabel;
  auto* buttons = dialogButtons(this);
  const auto check = [this, fault, buttons] {
    const bool hasRoom = chosen().hasRoom();
    fault->setText(hasRoom ? "" : "The margins leave no room.");
    buttons->button(QDialogButtonBox::Ok)->setEnabled(hasRoom);
  };
  // The form decides the least value: width and length start at kSmallest, margins at 0. The value
  // is set before check is connected, so filling the boxes runs no check.
  const auto add = [&](QFormLayout* form, const char* label, double CardLayout::*measure) {
    QDoubleSpinBox* box = millimetreBox(form == cardForm ? CardLayout::kSmallest : 0, CardLayout::kLargest);
    box->setValue(layout.*measure);
    form->addRow(label, box);
    measures_.append({measure, box});
    connect(box, &QDoubleSpinBox::valueChanged, this, check);
  };
  add(cardForm, "&Width", &CardLayout::width);
  add(cardForm, "Le&ngth", &CardLayout::length);
  orientation_->addItems({"Portrait", "Landscape"});
  orientation_->setCurrentIndex(layout.isLandscape);
  cardForm->addRow("&Orientation", orientation_);
  add(marginForm, "&Top", &CardLayout::top);
  add(marginForm, "&Bottom", &CardLayout::bottom);
  add(marginForm, "&Left", &CardLayout::left);
  add(marginForm, "&Right", &CardLayout::right);

  auto* grid = new QGridLayout(this);
  grid->addWidget(card, 0, 0);
  grid->addWidget(margins, 0, 1);
  grid->addWidget(fault, 1, 0);
  grid->addWidget(buttons, 1, 1);
  connect(orientation_, &QComboBox::currentIndexChanged, this, check);
  measures_.front().second->selectAll();
}

CardLayout LayoutSettingsDialog::chosen() const {
  CardLayout layout = before_;
  for (const auto& [measure, box] : measures_) layout.*measure = box->value();
  layout.isLandscape = orientation_->currentIndex() == 1;
  // An unchanged layout comes back without refitting, and one without room is returned as it
  // stands, for check to turn down.
  if (layout != before_ && layout.hasRoom()) layout.fitToPage();
  return layout;
}
