/*
 * Takes one alias out of the settings, under the Aliases heading.
 */
#pragma once

#include "machine/Settings.h"

inline void removeAlias(const QString& name) {
  Settings().removeText("Aliases", name);
}
