#pragma once

#include <QScopeGuard>

#include "dbupgrader/OldSite.h"
#include "machine/files/Folders.h"
#include "support/TestServer.h"

// An update has its server wait for the disk at every step, which makes a test several times as long and shows nothing.
inline TestServer serverInMemory(const QString& password) {
  constexpr double kRoom = 2e9;  // for all tests that run side by side
  const auto back = qScopeGuard([usual = QDir::tempPath()] { qputenv("TMPDIR", usual.toUtf8()); });
  if (GetDiskFreeBytes("/dev/shm") > kRoom && QFileInfo("/dev/shm").isWritable()) qputenv("TMPDIR", "/dev/shm");
  return TestServer(password);
}

// The site of version 2.5, and a server that its settings name.
class ServerSite : public OldSite {
 protected:
  explicit ServerSite(const QString& password = ReadMasterPassword()) : server(serverInMemory(password)) {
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
