/*
 * Lists the main program's own dialogs for the window registry, each with the key it is opened by
 * and a function that creates it on demand.
 */
#include "zeltlite/shell/ShellWindows.h"

#include "windows/EscapeKey.h"
#include "windows/HelpKey.h"
#include "zeltlite/shell/dialogs/TAboutBox.h"
#include "zeltlite/shell/dialogs/TAlarmSelectDlg.h"
#include "zeltlite/shell/dialogs/TManualIncidentDialog.h"
#include "zeltlite/shell/dialogs/TPreferencesForm.h"
#include "zeltlite/shell/dialogs/TSystemListFrm.h"
#include "zeltlite/shell/dialogs/TUsrDefFrm.h"
#include "zeltlite/shell/operators/TSecurityFrm.h"

// One instance for each dialog class gives the table a plain function to store. The class must
// offer kHelp and a constructor that takes the workspace.
template <typename Window>
static QWidget* make(Workspace& workspace) {
  return withHelp(workspace, Window::kHelp, closedByEscape(new Window(workspace)));
}

std::vector<WindowSpec> shellWindows() {
  // TMainForm::open looks a window up by its key; one with needsLine is refused, with a message,
  // while lineRefusal() gives a reason.
  return {
      {.key = "TPreferencesForm", .create = make<TPreferencesForm>, .single = true},
      {.key = "TSecurityFrm", .create = make<TSecurityFrm>, .single = true},
      {.key = "TSystemListFrm", .create = make<TSystemListFrm>, .single = true, .needsLine = true},
      {.key = "TUsrDefFrm", .create = make<TUsrDefFrm>, .single = true},
      {.key = "TAlarmSelectDlg", .create = make<TAlarmSelectDlg>},
      {.key = "TManualIncidentDialog", .create = make<TManualIncidentDialog>},
      {.key = "TAboutBox", .create = make<TAboutBox>, .single = true},
  };
}
