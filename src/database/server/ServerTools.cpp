/*
 * Runs Firebird's command line tools and makes sense of what they print. Each run goes through
 * runLoggedIn, which adds the alias's login to the options. The answer of gfix becomes a verdict
 * in ServerCheck::of, and creationOf picks one line out of the header that fbsvcmgr prints.
 */
#include "database/server/ServerTools.h"

#include <QFileInfo>
#include <QRegularExpression>

#include "database/engines/FirebirdDialect.h"
#include "machine/ServerPlace.h"

namespace {

ToolResult runLoggedIn(const QString& tool, const QStringList& arguments, const DatabaseAlias& login,
                       ToolOptions options) {
  // The Firebird tools read these two variables when no login is among their arguments. The
  // options are this function's own copy, so the password doesn't get into the caller's.
  options.environment["ISC_USER"] = login.user;
  options.environment["ISC_PASSWORD"] = login.password;
  return RunCaptured(tool, arguments, options);
}

// So that no name is taken for a switch, or for "stdout".
QString wholePath(const QString& file) {
  return QFileInfo(file).absoluteFilePath();
}

}  // namespace

ToolResult runGfix(const DatabaseAlias& database, const QStringList& switches, ToolOptions options) {
  return runLoggedIn("gfix", switches + QStringList{placeOf(database)}, database, std::move(options));
}

ToolResult runGbakBackup(const DatabaseAlias& database, const QString& backupFile, const QStringList& switches,
                         ToolOptions options) {
  const QStringList files{placeOf(database), wholePath(backupFile)};
  // With -garbage, gbak leaves old record versions alone instead of clearing them away while it
  // reads.
  return runLoggedIn("gbak", QStringList{"-backup", "-garbage"} + switches + files, database, std::move(options));
}

// Without shadows: a backup could have those written anywhere.
ToolResult runGbakCreate(const QString& backupFile, const DatabaseAlias& newDatabase, ToolOptions options) {
  // Unlike -replace, -create doesn't overwrite a database that exists.
  return runLoggedIn("gbak", {"-create", "-kill", wholePath(backupFile), placeOf(newDatabase)}, newDatabase,
                     std::move(options));
}

// gfix ends with 0 when it has counted errors, and with 1 when the damage keeps it from getting that far.
ServerCheck ServerCheck::of(const ToolResult& gfix) {
  // "errors : 0" doesn't match, as the first digit must be 1 to 9; "errors : 10" does.
  static const QRegularExpression counted(R"(errors\s*:\s*[1-9])");
  // The order counts. While others are connected gfix can't check, so this comes before any
  // verdict on the content, and the exit code is asked last because it is 0 for counted errors
  // too.
  if (gfix.output.contains("secondary server attachments")) return {Verdict::InUse, gfix.output};
  if (gfix.output.contains(counted) || FirebirdDialect::tellsOfDamage(gfix.output))
    return {Verdict::Damaged, gfix.output};
  return {gfix.succeeded() ? Verdict::Sound : Verdict::NotChecked, gfix.output};
}

ServerCheck checkServerDatabase(const DatabaseAlias& database, ToolOptions options) {
  return ServerCheck::of(runGfix(database, {"-v", "-full"}, std::move(options)));
}

QString creationOf(const DatabaseAlias& database, ToolOptions options) {
  static const QRegularExpression date(R"(Creation date\s+(.*\S))");
  // Host "db1" and port 3050 give "db1/3050:service_mgr", which addresses the server and no
  // database.
  const QString services = QString("%1/%2:service_mgr").arg(database.host).arg(database.port);
  const QString header =
      runLoggedIn("fbsvcmgr", {services, "action_db_stats", "dbname", database.database, "sts_hdr_pages"}, database,
                  std::move(options))
          .output;
  // Without a match captured(1) is empty, so an unreadable header and one in full shutdown give
  // the same answer.
  return header.contains("full shutdown") ? QString() : date.match(header).captured(1);
}
