#pragma once

#include <set>

#include "windows/editor/EditorSpec.h"

// Which time zones, alarm groups and area groups these changed fields name and these panels lack, for the operator;
// empty: none. A panel whose records were never uploaded may have any.
QString missingReferences(const EditorSpec& spec, const Row& changes, TDataModule1& site, int system,
                          const std::set<int>& panels);
