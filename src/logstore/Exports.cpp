// The library's functions. They all work on its one logger, which is closed when the library is unloaded.

#include <QSysInfo>

#include "base/Export.h"
#include "logstore/TLogger.h"
#include "machine/programs/InstanceLock.h"

namespace {

constexpr size_t kMachineNameBytes = 16;  // with its zero; all that callers make room for

TLogger logger;

}  // namespace

MORVA_EXPORT bool OpenForWriting(const char* file, qint32 maxLines, qint32 lineLength, const char* textFile) {
  return logger.OpenForWriting(QFile::decodeName(file), maxLines, lineLength, QFile::decodeName(textFile));
}

MORVA_EXPORT bool OpenForReading(const char* file) {
  return logger.OpenForReading(QFile::decodeName(file));
}

MORVA_EXPORT void Close() {
  logger.Close();
}

MORVA_EXPORT qint32 GetLogLineLength() {
  return logger.GetLogLineLength();
}

MORVA_EXPORT qint32 GetTotalLogLines() {
  return logger.GetTotalLogLines();
}

MORVA_EXPORT void GetLogLine(qint32 index, char* buffer, qint32 length) {
  logger.ReadLine(index, buffer, length);
}

MORVA_EXPORT void LogMessage(const char* message) {
  logger.LogMessage(message);
}

MORVA_EXPORT void GetMachineName(char* buffer) {
  const QByteArray name = QSysInfo::machineHostName().toLocal8Bit().left(kMachineNameBytes - 1);
  qstrcpy(buffer, name.constData());
}

MORVA_EXPORT bool ProcRunning(const char* name) {
  return InstanceLock::isTaken(QString::fromLocal8Bit(name));
}
