#include "tools/accountsetter/TAccountsetterForm.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>

#include "machine/files/Folders.h"
#include "machine/files/Shares.h"
#include "tools/accountsetter/MakeShares.h"
#include "tools/common/HelpTopics.h"
#include "tools/common/SiteAccess.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Labels.h"

namespace {

constexpr int kLogLines = 100, kLogLineLength = 120;
constexpr int kWidth = 520;
constexpr int kToFrontEvery = 400;  // milliseconds

void addShareRow(QFormLayout& form, const SuiteShare& share, const QString& folder) {
  form.addRow(share.name(), paragraph(folder));
  if (const QString refusal = shareRefusal(folder); !refusal.isEmpty()) {
    QLabel* warning = paragraph("It can't be shared. " + refusal);
    emphasize(*warning);
    form.addRow(QString(), warning);
  }
}

QGroupBox* sharesBox() {
  auto* box = new QGroupBox("Shares");
  auto* form = new QFormLayout(box);
  form->addRow(
      paragraph(QString("Apply shares these folders with the group %1, so that other workplaces reach pictures and "
                        "card layouts.")
                    .arg(siteGroupName())));
  addShareRow(*form, kDatabaseShare, dataFolder());
  if (const QString folder = TRegistryKey().Value("NetDirPath"); !folder.isEmpty())
    addShareRow(*form, kNetDirShare, folder);
  if (!hasShareServer()) form->addRow(boldLabel("Nobody reaches a share until the package samba is installed."));
  return box;
}

}  // namespace

TAccountsetterForm::TAccountsetterForm(bool& hasFailed)
    : hasFailed_(hasFailed),
      logger_(dataFile(DataFolder::Itself, "accountsetter.rld"), kLogLines, kLogLineLength,
              dataFile(DataFolder::Itself, "accountsetter.log")) {
  setWindowTitle("MORVA Server Account Manager");
  offerHelp(this, kSharesHelp);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Close);
  Apply_ID = buttons->addButton("&Apply", QDialogButtonBox::AcceptRole);
  connect(buttons, &QDialogButtonBox::accepted, this, &TAccountsetterForm::apply);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  auto* column = new QVBoxLayout(this);
  column->addWidget(sharesBox());
  column->addStretch();
  column->addWidget(buttons);
  // Left to itself it would take two thirds of a small screen at most, and cut the paragraphs.
  setMinimumSize(kWidth, heightForWidth(kWidth));
  resize(minimumSize());

  connect(&job_, &LongJob::finished, this, [this](const LongJob::Outcome& outcome) {
    Apply_ID->setEnabled(true);
    if (outcome.error) applied({.lines = {outcome.error->message()}, .failures = {outcome.error->message()}});
  });
  connect(&Timer1, &QTimer::timeout, this, &TAccountsetterForm::comeToFront);
  Timer1.start(kToFrontEvery);
}

void TAccountsetterForm::apply() {
  hasFailed_ = true;  // until it is known to be done
  Apply_ID->setEnabled(false);
  job_.start([this](LongJob::Worker& worker) { worker.post([this, log = makeShares()] { applied(log); }); });
}

void TAccountsetterForm::applied(const ShareLog& log) {
  for (const QString& line : log.lines) logger_.LogMessage(line.toLocal8Bit());
  hasFailed_ = !log.failures.isEmpty();
  if (hasFailed_)
    showBox(this, QMessageBox::Critical, log.failures.join("\n\n"));
  else
    close();
}

// The keyboard stays where it is, and so does a box or the help in front.
void TAccountsetterForm::comeToFront() {
  const auto isInFront = [this](const QWidget* window) { return window != this && window->isVisible(); };
  if (!isMinimized() && std::ranges::none_of(QApplication::topLevelWidgets(), isInFront)) raise();
}
