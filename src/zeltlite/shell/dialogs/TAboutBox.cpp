#include "zeltlite/shell/dialogs/TAboutBox.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QFormLayout>
#include <QHeaderView>
#include <QLabel>
#include <QTreeWidget>

#include "machine/programs/Programs.h"
#include "machine/secrets/layoututil.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"

namespace {

struct Module {
  const char* description;
  const char* program;  // beside this one
};

constexpr Module kModules[] = {
    {"Report DLL", "reportlib.so"},
    {"QM5512P DLL", "cardprogcom"},
    {"Video Capture DLL", "photograb"},
    {"Card Layout DLL", "badgelib.so"},
    {"Verify and Rebuild Utility", "tablerepair"},
    {"System Maintenance Utility", "backupkeeper"},
    {"Database Update Utility", "dbupgrader"},
    {"History Report", "histview"},
};

QTreeWidgetItem* line(const QString& description, const QString& program, const QString& version) {
  const QFileInfo file(QCoreApplication::applicationDirPath() + '/' + program);
  if (!file.exists()) return new QTreeWidgetItem({description, "None."});
  return new QTreeWidgetItem(
      {description, version, QLocale::c().toString(file.lastModified(), "dd/MM/yyyy hh:mm:ss AP")});
}

}  // namespace

TAboutBox::TAboutBox(Workspace&) {
  setWindowTitle("About");
  const QStringList version = ReadProgramVersion();

  auto* modules = new QTreeWidget(this);
  modules->setHeaderLabels({"Module Description", "Version No.", "Date/Time"});
  modules->setRootIsDecorated(false);
  modules->setSelectionMode(QAbstractItemView::NoSelection);
  const QString own = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
  for (const auto& [description, program] : kModules)
    modules->addTopLevelItem(line(description, program, FormatProgramVersion()));
  // These two are built in.
  modules->insertTopLevelItems(
      4, {line("LAYOUTUTIL DLL", own, layoututil::Ver()), line("CARDFMTLIB DLL", own, FormatProgramVersion())});
  modules->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
  modules->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
  modules->setMinimumWidth(560);

  auto* layout = new QFormLayout(this);
  layout->addRow(boldLabel("Morva", 1.8));
  layout->addRow("Version:", new QLabel("QM7702-R" + version.first(3).join('.'), this));
  layout->addRow("Build No:", new QLabel(version.last(), this));
  layout->addRow(modules);
  layout->addRow(dialogButtons(this, QDialogButtonBox::Ok));
}
