#pragma once

#include <QDialog>
#include <QString>

// Where a user was seen last.
struct LastDoor {
  int panel = 0;
  QString panelText;
  int door = 0;
  QString doorText;
  QString time;
  int region = 0;
  QString regionText;
};

// "Last Door Details", opened by the user editor.
class TE_LstDoor : public QDialog {
  Q_OBJECT

 public:
  TE_LstDoor(const LastDoor& door, QWidget* parent);
};
