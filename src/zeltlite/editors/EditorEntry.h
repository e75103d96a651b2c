#pragma once

#include <memory>

#include "windows/WindowRegistry.h"
#include "windows/editor/TZeltForm.h"

// What the file of an editor gives to the list of its room, and all that others see of it:
//   extern const WindowSpec kRelayEditor = editor("TE_MapRelaysFrm", TE_MapRelaysFrm);
//   extern const WindowSpec kAreaEditor = editor<TE_AreaFrm>("TE_AreaFrm", kAreas);  // with rules of its own
template <class Form = TZeltForm>
WindowSpec editor(const char* key, const EditorSpec& spec) {
  const auto create = [&spec](Workspace& workspace) -> QWidget* {
    auto form = std::make_unique<Form>(workspace, spec);
    return form->start() ? form.release() : nullptr;
  };
  return {.key = key, .create = create, .editor = &spec};
}

inline WindowSpec single(WindowSpec window) {
  window.single = true;
  return window;
}
