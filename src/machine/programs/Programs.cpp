/*
 * Starts programs that outlive this one, and keeps track of them by process id and start time.
 * startProgram() adds to a list shared under a mutex; startedPrograms() drops what has ended
 * before it answers, and both the running check and endStartedPrograms() go through it. The rest
 * stands apart from the list: tying a child to this program, searching /proc, and giving the
 * version.
 */
#include "machine/programs/Programs.h"

#include <sys/prctl.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QMutex>
#include <QProcess>
#include <QStandardPaths>
#include <QVersionNumber>
#include <csignal>

namespace {

// An id is given out again; together with the moment of the start it names one process. Empty when that has ended.
QByteArray startOf(qint64 process) {
  constexpr int kState = 0, kStartTime = 19;  // behind the name in brackets
  QFile file(QString("/proc/%1/stat").arg(process));
  const QByteArray line = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
  // The name may hold spaces and brackets itself, so fields are counted from the last bracket. The
  // start time is field 22 of the line and the state field 3, hence 19 and 0.
  const QByteArrayList fields = line.mid(line.lastIndexOf(')') + 2).split(' ');
  // "Z" is a process that has ended but that its parent hasn't collected yet. If the file is gone,
  // value() gives an empty array.
  return fields.value(kState) == "Z" ? QByteArray() : fields.value(kStartTime);
}

struct Started {
  QString name;
  qint64 process;
  QByteArray start;
  // An empty start means that the program had ended before it was noted. Without this test it
  // would equal the empty answer for a missing process and seem to run on.
  bool hasEnded() const { return start.isEmpty() || startOf(process) != start; }
};
QList<Started> started;
QMutex startedMutex;

}  // namespace

std::optional<QString> startProgram(const QString& name, const QStringList& arguments) {
  const QString beside = QDir(QCoreApplication::applicationDirPath()).filePath(name);
  QProcess process;
  process.setProgram(QFileInfo(beside).isExecutable() ? beside : QStandardPaths::findExecutable(name));
  process.setArguments(arguments);
  if (process.program().isEmpty()) return QString("There is no program %1").arg(beside);
  qint64 id = 0;
  if (!process.startDetached(&id)) return process.errorString();
  const QMutexLocker lock(&startedMutex);
  started += Started{name, id, startOf(id)};
  return std::nullopt;
}

void endWithThisProgram(QProcess& process) {
  // This runs in the child before the program starts, so the parent's id is taken beforehand.
  // Linux sends the signal when the thread that started the child ends, even if the process lives
  // on.
  process.setChildProcessModifier([parent = getpid()] {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // The parent may have ended before prctl() took hold, and then no signal comes. The child has
    // another parent by now, which shows it.
    if (getppid() != parent) _exit(1);
  });
}

QList<qint64> startedPrograms(const QString& name) {
  const QMutexLocker lock(&startedMutex);
  started.removeIf([](const Started& one) { return one.hasEnded(); });
  QList<qint64> ids;
  for (const Started& one : started)
    if (one.name == name) ids += one.process;
  return ids;
}

bool isStartedProgramRunning(const QString& name) {
  return !startedPrograms(name).isEmpty();
}

void endStartedPrograms(const QString& name) {
  for (const qint64 id : startedPrograms(name)) kill(pid_t(id), SIGTERM);
}

bool hasProgram(const QString& name) {
  return QFileInfo(QDir(QCoreApplication::applicationDirPath()).filePath(name)).isExecutable();
}

bool IsProcessRunning(const QString& program) {
  const QDir processes("/proc");
  for (const QString& id : processes.entryList({"[0-9]*"}, QDir::Dirs)) {
    // The link can't be read for many processes of other users; the path is empty then. A program
    // can be given by its whole path or by its file name alone.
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
  // Missing parts count as 0: "2.5.1" gives 02, 05, 01 and 00, which FormatProgramVersion() shows
  // as "R02.05.01 Build 00".
  for (int i = 0; i < 4; ++i) parts += QString("%1").arg(version.segmentAt(i), 2, 10, QChar('0'));
  return parts;
}

QString FormatProgramVersion() {
  const QStringList version = ReadProgramVersion();
  return QString("R%1 Build %2").arg(version.first(3).join('.'), version.last());
}
