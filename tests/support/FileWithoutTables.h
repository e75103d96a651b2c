#pragma once

#include "machine/ServerPlace.h"
#include "machine/programs/RunCaptured.h"

// What a killed creation of a database leaves on a server.
inline bool createFileWithoutTables(const DatabaseAlias& alias) {
  const QString script =
      QString("CREATE DATABASE '%1' USER '%2' PASSWORD '%3' PAGE_SIZE 16384 DEFAULT CHARACTER SET UTF8;\n")
          .arg(placeOf(alias), alias.user, alias.password);
  return RunCaptured("isql-fb", {"-quiet", "-bail"}, {.input = script.toUtf8()}).succeeded();
}
