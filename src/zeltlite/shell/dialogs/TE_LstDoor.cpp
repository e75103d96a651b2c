#include "zeltlite/shell/dialogs/TE_LstDoor.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

TE_LstDoor::TE_LstDoor(const LastDoor& door, QWidget* parent) : QDialog(parent) {
  setWindowTitle("Last Door Details");
  auto* layout = new QGridLayout(this);
  layout->setColumnStretch(2, 1);
  auto show = [&, line = 0](const char* label, const QString& name, const QString& value, const QString& textName = {},
                            const QString& text = {}) mutable {
    layout->addWidget(new QLabel(label, this), line, 0);
    const auto panel = [&](const QString& shown, const QString& objectName, int column, int columns) {
      auto* made = new QLabel(shown, this);
      made->setObjectName(objectName);
      made->setTextFormat(Qt::PlainText);
      made->setFrameShape(QFrame::StyledPanel);
      made->setMinimumWidth(column == 1 ? 60 : 240);
      layout->addWidget(made, line, column, 1, columns);
    };
    panel(value, name, 1, textName.isEmpty() ? 2 : 1);
    if (!textName.isEmpty()) panel(text, textName, 2, 1);
    ++line;
  };
  show("Drovanteer :", "_DrovaNo", QString::number(door.panel), "_DrovaDesc", door.panelText);
  show("Door :", "_DoorNo", QString::number(door.door), "_DoorDesc", door.doorText);
  show("Date/Time :", "_DateTime", door.time);
  show("Region :", "_RegionNo", QString::number(door.region), "_RegionDesc", door.regionText);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok, this);
  connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
  layout->addWidget(buttons, 4, 0, 1, 3);
  buttons->button(QDialogButtonBox::Ok)->setFocus();
}
