/*
 * Registers the viewing and the editing window of the site maps, and lets other code open the
 * viewing one on the default map or the current alarm. Both openings go through ShowMaps();
 * alarmOnScreen() looks for an open window and opens none.
 */
#include "zeltlite/maps/MapWindows.h"

#include "zeltlite/maps/MapsEditFrm.h"
#include "zeltlite/maps/MapsViewFrm.h"

namespace {

constexpr char kView[] = "TMapsFrm";

MapsViewFrm* ShowMaps(Workspace& workspace, Opening opening) {
  // Null when no such window came of it, so the callers test before use.
  return qobject_cast<MapsViewFrm*>(workspace.open(kView, opening));
}

}  // namespace

std::vector<WindowSpec> mapWindows() {
  return {
      {.key = kView,
       .create = [](Workspace& workspace) { return new MapsViewFrm(workspace); },
       .single = true,
       .place = MonitorPlace::Whole},
      {.key = "TMapsFrm.Edit",
       .create = [](Workspace& workspace) { return new MapsEditFrm(workspace); },
       .single = true},
  };
}

void showDefaultMap(Workspace& workspace) {
  if (workspace.find(kView)) return;
  if (MapsViewFrm* window = ShowMaps(workspace, Opening::WithoutKeyboard)) window->LoadDefaultMap();
}

void ShowDeviceOnMap(Workspace& workspace, Opening opening) {
  if (MapsViewFrm* window = ShowMaps(workspace, opening)) window->ShowAlarmDevice();
}

QRect alarmOnScreen(Workspace& workspace) {
  auto* window = qobject_cast<MapsViewFrm*>(workspace.find(kView));
  return window ? window->view().highlightOnScreen() : QRect();
}
