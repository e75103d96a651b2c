#pragma once

#include "machine/DatabaseAlias.h"
#include "machine/programs/RunCaptured.h"

// The tools of the database server. The alias's login goes into their environment, never onto the command line. All of
// this takes long, and throws ToolError when a tool isn't installed.

ToolResult runGfix(const DatabaseAlias& database, const QStringList& switches, ToolOptions options = {});

// The exit code alone tells whether these worked: half a backup leaves a database file too. An alias without a host is
// a local file.
ToolResult runGbakBackup(const DatabaseAlias& database, const QString& backupFile, const QStringList& switches = {},
                         ToolOptions options = {});
ToolResult runGbakCreate(const QString& backupFile, const DatabaseAlias& newDatabase, ToolOptions options = {});

// What gfix makes of a database when it reads every page. That needs the database alone: close your own connections.
struct ServerCheck {
  enum class Verdict {
    Sound,  // though there may be warnings
    Damaged,
    InUse,
    NotChecked,  // for a reason that says nothing of the database: a refused login, no server, no such file
  };

  Verdict verdict = Verdict::NotChecked;
  QString output;

  static ServerCheck of(const ToolResult& gfix);
};
ServerCheck checkServerDatabase(const DatabaseAlias& database, ToolOptions options = {});

// When the file was made, which tells a restored database from the one before. The server reads it without a connection
// to the database, which would keep that from being restored. Empty while it can't be read or is shut down.
QString creationOf(const DatabaseAlias& database, ToolOptions options = {});
