#include "zeltlite/editors/Editors.h"

std::vector<WindowSpec> editorWindows() {
  std::vector<WindowSpec> all;
  for (const auto& room : {siteEditors(), alarmEditors(), deviceEditors(), accessEditors(), scheduleEditors(),
                           optionEditors(), communicationEditors()})
    all.insert(all.end(), room.begin(), room.end());
  return all;
}
