/*
 * Trace lines go into a short list in memory and, once a listener is set, out by UDP; an error is
 * written to the log file together with that list and the machine's state. traceMutex guards the
 * list and the listener, fileMutex the file. LogError() takes them one after the other, never both
 * at once, so tracing doesn't wait for the log file.
 */
#include "reportlib/Logger.h"

#include <pwd.h>
#include <sys/sysinfo.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QHostInfo>
#include <QMutex>
#include <QSettings>
#include <QUdpSocket>

#include "machine/files/Folders.h"
#include "machine/files/WholeFile.h"

namespace {

constexpr int kRememberedTraces = 19, kLongestLine = 255;

QMutex traceMutex, fileMutex;
QStringList traces;
QHostAddress listener;
quint16 listenerPort = 0;

QString now() {
  return QDateTime::currentDateTime().toString("dd/MM/yyyy HH:mm:ss:zzz");
}

void listenAt(const QHostAddress& address, quint16 port) {
  const QMutexLocker lock(&traceMutex);
  listener = address;
  listenerPort = port;
}

// The caller must hold traceMutex, as the listener is read here. A new socket for each line lets
// any thread send.
void SendUDPMessage(const QString& trace) {
  QUdpSocket().writeDatagram((now() + " - " + trace).toUtf8(), listener, listenerPort);
}

// A day has 86,400 seconds: an uptime of 90,061 gives 1 day and 01:01:01.
QString UpTimeInfo(const struct sysinfo& machine) {
  return QString("Up Time = %1 days ").arg(machine.uptime / 86400) +
         QTime(0, 0).addSecs(int(machine.uptime % 86400)).toString("HH:mm:ss");
}

QString MemInfo(const struct sysinfo& machine) {
  // The kernel counts memory in units of mem_unit bytes. The product is made in 64 bits, as it
  // could overflow where long has 32.
  return QString("Memory = %1 MB (%2 KB free)")
      .arg(quint64(machine.totalram) * machine.mem_unit / 1024 / 1024)
      .arg(quint64(machine.freeram) * machine.mem_unit / 1024);
}

QString LogginInfo() {
  const passwd* user = getpwuid(getuid());
  return "Logged User = " + (user ? QString::fromLocal8Bit(user->pw_name) : QString::number(getuid()));
}

QStringList circumstances(const QString& stamp) {
  QStringList lines{"", "///////// Start of Last procedure List /////////"};
  const QMutexLocker lock(&traceMutex);
  // Newest first. The stamp is the error's, not the time of the trace.
  for (auto trace = traces.crbegin(); trace != traces.crend(); ++trace) lines += "[ " + stamp + " ]  -- " + *trace;
  struct sysinfo machine {};
  sysinfo(&machine);
  return lines << "///////// End of Last procedure List /////////"
               << "" << UpTimeInfo(machine) << MemInfo(machine) << LogginInfo();
}

// A log that can't be written is no reason for another error.
void append(const QByteArray& entry, int lineLimit) {
  const QMutexLocker lock(&fileMutex);
  QFile log(dataFile(DataFolder::Itself, "client_info.log"));
  if (!log.open(QFile::ReadWrite | QFile::Append) || log.write(entry) < 0 || !log.seek(0)) return;
  const QByteArray all = log.readAll();
  qsizetype start = 0;
  // Finds where the lines to keep begin: with 50,010 line ends and a limit of 50,000, `start`
  // moves past the first ten.
  for (qsizetype excess = all.count('\n') - lineLimit; excess > 0; --excess) start = all.indexOf('\n', start) + 1;
  WholeFile shortened(log.fileName());
  if (start > 0 && shortened.open(QFile::WriteOnly) && shortened.write(all.mid(start)) >= 0) shortened.commit();
}

}  // namespace

void TurnOnUDP() {
  // Sending is off until the settings ask for it, and also while a name is being looked up.
  listenAt({}, 0);
  const QSettings setup(dataFile(DataFolder::Itself, "SetupTrace.log"), QSettings::IniFormat);
  if (!setup.value("Setup/Active").toBool()) return;
  const QString own = QHostInfo::localHostName().toUpper(), host = setup.value("Setup/Computer Name", own).toString();
  const auto port = quint16(setup.value("Setup/Port", 8090).toUInt());
  if (host.toUpper() == own) return listenAt(QHostAddress::LocalHost, port);
  if (const QHostAddress address(host); !address.isNull()) return listenAt(address, port);
  // The answer comes later, through the event loop. A failed lookup has no addresses, and the null
  // one taken instead leaves sending off.
  QHostInfo::lookupHost(host, qApp, [port](const QHostInfo& found) { listenAt(found.addresses().value(0), port); });
}

void SaveToFuncList(const QString& trace) {
  const QMutexLocker lock(&traceMutex);
  if (!listener.isNull()) SendUDPMessage(trace);
  if (traces.size() == kRememberedTraces) traces.removeFirst();
  traces += trace;
}

QString LogError(const QString& procedure, const QString& text, int lineLimit) {
  const QString stamp = now() + QString::asprintf(" - 0x%08X", unsigned(gettid()));
  // simplified() turns line breaks in the text into spaces, so the error stays one line of the
  // log.
  const QString line = "[ " + stamp + " ]  -- " + (procedure.isEmpty() ? "" : procedure + " -- ") + text.simplified();
  QByteArray entry;
  for (const QString& each : QStringList{line} + circumstances(stamp))
    entry += each.left(kLongestLine).toUtf8() + "\r\n";
  append(entry, lineLimit);
  return line.left(kLongestLine);
}
