#pragma once

#include <QHash>
#include <QStringList>
#include <functional>
#include <stdexcept>

// A tool can't be started. Its text is for the operator.
struct ToolError : std::runtime_error {
  explicit ToolError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

struct ToolOptions {
  QHash<QString, QString> environment = {};  // for the tool alone. Secrets go here: everybody can read arguments.
  std::function<void()> meanwhile = {};      // called several times a second; by throwing it ends the tool
  QByteArray input = {};
};

struct ToolResult {
  int exitCode = -1;  // -1 also when a signal has ended it
  QString output;     // standard output and standard error, as they came

  bool succeeded() const { return exitCode == 0; }
};

// Runs an outside tool to its end, with its input closed after what is given, so that it can't wait for an answer. It
// doesn't outlive this program. For a thread of its own.
ToolResult RunCaptured(const QString& tool, const QStringList& arguments, const ToolOptions& options = {});
