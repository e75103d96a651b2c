#include "machine/TRegistryKey.h"

#include "machine/Settings.h"

TRegistryKey::TRegistryKey(const QString& path) : group_(path) {
  group_.replace('\\', '/');
  while (group_.startsWith('/')) group_.remove(0, 1);
  while (group_.endsWith('/')) group_.chop(1);
}

bool TRegistryKey::Exists() const {
  return !Settings().names(group_).isEmpty();
}

QString TRegistryKey::Value(const QString& name) const {
  constexpr int kLongest = 200;
  const QString value = Settings().text(group_, name);
  return value.size() > kLongest ? QString() : value;
}

void TRegistryKey::Write(const QString& name, const QString& value) const {
  Settings().setText(group_, name, value);
}
