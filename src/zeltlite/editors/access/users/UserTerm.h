#pragma once

#include "core/records/UserAccess.h"

// From when to when a user is let in, as operators mean it.

// Whoever enters a last day means the whole of it: with 00:00 its user would stand before shut doors that day.
QVariant endTimeOn(const QVariant& lastDay, const QVariant& time);

// Who has expired and got other dates, by which he is let in now. At a start that is still to come he becomes active by
// himself.
bool isExpiredInNewTerm(const Row& before, Row after);
