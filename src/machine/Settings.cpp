#include "machine/Settings.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStandardPaths>

#include "machine/TRegistryKey.h"

namespace {

bool readJson(QIODevice& device, QSettings::SettingsMap& map) {
  const auto document = QJsonDocument::fromJson(device.readAll());
  const QJsonObject groups = document.object();
  for (auto group = groups.begin(); group != groups.end(); ++group) {
    const QJsonObject texts = group->toObject();
    for (auto text = texts.begin(); text != texts.end(); ++text)
      map[group.key() + '/' + text.key()] = text->toVariant().toString();
  }
  return document.isObject();
}

bool writeJson(QIODevice& device, const QSettings::SettingsMap& map) {
  QJsonObject groups;
  for (auto text = map.begin(); text != map.end(); ++text) {
    const auto end = text.key().lastIndexOf('/');
    QJsonObject group = groups[text.key().left(end)].toObject();
    group[text.key().mid(end + 1)] = text->toString();
    groups[text.key().left(end)] = group;
  }
  return device.write(QJsonDocument(groups).toJson()) > 0;
}

QSettings::Format json() {
  static const auto format = QSettings::registerFormat("json", readJson, writeJson);
  return format;
}

}  // namespace

QString Settings::file() {
  const QString given = qEnvironmentVariable("MORVA_SETTINGS");
  return given.isEmpty()
             ? QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Morva/settings.json"
             : QFileInfo(given).absoluteFilePath();
}

Settings::Settings() : QSettings(file(), json()) {
  if (status() != NoError)
    throw SettingsError(
        QString("The settings file %1 can't be read. Correct it, or move it away to start with new settings.")
            .arg(fileName())
            .toStdString());
  // Every program finds the database folder here, so there is always one.
  if (text(kSystemKey, "DatabasePath").isEmpty())
    setText(kSystemKey, "DatabasePath",
            QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Morva");
}

Settings::~Settings() {
  sync();
  const auto groupMayWrite = QFile::permissions(fileName()) & QFile::WriteGroup;
  QFile::setPermissions(fileName(), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | groupMayWrite);
}

QString Settings::text(const QString& group, const QString& name, const QString& whenMissing) {
  return value(spelt(group, name), whenMissing).toString();
}

void Settings::setText(const QString& group, const QString& name, const QString& text) {
  setValue(spelt(group, name), text);
}

void Settings::removeText(const QString& group, const QString& name) {
  remove(spelt(group, name));
}

QStringList Settings::names(const QString& group) {
  QStringList names;
  for (const QString& key : allKeys())
    if (key.startsWith(group + '/', Qt::CaseInsensitive) && !key.mid(group.size() + 1).contains('/'))
      names += key.mid(group.size() + 1);
  return names;
}

// As the file has it already, else as given.
QString Settings::spelt(const QString& group, const QString& name) {
  const QString key = group + '/' + name;
  for (const QString& known : allKeys())
    if (known.compare(key, Qt::CaseInsensitive) == 0) return known;
  return key;
}
