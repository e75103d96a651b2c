#include "machine/DatabaseAliases.h"

#include <QRegularExpression>

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/secrets/MasterPwd.h"

namespace {

const QString kAliases = "Aliases";

QString listed(const QString& name) {
  return name.compare("DIVEVIZORE", Qt::CaseInsensitive) == 0 ? kSingleUserAlias : name;
}

DatabaseAlias fromPlace(const QString& place) {
  static const QRegularExpression form("^(?:([^/:]+)(?:/(\\d+))?:)?(.+)$");
  const auto parts = form.match(place);
  const QString host = parts.captured(1), file = parts.captured(3);
  const bool firebird =
      !host.isEmpty() || file.endsWith(".fdb", Qt::CaseInsensitive) || file.endsWith(".gdb", Qt::CaseInsensitive);
  DatabaseAlias alias{.database = file, .host = host};
  if (!firebird) return alias;
  alias.engine = DatabaseAlias::Engine::Firebird;
  if (parts.hasCaptured(2)) alias.port = parts.captured(2).toInt();
  alias.password = ReadMasterPassword();
  return alias;
}

}  // namespace

std::optional<DatabaseAlias> findAlias(const QString& name) {
  const QString place = Settings().text(kAliases, listed(name));
  if (!place.isEmpty()) return fromPlace(place);
  if (listed(name).compare(kSingleUserAlias, Qt::CaseInsensitive) != 0 || findAlias(kMultiUserAlias)) return {};
  return DatabaseAlias{.database = TRegistryKey().Value("DatabasePath") + "/morva.db"};
}

QStringList aliasNames() {
  QStringList names = Settings().names(kAliases);
  if (!names.contains(kSingleUserAlias, Qt::CaseInsensitive)) names += kSingleUserAlias;
  names.removeIf([](const QString& name) { return !findAlias(name); });
  return names;
}

QString siteAlias() {
  const QString chosen = TRegistryKey().Value("DbAlias");
  if (!chosen.isEmpty()) return chosen;
  return findAlias(kMultiUserAlias) ? kMultiUserAlias : kSingleUserAlias;
}

DatabaseAlias siteDatabase() {
  const QString name = siteAlias();
  const auto alias = findAlias(name);
  if (!alias) throw SettingsError("The settings name the database " + name.toStdString() + " but not where it is.");
  return *alias;
}

void storeAlias(const QString& name, const DatabaseAlias& alias) {
  QString place = alias.database;
  if (!alias.host.isEmpty())
    place.prepend(alias.port == DatabaseAlias().port ? alias.host + ':'
                                                     : QString("%1/%2:").arg(alias.host).arg(alias.port));
  Settings().setText(kAliases, listed(name), place);
}

void removeAlias(const QString& name) {
  Settings().removeText(kAliases, listed(name));
}
