#pragma once

#include "core/site/ShellServices.h"
#include "database/DatabaseError.h"

// For work that can't let the error rise. What is to be done about a damaged database is for the whole program to say.
inline void tellFailure(ShellServices& shell, const DatabaseError& error, const QString& whatFailed = {}) {
  if (error.kind() == DatabaseError::Kind::Damaged) return shell.DatabaseCorrupt(error.message());
  shell.showError(whatFailed.isEmpty() ? error.message() : whatFailed + ' ' + error.message());
}
