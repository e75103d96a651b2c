#pragma once

#include <QDialog>

#include "badgelib/cards/CardLayout.h"

class QComboBox;
class QDoubleSpinBox;

QDoubleSpinBox* millimetreBox(double least, double most);

// Size, orientation and margins of the card.
class LayoutSettingsDialog : public QDialog {
 public:
  LayoutSettingsDialog(const CardLayout& layout, QWidget* parent);

  CardLayout chosen() const;  // with bands and items fitted to it

 private:
  const CardLayout before_;
  QList<std::pair<double CardLayout::*, QDoubleSpinBox*>> measures_;
  QComboBox* orientation_;
};
