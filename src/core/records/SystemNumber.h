/*
 * Defines the one ValueKind for system numbers, 1 to 99,999, that all includers share.
 */
#pragma once

#include "core/records/ValueKinds.h"

inline const ValueKind kSystemNumber(VFT_VARIABLE_RANGE, "System No.", 1, 99'999, ValueKind::kNone);
