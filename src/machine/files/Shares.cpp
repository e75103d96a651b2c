/*
 * Runs Samba's "net usershare" to add, delete and list shares. usershare() throws when the tool
 * isn't installed, and otherwise leaves the result to its caller.
 */
#include "machine/files/Shares.h"

#include <QStandardPaths>

#include "machine/programs/RunCaptured.h"

namespace {

const QString kNeedsSamba = "Shares need the package samba, and an account in the group sambashare.";

bool hasTool() {
  return !QStandardPaths::findExecutable("net").isEmpty();
}

ToolResult usershare(const QStringList& arguments) {
  if (!hasTool()) throw ToolError(kNeedsSamba);
  return RunCaptured("net", QStringList{"usershare"} + arguments);
}

}  // namespace

void addShare(const QString& name, const QString& folder, gid_t group) {
  // The "--" keeps a name that begins with a dash from being read as an option. S-1-22-2 is
  // Samba's prefix for Unix groups: group 1001 becomes "S-1-22-2-1001:F".
  const ToolResult result =
      usershare({"add", "--", name, folder, "", QString("S-1-22-2-%1:F").arg(group), "guest_ok=n"});
  if (!result.succeeded()) throw ToolError(result.output.trimmed() + '\n' + kNeedsSamba);
}

void removeShare(const QString& name) {
  const ToolResult result = usershare({"delete", "--", name});
  if (!result.succeeded()) throw ToolError(result.output.trimmed());
}

// The tool also fails where user shares were never set up, and then there are none.
QStringList listShares() {
  if (!hasTool()) return {};
  const ToolResult result = usershare({"list", "--long"});
  if (result.succeeded()) return result.output.split('\n', Qt::SkipEmptyParts);
  if (result.output.contains("Permission denied")) throw ToolError(result.output.trimmed());
  return {};
}

bool hasShareServer() {
  // Given folders, Qt searches these alone and not PATH, which often lacks them for ordinary
  // users.
  return !QStandardPaths::findExecutable("smbd", {"/usr/sbin", "/usr/local/sbin"}).isEmpty();
}
