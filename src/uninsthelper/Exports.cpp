// Takes away what was set up around the suite: the launcher's service and the shares. Database and settings stay.

#include <QFile>
#include <cstdio>

#include "base/Export.h"
#include "machine/Settings.h"
#include "machine/files/Shares.h"
#include "machine/programs/SimpleServiceControl.h"

namespace {

// A failure is told, and the next step follows.
void step(const char* caption, const std::function<void()>& work) try { work(); } catch (const std::exception& error) {
  std::fprintf(stderr, "%s: %s\n", caption, error.what());
}

// The usual names, and those that the settings give. Reading settings that aren't there would make them.
QStringList suiteShares() {
  QStringList names{kDatabaseShare.usualName, kNetDirShare.usualName};
  if (QFile::exists(Settings::file())) step("ERROR", [&] { names << kDatabaseShare.name() << kNetDirShare.name(); });
  return names;
}

void RemoveShareNames() {
  const QStringList existing = listShares();
  const QStringList own = suiteShares();
  for (const QString& name : existing)
    if (own.contains(name, Qt::CaseInsensitive)) step("NetShareDel Failed", [&] { removeShare(name); });
}

}  // namespace

MORVA_EXPORT qint32 UninstInitialize() {
  step("ERROR", [] { SimpleServiceControl(kLauncherService).Delete(); });
  step("NetShareDel Failed", RemoveShareNames);
  return 0;
}

MORVA_EXPORT qint32 UninstUnInitialize() {
  return 0;
}
