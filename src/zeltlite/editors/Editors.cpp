#include "zeltlite/editors/Editors.h"

#include "zeltlite/editors/Declarations.h"
#include "zeltlite/editors/alarms/TE_AreaFrm.h"
#include "zeltlite/editors/alarms/TE_InputFrm.h"
#include "zeltlite/editors/devices/TInstaller_Events.h"
#include "zeltlite/editors/schedules/TE_TimeZonesFrm.h"
#include "zeltlite/editors/site/TE_DrovaFrm.h"
#include "zeltlite/editors/site/TE_PortFrm.h"
#include "zeltlite/editors/site/TE_SystemFrm.h"

namespace {

QWidget* started(TZeltForm* form) {
  form->start();
  return form;
}

WindowSpec editor(const char* key, const EditorSpec& spec) {
  return {.key = key, .create = [&spec](Workspace& workspace) { return started(new TZeltForm(workspace, spec)); }};
}

// An editor with rules of its own.
template <class Editor>
WindowSpec editor(const char* key) {
  return {.key = key, .create = [](Workspace& workspace) { return started(new Editor(workspace)); }};
}

WindowSpec single(WindowSpec window) {
  window.single = true;
  return window;
}

}  // namespace

std::vector<WindowSpec> editorWindows() {
  return {
      single(editor<TE_SystemFrm>("TE_SystemFrm")),
      editor<TE_DrovaFrm>("TE_DrovaFrm"),
      editor<TE_AreaFrm>("TE_AreaFrm"),
      editor<TEd_InputFrm>("TEd_InputFrm"),
      editor<TE_PortFrm>("TE_PortFrm"),
      editor("TE_MapRelaysFrm", TE_MapRelaysFrm),
      editor<TE_TimeZonesFrm>("TE_TimeZonesFrm"),
      editor("TE_TimersFrm", TE_TimersFrm),
      {.key = "TInstaller_Events", .create = [](Workspace& workspace) { return new TInstaller_Events(workspace); }},
  };
}
