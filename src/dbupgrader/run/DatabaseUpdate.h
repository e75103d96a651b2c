#pragma once

#include <QCoreApplication>

#include "dbupgrader/run/UpdateContext.h"

// Which databases this computer knows, as far as that shows without asking a server.
struct KnownDatabases {
  std::optional<DatabaseAlias> singleUser, multiUser;
  QString singleUserName;

  static KnownDatabases find();
};

// One run, from the login to the saved logs. It has no windows and blocks its thread.
class DatabaseUpdate {
 public:
  enum class Result { Updated, Failed, Stopped };

  // For the multi-user kind, a site that is still embedded is migrated.
  DatabaseUpdate(UpdateOperator& watcher, bool isMultiUser,
                 const QString& folder = QCoreApplication::applicationDirPath());

  Result RunDatabaseUpdate();
  const QStringList& errors() const { return context_.errorList(); }
  // Why it failed, when others were at work on the site and it is as it was.
  QString inUse() const { return context_.isPartlyNew ? QString() : context_.inUse(); }

 private:
  void ConnectDatabases();
  void ProcessFileClick();
  void RunUpdateList(const QStringList& lines);
  bool readVersion();
  void askQuestions();
  void SaveMessageLogs();
  void WriteUpdateLog();

  UpdateContext context_;
  DatabaseAlias site_;
};

// Said when there is no database of the kind that was asked for, or of any kind.
QString missingAliasText(std::optional<bool> isMultiUser);
