#pragma once

#include <QStringList>
#include <functional>
#include <stdexcept>

#include "dbupgrader/run/UpdateFiles.h"
#include "dbupgrader/run/UpdateOperator.h"
#include "machine/DatabaseAlias.h"

// A failure that isn't the database's.
struct UpdateError : std::runtime_error {
  explicit UpdateError(const QString& message) : std::runtime_error(message.toStdString()) {}
};

// Leaves a run that is to stop. It is no std::exception, so that no step takes it for a failure of its own.
struct UpdateStopped {};

// What every step of a run has at hand: the logs, the gauges, the login, and what was read and asked at the start.
class UpdateContext {
 public:
  enum class LineKind { Header, Progress, Error };

  // The folder is where KDBUD.TXT, Mapping.ini and umScript.txt are.
  UpdateContext(UpdateOperator& watcher, const QString& folder);

  void ShowStatus(const QString& text);  // a line of the update log
  // Progress and error lines are in the update log too. After an error line no version is recorded.
  void AddLogLine(const QString& text, LineKind kind);
  void progressLine(const QString& text) { AddLogLine(text, LineKind::Progress); }
  void errorLine(const QString& text) { AddLogLine(text, LineKind::Error); }
  bool hasErrors() const { return errorCount_ > 0; }

  // Runs a step. What it throws becomes an error line behind the prefix, and gives false.
  bool attempt(const QString& errorPrefix, const std::function<void()>& step);

  // For a step that finds others at work on the site. Once they have ended, the same run succeeds.
  [[noreturn]] void refuseInUse(const QString& why);
  const QString& inUse() const { return inUse_; }  // that reason; empty: it was free

  // As often as you like. The first two also stop the run when that is asked for.
  void showStep(qint64 done, qint64 total);
  void showRecords(qint64 done, qint64 total);  // a total of 0 hides this gauge
  void showOverall(int percent);
  void stopIfAsked();
  int overallShare = 100;  // of that gauge, in percent: less while a whole update is one step of the run

  // Gives `connect` the server's alias with the stored master password, the default one, and then what the operator
  // types, for as long as it throws a refused login. Returns the alias that worked, whose password is then stored.
  // Any other failure passes, and so does the refusal when he gives up.
  DatabaseAlias logIn(DatabaseAlias server, const std::function<void(const DatabaseAlias&)>& connect);

  QString shippedFile(const QString& name) const { return folder_ + '/' + name; }
  UpdateOperator& watcher() { return watcher_; }

  const QStringList& log() const { return log_; }
  const QStringList& progressList() const { return progressList_; }
  const QStringList& errorList() const { return errorList_; }

  // Known before the first step.
  QString machineName;        // in small letters
  double currentVersion = 0;  // before the update
  bool isMultiUser = false;   // the kind that the site is to have
  UpdateList updates;
  Mapping mapping;
  std::optional<CardChoice> cardChoice;
  bool flushesImages = false;

  bool isPartlyNew = false;  // a server's database, which can't be taken back

 private:
  UpdateOperator& watcher_;
  const QString folder_;
  QStringList log_, progressList_, errorList_;
  int errorCount_ = 0;
  QString inUse_;
};
