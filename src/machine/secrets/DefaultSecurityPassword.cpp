/*
 * Looks the digits up in the settings at each call, with a built-in fallback.
 */
#include "machine/secrets/DefaultSecurityPassword.h"

#include "machine/Settings.h"

QString defaultSecurityPassword() {
  return Settings().text("Communications", "DefaultSecurityPassword", "5819273642");
}
