#include "machine/secrets/MasterPwd.h"

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/secrets/layoututil.h"

QString DefaultMasterPassword() {
  return Settings().text(kSystemKey, "InitialPassword", "quillbeam");
}

QString ReadMasterPassword() {
  const QString initial = DefaultMasterPassword();
  const QString stored = Settings().text(kSystemKey, "SYSPASSWORD", initial);
  return stored == initial ? initial : layoututil::D(stored);
}

void WriteMasterPassword(const QString& password) {
  Settings().setText(kSystemKey, "SYSPASSWORD", layoututil::E(password.left(20)));
}
