#include "dbupgrader/run/UpdateContext.h"

#include "machine/ServerPlace.h"
#include "machine/secrets/MasterPwd.h"

namespace {

using Gauge = UpdateOperator::Gauge;

std::optional<QString> askStorablePassword(UpdateOperator& watcher, QString whyAgain) {
  for (;;) {
    const auto password = watcher.askMasterPassword(whyAgain);
    if (!password) return {};
    whyAgain = whyNotKept(*password);
    if (whyAgain.isEmpty()) return password;
  }
}

}  // namespace

UpdateContext::UpdateContext(UpdateOperator& watcher, const QString& folder)
    : machineName(computerName()), watcher_(watcher), folder_(folder) {}

void UpdateContext::ShowStatus(const QString& text) {
  log_ += text;
  watcher_.showStatus(text);
}

void UpdateContext::AddLogLine(const QString& text, LineKind kind) {
  if (kind == LineKind::Header) {
    for (QStringList* list : {&progressList_, &errorList_}) *list << text << QString(29, '*');
    return;
  }
  ShowStatus(text);
  if (kind == LineKind::Error && errorCount_++ == 0)
    errorList_ += "Please Contact the Calvermond Support desk regarding these errors.";
  (kind == LineKind::Error ? errorList_ : progressList_) += text;
}

bool UpdateContext::attempt(const QString& errorPrefix, const std::function<void()>& step) try {
  step();
  return true;
} catch (const std::exception& error) {
  errorLine(errorPrefix + QString::fromUtf8(error.what()));
  return false;
}

void UpdateContext::refuseInUse(const QString& why) {
  inUse_ = why;
  throw UpdateError(why);
}

void UpdateContext::showStep(qint64 done, qint64 total) {
  stopIfAsked();
  watcher_.showProgress(Gauge::Step, done, total);
}

void UpdateContext::showRecords(qint64 done, qint64 total) {
  constexpr qint64 kFewRows = 1000;  // for which the gauge would only flicker
  if (total > 0) stopIfAsked();
  if (total == 0 || total > kFewRows) watcher_.showProgress(Gauge::Records, done, total);
}

void UpdateContext::showOverall(int percent) {
  watcher_.showProgress(Gauge::Overall, percent * overallShare / 100, 100);
}

void UpdateContext::stopIfAsked() {
  if (watcher_.wantsToStop()) throw UpdateStopped();
}

DatabaseAlias UpdateContext::logIn(DatabaseAlias server, const std::function<void(const DatabaseAlias&)>& connect) {
  const QString stored = ReadMasterPassword();
  QStringList known{stored, DefaultMasterPassword()};
  known.removeAll(QString());
  known.removeDuplicates();
  server.password = known.isEmpty() ? QString() : known.takeFirst();
  for (QString whyAgain;;) {
    try {
      connect(server);
      break;
    } catch (const std::exception& error) {
      if (!isRefusedLogin(error)) throw;
      if (!known.isEmpty()) {
        server.password = known.takeFirst();
        continue;
      }
      const auto typed = askStorablePassword(watcher_, whyAgain);
      if (!typed) throw;
      server.password = *typed;
      whyAgain = "The server refused this password.";
    }
  }
  if (server.password != stored) WriteMasterPassword(server.password);
  return server;
}
