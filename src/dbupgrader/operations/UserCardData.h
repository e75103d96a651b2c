#pragma once

#include "dbupgrader/operations/Operations.h"

// Gives every user a card on every panel of his system, in the format that the operator has chosen: his number under
// the panel's site code.
void CreateUserCardData(const GroupWork& work);
