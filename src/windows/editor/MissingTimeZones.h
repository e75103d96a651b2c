#pragma once

#include <set>

#include "windows/editor/EditorSpec.h"

// Which time zones these changed fields name and these panels lack, for the operator; empty: none. A panel whose time
// zones were never uploaded may have any.
QString missingTimeZones(const EditorSpec& spec, const Row& changes, TDataModule1& site, int system,
                         const std::set<int>& panels);
