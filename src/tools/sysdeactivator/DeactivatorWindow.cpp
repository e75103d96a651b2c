/*
 * Switches off all systems in the site's database when Run is clicked. A job opens the database,
 * checks its version, updates the table and posts the resulting lines to the log in the window.
 * Trouble with opening comes back as log lines, while later errors end the job and appear in a
 * box.
 */
#include "tools/sysdeactivator/DeactivatorWindow.h"

#include <QDialogButtonBox>

#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"
#include "machine/DatabaseAliases.h"
#include "machine/programs/InstanceLock.h"
#include "tools/common/HelpTopics.h"
#include "tools/common/LogView.h"
#include "windows/EscapeKey.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"

namespace {

Rows systemsOf(TMyDatabase& database) {
  return database.select("ALRMSYS", R"(SELECT "SYSTEMNO" FROM "ALRMSYS" ORDER BY "SYSTEMNO")");
}

// Nothing when the systems can't be read, and then `log` tells it. A database that isn't there is not made.
std::unique_ptr<TMyDatabase> openSite(QStringList& log) {
  // The lines stand from the start, so that each early way out leaves them for the caller. An
  // exception adds its reason, and success clears them.
  log = {"Error Opening System Table. Unable to run",
         "Check the zeltlite_lku alias is set. Check the alrmsys table exists"};
  try {
    const DatabaseAlias alias = siteDatabase();
    if (!databaseExists(alias)) return {};
    auto database = std::make_unique<TMyDatabase>(alias);
    // The systems are read only to see that it works. A refused version skips this and still
    // returns the database, so that the caller can log the refusal itself.
    if (!checkDatabaseVersion(*database).isRefused()) systemsOf(*database);
    log.clear();
    return database;
  } catch (const std::runtime_error& error) {
    log += QString::fromUtf8(error.what());
    return {};
  }
}

// The answer is the lines for the log.
QStringList deactivateSystems() {
  QStringList lines;
  const auto database = openSite(lines);
  if (!database) return lines;
  if (const DatabaseVersion version = checkDatabaseVersion(*database); version.isRefused()) return {version.refusal()};

  // Update and list share one transaction, so the log names the systems as this update left them.
  // Those that were inactive already are listed too.
  Transaction transaction(*database);
  database->execute("ALRMSYS", R"(UPDATE "ALRMSYS" SET "LIVESYSTEM" = 'F')");
  const Rows systems = systemsOf(*database);
  transaction.commit();

  for (const Row& system : systems) lines += "System " + system.text("SYSTEMNO") + " is deactivated.";
  // Without any system there are no lines, and no warning either.
  if (!lines.isEmpty() && InstanceLock::isTaken(kMainProgramRuns))
    lines += "Morva is running, and sees no more alarms until a system is activated.";
  return lines;
}

}  // namespace

DeactivatorWindow::DeactivatorWindow() : LogMemo(new LogView) {
  setWindowTitle("System Deactivator");
  offerHelp(this, kDeactivatorHelp);
  closedByEscape(this);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  run_ = buttons->addButton("&Run", QDialogButtonBox::ActionRole);
  connect(run_, &QPushButton::clicked, this, &DeactivatorWindow::run);
  connect(buttons, &QDialogButtonBox::rejected, this, &QWidget::close);
  // Run comes back after success and failure alike.
  connect(&job_, &LongJob::finished, this, [this](const LongJob::Outcome& outcome) {
    run_->setEnabled(true);
    if (outcome.error)
      showBox(this, QMessageBox::Critical, "The systems can't be deactivated.\n\n" + outcome.error->message());
  });

  auto* column = new QVBoxLayout(this);
  column->addWidget(new QLabel("This program turns off all active Morva System"));
  column->addWidget(LogMemo);
  column->addWidget(buttons);
  resize(580, 300);
}

void DeactivatorWindow::run() {
  // Disabled before the start, so that a second click can't start the job again while it runs.
  run_->setEnabled(false);
  job_.start([this](LongJob::Worker& worker) {
    worker.post([this, lines = deactivateSystems()] {
      for (const QString& line : lines) LogMemo->add(line);
    });
  });
}
