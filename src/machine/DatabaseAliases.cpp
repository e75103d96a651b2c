/*
 * Finds, lists and stores the places of databases, which the settings keep as one line of text for
 * each name. fromPlace and toPlace turn such a line into an alias and back. siteDatabase first
 * settles which name the site uses and then looks up its place, and throws if there is none.
 * switchSiteTo moves the site to a server and puts the old settings back if they can't be written.
 */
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
  // Host and port are optional: "server/3051:/data/site.fdb" gives the host server, port 3051 and
  // the file /data/site.fdb. A place that starts with a slash can't have a host, so all of it is
  // the file.
  static const QRegularExpression form("^(?:([^/:]+)(?:/(\\d+))?:)?(.+)$");
  const auto parts = form.match(place);
  const QString host = parts.captured(1), file = parts.captured(3);
  // A file can be Firebird's without a host too, going by its ending; it is then opened as an
  // embedded one.
  const bool firebird =
      !host.isEmpty() || file.endsWith(".fdb", Qt::CaseInsensitive) || file.endsWith(".gdb", Qt::CaseInsensitive);
  DatabaseAlias alias{.database = file, .host = host};
  if (!firebird) return alias;
  alias.engine = DatabaseAlias::Engine::Firebird;
  if (parts.hasCaptured(2)) alias.port = parts.captured(2).toInt();
  alias.password = ReadMasterPassword();
  return alias;
}

// The default port is left out, as fromPlace fills it in again. The password is never written
// here; fromPlace reads it anew.
QString toPlace(const DatabaseAlias& alias) {
  if (alias.isEmbedded()) return alias.database;
  const QString port = alias.port == DatabaseAlias().port ? QString() : '/' + QString::number(alias.port);
  return alias.host + port + ':' + alias.database;
}

struct Entry {
  QString group, name, text;  // without a text it is removed
};

// Gives what they were before.
QList<Entry> change(Settings& settings, const QList<Entry>& entries) {
  QList<Entry> before;
  for (const auto& [group, name, text] : entries) {
    before.append({group, name, settings.text(group, name)});
    text.isEmpty() ? settings.removeText(group, name) : settings.setText(group, name, text);
  }
  return before;
}

}  // namespace

std::optional<DatabaseAlias> findAlias(const QString& name) {
  const QString place = Settings().text(kAliases, listed(name));
  if (!place.isEmpty()) return fromPlace(place);
  // The default file stands in only for the single-user name, and only while no multi-user
  // database is stored. After switchSiteTo, that name therefore leads nowhere.
  if (listed(name).compare(kSingleUserAlias, Qt::CaseInsensitive) != 0 || findAlias(kMultiUserAlias)) return {};
  return DatabaseAlias{.database = Settings().text(kSystemKey, "DatabasePath") + "/morva.db"};
}

QStringList aliasNames() {
  QStringList names = Settings().names(kAliases);
  // It may have no entry and still be found through the default file, so it is added first and
  // goes again below if findAlias gives nothing.
  if (!names.contains(kSingleUserAlias, Qt::CaseInsensitive)) names += kSingleUserAlias;
  names.removeIf([](const QString& name) { return !findAlias(name); });
  return names;
}

// A name that was chosen wins even if it has no place, which siteDatabase then reports. Without
// one, multi-user comes before single-user.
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
  Settings().setText(kAliases, listed(name), toPlace(alias));
}

void switchSiteTo(const DatabaseAlias& server, const QHash<QString, QString>& further) {
  QList<Entry> entries;
  for (const auto& [name, text] : further.asKeyValueRange()) entries.append({kSystemKey, name, text});
  entries.append({{kAliases, kMultiUserAlias, toPlace(server)},
                  {kSystemKey, "DbAlias", kMultiUserAlias},
                  {kAliases, kSingleUserAlias, {}}});
  Settings settings;
  const QList<Entry> before = change(settings, entries);
  // Settings are written late, so a file that can't be written shows in the status only after
  // this.
  settings.sync();
  if (settings.status() == QSettings::NoError) return;
  change(settings, before);  // or the next write would bring them in after all
  throw SettingsError(QString("The settings file %1 can't be written.").arg(Settings::file()).toStdString());
}
