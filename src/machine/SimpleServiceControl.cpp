#include "machine/SimpleServiceControl.h"

#include <QFile>
#include <QProcess>

namespace {

struct Captured {
  int exitCode = 0;
  QString output;
};

Captured systemctl(const QStringList& arguments) {
  QProcess tool;
  tool.setProcessChannelMode(QProcess::MergedChannels);
  tool.start("systemctl", QStringList{"--no-ask-password", "--quiet"} + arguments);
  if (!tool.waitForFinished(-1) || tool.exitStatus() != QProcess::NormalExit) return {-1, tool.errorString()};
  return {tool.exitCode(), QString::fromLocal8Bit(tool.readAll())};
}

void require(const QString& step, const QStringList& arguments) {
  if (const Captured answer = systemctl(arguments); answer.exitCode != 0)
    throw SimpleServiceControl::SSC_Exception(step, answer.exitCode, answer.output);
}

}  // namespace

SimpleServiceControl::SSC_Exception::SSC_Exception(const QString& step, int code, const QString& reason)
    : std::runtime_error(QString("%1 - ErrorCode = %2\n%3").arg(step).arg(code).arg(reason).trimmed().toStdString()) {}

bool SimpleServiceControl::isRunning() const {
  return systemctl({"is-active", name_}).exitCode == 0;
}

void SimpleServiceControl::Start() const {
  require("In StartService", {"start", name_});
}

void SimpleServiceControl::Stop() const {
  require("In ControlService", {"stop", name_});
}

void SimpleServiceControl::Delete() const {
  const Captured place = systemctl({"show", "--property=FragmentPath", "--value", name_});
  QFile file(place.output.trimmed());
  // A file of another name is another service's, for which this is only a second name.
  if (place.exitCode != 0 || !file.fileName().endsWith('/' + name_ + ".service")) return;
  Stop();
  require("In DeleteService", {"disable", name_});
  if (file.exists() && !file.remove())
    throw SSC_Exception("In DeleteService", file.error(), file.fileName() + ": " + file.errorString());
  require("In DeleteService", {"daemon-reload"});
}
