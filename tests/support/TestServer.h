#pragma once

#include <QProcess>
#include <QTemporaryDir>

#include "machine/secrets/MasterPwd.h"
#include "support/TestDatabase.h"

// A Firebird server of its own for one test, on a free port of this computer, with a new site on it. It ends with the
// test, and also when the thread that started it dies. Whatever keeps it from starting is thrown.
class TestServer {
 public:
  // With the master password it also lets in whoever finds it through the settings.
  explicit TestServer(const QString& password = ReadMasterPassword());
  ~TestServer();

  const DatabaseAlias& alias() const { return alias_; }
  QString folder() const { return folder_.path(); }  // where it can make further databases
  DatabaseAlias aliasOf(const QString& file) const;  // of one there, which needn't exist

  void pause();  // connections stay open, and nothing answers
  void resume();
  void stop();   // as by a crash
  void start();  // again, on the same port

  qint64 processId() const { return server_.processId(); }

 private:
  // Bound but not listening: the server can take it, and no other test gets it, not even while the server is stopped.
  struct ReservedPort {
    ReservedPort();
    ~ReservedPort();
    int socket = -1;
    int number = 0;
  };

  void configure();
  void createLogin();
  void send(int signal);

  QTemporaryDir folder_;
  TestDatabase site_{DatabaseAlias::Engine::Firebird};
  ReservedPort port_;
  DatabaseAlias alias_;
  QProcess server_;
};
