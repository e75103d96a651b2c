#include "zeltlite/editors/Editors.h"

#include "windows/editor/TZeltForm.h"
#include "zeltlite/editors/Declarations.h"

namespace {

WindowSpec editor(const char* key, const EditorSpec& spec) {
  return {.key = key, .create = [&spec](Workspace& workspace) -> QWidget* {
            auto* form = new TZeltForm(workspace, spec);
            form->start();
            return form;
          }};
}

}  // namespace

std::vector<WindowSpec> editorWindows() {
  return {editor("TE_MapRelaysFrm", TE_MapRelaysFrm)};
}
