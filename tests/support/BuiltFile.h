#pragma once

#include <QCoreApplication>

// A program, a library or a shipped file of this build. They all lie beside the tests.
inline QString builtFile(const QString& name) {
  return QCoreApplication::applicationDirPath() + '/' + name;
}
