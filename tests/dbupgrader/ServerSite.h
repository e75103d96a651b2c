#pragma once

#include "dbupgrader/OldSite.h"
#include "support/TestServer.h"

// The site of version 2.5, and a server that its settings name.
class ServerSite : public OldSite {
 protected:
  explicit ServerSite(const QString& password = ReadMasterPassword()) : server(password) {
    TRegistryKey().Write("ServerName", QString("%1/%2").arg(target.host).arg(target.port));
    TRegistryKey().Write("ServerDatabasePath", server.folder());
    write("umScript.txt", "");
  }

  Result updateMultiUser(const QString& files = {}) {
    watcher.lines.clear();
    DatabaseUpdate run(watcher, true, files.isEmpty() ? folder.path() : files);
    const Result result = run.RunDatabaseUpdate();
    errors = run.errors().mid(3).join('\n').toStdString();
    return result;
  }

  // The run gets no further than this line of its log.
  void cutShortAt(const QString& last) {
    struct Cut {};
    watcher.onLine = [last](const QString& line) {
      if (line.startsWith(last)) throw Cut();
    };
    EXPECT_THROW(updateMultiUser(), Cut) << qPrintable(last) << errors;
    watcher.onLine = [](const QString&) {};
  }

  TestServer server;
  const DatabaseAlias target = server.aliasOf("Morva.gdb");
};
