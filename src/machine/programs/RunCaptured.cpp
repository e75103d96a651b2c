#include "machine/programs/RunCaptured.h"

#include <QProcess>
#include <QScopeGuard>

#include "machine/programs/Programs.h"

namespace {

constexpr int kGlance = 100;  // milliseconds

// Names and passwords go out in UTF-8, and answers are read as English. Without a locale, as under a service,
// Firebird's tools would refuse a password outside ASCII.
QProcessEnvironment environmentWith(const QHash<QString, QString>& further) {
  auto environment = QProcessEnvironment::systemEnvironment();
  environment.insert("LC_ALL", "C.UTF-8");
  for (const auto& [name, value] : further.asKeyValueRange()) environment.insert(name, value);
  return environment;
}

}  // namespace

ToolResult RunCaptured(const QString& tool, const QStringList& arguments, const ToolOptions& options) {
  QProcess process;
  process.setProcessEnvironment(environmentWith(options.environment));
  process.setProcessChannelMode(QProcess::MergedChannels);
  endWithThisProgram(process);
  process.start(tool, arguments);
  if (!process.waitForStarted(-1))
    throw ToolError(QString("Cannot run %1 %2.\nPlease call support ...").arg(tool, arguments.join(' ')));
  process.write(options.input);
  process.closeWriteChannel();

  const auto end = qScopeGuard([&] {
    process.kill();
    process.waitForFinished(-1);
  });
  while (process.state() != QProcess::NotRunning && !process.waitForFinished(kGlance))
    if (options.meanwhile) options.meanwhile();
  return {process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1,
          QString::fromLocal8Bit(process.readAll()).trimmed()};
}
