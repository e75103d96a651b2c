#pragma once

#include "machine/programs/RunCaptured.h"

#include "support/BuiltFile.h"

// All that a library's function prints in a host without a Qt application, followed by its answer.
inline QString hosted(const QString& library, const QStringList& call, const ToolOptions& options = {}) {
  const ToolResult result = RunCaptured(builtFile("libraryhost"), QStringList{builtFile(library)} + call, options);
  return result.succeeded() ? result.output : "failed: " + result.output;
}

inline QStringList exportsOf(const QString& library) {
  return RunCaptured("nm", {"--dynamic", "--defined-only", "--format=just-symbols", builtFile(library)})
      .output.split('\n', Qt::SkipEmptyParts);
}
