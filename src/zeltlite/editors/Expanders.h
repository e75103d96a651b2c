#pragma once

#include "windows/editor/EditorSpec.h"

// Which inputs and doors an expander has follows from its number.

bool isPolledController(const Row& expander);    // of doors or lifts
QString noteAboutInputs(const Shown& expander);  // with which number they begin

// Nobody would hear of such an input, or open such a door. While the panel's expanders were never uploaded, nothing is
// said.
QString doubtAboutExpanderOfInput(const Row& input, TDataModule1& site);
QString doubtAboutExpanderOfDoor(const Row& door, TDataModule1& site);
