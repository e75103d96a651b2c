#include "machine/Settings.h"

#include <unistd.h>

#include <QDir>
#include <QJsonDocument>
#include <QJsonObject>
#include <QStandardPaths>
#include <tuple>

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
  // On a full disk QSettings would put what fitted in the old file's place.
  const QByteArray text = QJsonDocument(groups).toJson();
  auto* file = qobject_cast<QFileDevice*>(&device);
  return device.write(text) == text.size() && (!file || file->flush());
}

QSettings::Format json() {
  static const auto format = QSettings::registerFormat("json", readJson, writeJson);
  return format;
}

[[noreturn]] void refuse(const QString& why) {
  throw SettingsError(
      QString("The settings file %1 can't be read: %2.\n\nCorrect it, or move it away to start with new settings.")
          .arg(Settings::file(), why)
          .toStdString());
}

// What isn't a text in a group would not be used, and be gone at the next writing.
void checkEntries(const QJsonObject& groups) {
  for (auto group = groups.begin(); group != groups.end(); ++group) {
    if (!group->isObject()) refuse(QString(R"(the entry "%1" stands outside its group)").arg(group.key()));
    const QJsonObject texts = group->toObject();
    for (auto text = texts.begin(); text != texts.end(); ++text)
      if (text->isObject() || text->isArray())
        refuse(QString(R"(the entry "%1" of the group "%2" is no text)").arg(text.key(), group.key()));
  }
}

// Before QSettings sees the file: that tells a fault only once, and then writes over it.
QString checkedFile() {
  QFile file(Settings::file());
  if (!file.exists()) return file.fileName();
  if (!file.open(QFile::ReadOnly)) refuse(file.errorString());
  const QByteArray text = file.readAll();
  if (text.isEmpty()) return file.fileName();
  QJsonParseError fault;
  const auto document = QJsonDocument::fromJson(text, &fault);
  if (fault.error != QJsonParseError::NoError)
    refuse(QString("%1 in line %2")
               .arg(fault.errorString())
               .arg(text.left(std::max(0, fault.offset - 1)).count('\n') + 1));
  if (!document.isObject()) refuse("it holds no groups");
  checkEntries(document.object());
  return file.fileName();
}

bool isReadOnly(const QFileInfo& file) {
  return file.exists() && !file.permission(QFile::WriteOwner);
}

constexpr auto kDatabasePath = "DatabasePath";

}  // namespace

QString Settings::file() {
  const QString given = qEnvironmentVariable("MORVA_SETTINGS");
  return given.isEmpty()
             ? QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Morva/settings.json"
             : QFileInfo(given).absoluteFilePath();
}

Settings::Settings() : QSettings(checkedFile(), json()), before_(fileName()) {
  before_.stat();
  if (value(spelt(kSystemKey, kDatabasePath)).toString().isEmpty() && canBeChanged())
    setText(kSystemKey, kDatabasePath, text(kSystemKey, kDatabasePath));
}

Settings::~Settings() {
  sync();
  const QFileInfo now(fileName());
  if (isReadOnly(now)) return;
  // What an administrator writes anew would be his, and closed to the site's account. That may have put a link here.
  if (before_.exists() && now.ownerId() != before_.ownerId())
    std::ignore = ::lchown(qPrintable(fileName()), before_.ownerId(), before_.groupId());
  const auto groupMayWrite = QFile::permissions(fileName()) & QFile::WriteGroup;
  QFile::setPermissions(fileName(), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | groupMayWrite);
}

// The file is written anew beside itself, so the folder counts too.
bool Settings::canBeChanged() const {
  const QFileInfo file(fileName());
  return !isReadOnly(file) && isWritable() && QFileInfo(file.path()).isWritable();
}

void Settings::beforeChange(const QString& name) const {
  if (!canBeChanged())
    throw SettingsError(QString("The setting %1 can't be stored: the settings file %2 is read-only.")
                            .arg(name, fileName())
                            .toStdString());
}

QString Settings::text(const QString& group, const QString& name, const QString& whenMissing) {
  const QString text = value(spelt(group, name), whenMissing).toString();
  // Every program finds the database folder here, so there is always one.
  if (text.isEmpty() && (group + name).compare(kSystemKey + kDatabasePath, Qt::CaseInsensitive) == 0)
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Morva";
  return text;
}

void Settings::setText(const QString& group, const QString& name, const QString& text) {
  if (value(spelt(group, name)) == text) return;
  beforeChange(name);
  setValue(spelt(group, name), text);
}

void Settings::removeText(const QString& group, const QString& name) {
  if (!contains(spelt(group, name))) return;
  beforeChange(name);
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
