#include "machine/secrets/MasterPwd.h"

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/secrets/layoututil.h"

QString ReadMasterPassword() {
  Settings settings;
  const QString initial = settings.text(kSystemKey, "InitialPassword", "quillbeam");
  const QString stored = settings.text(kSystemKey, "SYSPASSWORD", initial);
  return stored == initial ? initial : layoututil::D(stored);
}

void WriteMasterPassword(const QString& password) {
  Settings().setText(kSystemKey, "SYSPASSWORD", layoututil::E(password.left(20)));
}
