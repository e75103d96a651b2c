/*
 * Keeps a password scrambled in the settings, and judges by their text whether an error means a
 * refused login and whether a password would survive being stored.
 */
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
  // With nothing stored, the lookup gives the initial password, which is plain text: unscrambling
  // would garble it.
  return stored == initial ? initial : layoututil::D(stored);
}

void WriteMasterPassword(const QString& password) {
  Settings().setText(kSystemKey, "SYSPASSWORD", layoututil::E(password.left(20)));
}

bool isRefusedLogin(const std::exception& error) {
  const QString text = QString::fromUtf8(error.what());  // of a connection, or of one of the server's tools
  return text.contains("server refuses the login") || text.contains("user name and password are not defined");
}

QString whyNotKept(const QString& password) {
  // A character outside Latin-1, such as the euro sign, comes back changed from the conversion, so
  // the texts differ.
  if (!password.isEmpty() && password.size() <= 20 && QString::fromLatin1(password.toLatin1()) == password) return {};
  return "Morva can only keep a password of 1 to 20 characters of the Western European set (Latin-1).";
}
