/*
 * Keeps a short list of archives in one settings text, separated by commas. Adding reads the list,
 * changes it and writes all of it back, so the quoting of the writer has to match the pattern of
 * the reader.
 */
#include "backupkeeper/jobs/queue/RecentBackups.h"

#include <QRegularExpression>

#include "machine/Settings.h"
#include "machine/TRegistryKey.h"

namespace {

const QString RecentFullBackupFileList = "RecentFullBackupFileList";
constexpr int kMaximumBackupFiles = 3;

QString quotedIfNeeded(QString entry) {
  static const QRegularExpression needsQuotes("[ ,\"]");
  return entry.contains(needsQuotes) ? '"' + entry.replace('"', "\"\"") + '"' : entry;
}

}  // namespace

QStringList recentFullBackups() {
  // Doubled quotes stay inside a quoted entry: "a ""b"", c.zip",d.zip gives a "b", c.zip and then
  // d.zip.
  static const QRegularExpression entry(R"re("((?:[^"]|"")*)"|([^,]+))re");
  const QString list = Settings().text(kSystemKey, RecentFullBackupFileList);
  QStringList archives;
  for (const QRegularExpressionMatch& found : entry.globalMatch(list))
    archives += found.hasCaptured(2) ? found.captured(2) : found.captured(1).replace("\"\"", "\"");
  archives.removeAll(QString());
  return archives;
}

void addRecentFullBackup(const QString& archive) {
  QStringList archives = recentFullBackups();
  // An archive that is added again moves to the newest end.
  archives.removeAll(archive);
  archives += archive;
  while (archives.size() > kMaximumBackupFiles) archives.removeFirst();
  for (QString& entry : archives) entry = quotedIfNeeded(entry);
  Settings().setText(kSystemKey, RecentFullBackupFileList, archives.join(','));
}
