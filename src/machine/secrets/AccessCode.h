#pragma once

#include "machine/TRegistryKey.h"

// The first word on a command line that opens what is meant for technicians. The settings may name another.
inline QString DebugAccessCode() {
  const QString code = TRegistryKey().Value("DebugAccessCode");
  return code.isEmpty() ? "RAZARUDUZEVOZE" : code;
}
