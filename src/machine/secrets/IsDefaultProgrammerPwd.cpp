#include "machine/secrets/IsDefaultProgrammerPwd.h"

#include "base/Texts.h"
#include "machine/Settings.h"

bool IsDefaultProgrammerPwd(const QString& password) {
  const auto typed = NormaliseIpAddress(password);  // of the same form
  // The first test keeps two texts that both have no such form from counting as equal.
  return typed && typed == NormaliseIpAddress(Settings().text("Communications", "DefaultProgrammerPassword"));
}
