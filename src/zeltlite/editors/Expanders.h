#pragma once

#include "windows/editor/EditorSpec.h"

// Which inputs and doors an expander has follows from its number.

bool isPolledController(const Row& expander);    // of doors or lifts
QString noteAboutInputs(const Shown& expander);  // with which number they begin

// That the panel hears nothing of this input, or can't open this door. Empty while its expanders were never uploaded.
QString noteAboutExpanderOfInput(const Shown& input);
QString noteAboutExpanderOfDoor(const Shown& door);
