#include "machine/Programs.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <QVersionNumber>

std::optional<QString> startProgram(const QString& name, const QStringList& arguments) {
  const QString beside = QDir(QCoreApplication::applicationDirPath()).filePath(name);
  QProcess process;
  process.setProgram(QFileInfo(beside).isExecutable() ? beside : QStandardPaths::findExecutable(name));
  process.setArguments(arguments);
  if (process.program().isEmpty()) return QString("There is no program %1").arg(beside);
  return process.startDetached() ? std::nullopt : std::optional(process.errorString());
}

bool hasProgram(const QString& name) {
  return QFileInfo(QDir(QCoreApplication::applicationDirPath()).filePath(name)).isExecutable();
}

bool IsProcessRunning(const QString& program) {
  const QDir processes("/proc");
  for (const QString& id : processes.entryList({"[0-9]*"}, QDir::Dirs)) {
    const QString path = QFile::symLinkTarget(processes.filePath(id + "/exe"));
    if (path.compare(program, Qt::CaseInsensitive) == 0 ||
        path.section('/', -1).compare(program, Qt::CaseInsensitive) == 0)
      return true;
  }
  return false;
}

QStringList ReadProgramVersion() {
  const auto version = QVersionNumber::fromString(MORVA_VERSION);
  QStringList parts;
  for (int i = 0; i < 4; ++i) parts += QString("%1").arg(version.segmentAt(i), 2, 10, QChar('0'));
  return parts;
}

QString FormatProgramVersion() {
  const QStringList version = ReadProgramVersion();
  return QString("R%1 Build %2").arg(version.first(3).join('.'), version.last());
}
