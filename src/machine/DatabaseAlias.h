#pragma once

#include <QString>

// Where a database is: an embedded file, or one on a server for the multi-user edition.
struct DatabaseAlias {
  enum class Engine { SQLite, Firebird };

  Engine engine = Engine::SQLite;
  QString database;  // the file, as the engine that opens it sees it
  QString host;      // empty: no server, the engine runs in this program
  int port = 3050;
  QString user = "SYSDBA";
  QString password;

  // Of an embedded file: the size of its blocks, given when it is made, and the memory for those in use.
  int blockSize = 4096;
  int bufferKilobytes = 2000;

  bool isEmbedded() const { return host.isEmpty(); }
};
