#pragma once

#include <QProcess>

#include "machine/ServerPlace.h"
#include "support/Waiting.h"

// Another program, isql-fb or a copy of it, that connects to a server's database before long and stays until it is told
// to leave.
class OtherClient {
 public:
  explicit OtherClient(const DatabaseAlias& alias, const QString& program = "isql-fb") {
    tool_.start(program, {"-user", alias.user, "-password", alias.password, placeOf(alias)});
  }
  ~OtherClient() { leave(); }

  void leave() {
    tool_.closeWriteChannel();
    tool_.waitForFinished(kPatience);
  }

 private:
  QProcess tool_;
};
