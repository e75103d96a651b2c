#pragma once

#include <QString>

// The ten digits that new panels and communication paths get, and with which a panel without a code of its own is
// logged in. The setting "DefaultSecurityPassword" of the group "Communications" changes it.
QString defaultSecurityPassword();
