#pragma once

#include <QMenu>
#include <functional>

#include "zeltlite/maps/SiteMaps.h"

class Workspace;

// The pop-up menu of an icon, below its header. It keeps the icon as it was pressed, whatever the map shows meanwhile,
// and goes when it closes.
class IconMenu : public QMenu {
 public:
  IconMenu(Workspace& workspace, const TMyShape& icon, QWidget* window);

  void add(const QString& caption, std::function<void()> command, bool isEnabled = true);
  void addEdit();
  void addDeviceCommands(const QString& deisolate);  // isolate and its opposite, control, history

 private:
  Workspace& workspace_;
  TMyShape icon_;
};
