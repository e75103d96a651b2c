#include <QApplication>
#include <QDir>
#include <QStandardPaths>

#include "core/StoppedCommunications.h"
#include "database/CreateDatabase.h"
#include "zeltlite/AllWindows.h"
#include "zeltlite/shell/TMainForm.h"

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  application.setApplicationName("Morva");
  const QDir folder(QStandardPaths::writableLocation(QStandardPaths::AppDataLocation));
  folder.mkpath(".");
  const DatabaseAlias alias{.database = folder.filePath("morva.db")};
  createDatabase(alias);
  TMyDatabase database(alias);
  TMainForm window(database, allWindows(), [](TDataModule1&) { return std::make_unique<StoppedCommunications>(); });
  window.showMaximized();
  return application.exec();
}
