#pragma once

#include "machine/Settings.h"

// What a new panel gets as its security password: ten digits, as panels leave the factory with.
inline QString defaultSecurityPassword() {
  return Settings().text("Panels", "DefaultSecurityPassword", "5819273642");
}
