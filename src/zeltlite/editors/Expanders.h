#pragma once

#include "core/records/ExpanderNumbers.h"
#include "windows/editor/EditorSpec.h"

// Which inputs and doors an expander has follows from its number.

bool isPolledController(const Row& expander);  // of doors or lifts

// A controller is an expander, and the two records have one name. A new record begins with that of the other, and a
// save gives its own to the other.
FieldValue nameIn(const char* table);
void copyName(TMyDatabase& database, const char* from, const char* to, const QVariantList& key);

QString noteAboutInputs(const Shown& expander);        // with which number they begin
QString noteAboutController(const Shown& controller);  // that nothing is sent to it

// That the panel hears nothing of this input, or can't open this door. Empty while its expanders were never uploaded.
QString noteAboutExpanderOfInput(const Shown& input);
QString noteAboutExpanderOfDoor(const Shown& door);
