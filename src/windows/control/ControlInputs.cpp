#include "windows/control/ControlInputs.h"

#include <QFormLayout>
#include <QSlider>

#include "windows/widgets/Labels.h"
#include "windows/widgets/bound/TVEdit.h"

ControlInputs::ControlInputs(const std::vector<ControlInput>& inputs) {
  auto* layout = new QFormLayout(this);
  layout->setContentsMargins({});
  for (const ControlInput& input : inputs) layout->addRow(input.label, input.perCent ? slider(input) : edit(input));
}

QWidget* ControlInputs::slider(const ControlInput& input) {
  auto* slider = new QSlider(Qt::Horizontal);
  slider->setRange(0, 100);
  slider->setAccessibleName(input.label);
  auto* position = boldLabel("100%");
  position->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  position->setMinimumWidth(position->sizeHint().width());
  const auto showPosition = [position](int value) { position->setText(QString("%1%").arg(value)); };
  connect(slider, &QSlider::valueChanged, position, showPosition);
  slider->setValue(*input.perCent);
  showPosition(*input.perCent);
  values_.push_back([slider] { return QString::number(slider->value()); });

  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins({});
  layout->addWidget(position);
  layout->addSpacing(8);
  layout->addWidget(new QLabel("0%"));
  layout->addWidget(slider, 1);
  layout->addWidget(new QLabel("100%"));
  return row;
}

QWidget* ControlInputs::edit(const ControlInput& input) {
  auto* edit = new TVEdit(input.kind);
  edit->setMaxLength(int(QString::number(input.kind.maximum).size()));
  edit->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  values_.push_back([edit] { return edit->text(); });
  edits_.push_back(edit);
  return edit;
}

std::optional<QString> ControlInputs::dataOf(const ControlCommand& command) {
  for (TVEdit* edit : edits_)
    if (!edit->finish()) return std::nullopt;
  QString data = command.data;
  for (const auto& value : values_) data += ',' + value();
  return data;
}
