#include "zeltlite/shell/libraries/SuiteLibrary.h"

#include <QCoreApplication>

// Never unmapped: its threads and its windows' last events may outlast it.
std::optional<QString> SuiteLibrary::load(const QString& file, Workspace& workspace) {
  library_.setLoadHints(QLibrary::ResolveAllSymbolsHint | QLibrary::PreventUnloadHint);
  const QString path = QCoreApplication::applicationDirPath() + '/' + file;
  if (!QFile::exists(path)) return path + " is missing.";  // the loader would go on to other names
  library_.setFileName(path);
  isLoaded_ = library_.load();
  if (!isLoaded_) return library_.errorString();
  call<void(Workspace*)>("InstallDLL", &workspace);
  return {};
}

void SuiteLibrary::unload() {
  call<void()>("DeinstallDLL");
  isLoaded_ = false;
}
