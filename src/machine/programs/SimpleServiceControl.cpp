/*
 * Works one systemd unit by running systemctl and judging each step by its exit code. Steps that
 * must succeed go through require(), which throws with systemctl's own text; questions look at the
 * result themselves.
 */
#include "machine/programs/SimpleServiceControl.h"

#include <QFile>

#include "machine/programs/RunCaptured.h"

namespace {

// A systemctl that can't be started counts as a failed answer, with the exit code -1 that
// ToolResult starts with. So isRunning() says false and Delete() returns quietly, while Start()
// and Stop() throw.
ToolResult systemctl(const QStringList& arguments) try {
  return RunCaptured("systemctl", QStringList{"--no-ask-password", "--quiet"} + arguments);
} catch (const ToolError& error) {
  return {.output = QString::fromUtf8(error.what())};
}

void require(const QString& step, const QStringList& arguments) {
  if (const ToolResult answer = systemctl(arguments); !answer.succeeded())
    throw SimpleServiceControl::SSC_Exception(step, answer.exitCode, answer.output);
}

}  // namespace

SimpleServiceControl::SSC_Exception::SSC_Exception(const QString& step, int code, const QString& reason)
    : std::runtime_error(QString("%1 - ErrorCode = %2\n%3").arg(step).arg(code).arg(reason).trimmed().toStdString()) {}

bool SimpleServiceControl::isRunning() const {
  return systemctl({"is-active", name_}).succeeded();
}

void SimpleServiceControl::Start() const {
  require("In StartService", {"start", name_});
}

void SimpleServiceControl::Stop() const {
  require("In ControlService", {"stop", name_});
}

void SimpleServiceControl::Delete() const {
  const ToolResult place = systemctl({"show", "--property=FragmentPath", "--value", name_});
  // For a unit that systemd doesn't know, the path is empty, which fails the test on the name
  // below.
  QFile file(place.output.trimmed());
  // A file of another name is another service's, for which this is only a second name.
  if (!place.succeeded() || !file.fileName().endsWith('/' + name_ + ".service")) return;
  Stop();
  // Before the file goes, because systemctl looks the unit up by it.
  require("In DeleteService", {"disable", name_});
  if (file.exists() && !file.remove())
    throw SSC_Exception("In DeleteService", file.error(), file.fileName() + ": " + file.errorString());
  // Else systemd would keep the removed unit in memory.
  require("In DeleteService", {"daemon-reload"});
}
