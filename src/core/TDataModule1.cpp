/*
 * Builds the site's services around one shared database, shell and session.
 */
#include "core/TDataModule1.h"

TDataModule1::TDataModule1(TMyDatabase& database, ShellServices& shell)
    : database(database),
      shell(shell),
      models(database),
      queue(database, shell, session),
      events(database, shell, session),
      alarms(*this) {}
