#pragma once

#include <QString>

// Whether a card programmer's password, such as "1.2.3.4", is the one that the device leaves its factory with. The
// setting "DefaultProgrammerPassword" of the group "Communications" tells which that is; without it none is.
bool IsDefaultProgrammerPwd(const QString& password);
