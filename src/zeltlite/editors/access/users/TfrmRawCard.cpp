/*
 * Rebuilds the raw data of cards user by user, for one panel or for all of them, in a window that
 * stays usable meanwhile. The chosen panel and a confirmation lead to a fresh RawCardUpdate, which
 * Steps then drives one user at a time. Progress signals move the bar, and the finishing signal
 * brings the counts, frees the controls and tells other windows to refresh. Both signal handlers
 * read the update object, so it must exist before the steps begin.
 */
#include <QCloseEvent>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QProgressBar>

#include "core/records/Panels.h"
#include "core/site/TDataModule1.h"
#include "core/users/RawCardUpdate.h"
#include "windows/EscapeKey.h"
#include "windows/HelpKey.h"
#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/Buttons.h"

namespace {

constexpr int kRawCardHelp = 1012;

// For a panel whose card format was changed. Closing the window ends the work; running it again does the rest.
class TfrmRawCard : public QWidget, public UnsavedWork {
 public:
  explicit TfrmRawCard(Workspace& workspace);

  bool mayClose() override;

 private:
  // A refused close leaves the event unaccepted, so Qt keeps the window open and the work goes on.
  void closeEvent(QCloseEvent* event) override { event->setAccepted(mayClose()); }
  void listPanels();
  void start();
  void showRunning(bool isRunning);
  void tell(const LongJob::Outcome& outcome);

  TDataModule1& site_;
  QComboBox* panels_ = new QComboBox;
  QProgressBar* progress_ = new QProgressBar;
  QLabel* result_ = new QLabel;
  QPushButton* start_ = pushButton("&Update", this, [this] { start(); });
  QPushButton* cancel_ = pushButton("Cancel", this, [this] { steps_.cancel(); });
  // Empty until the first start, and kept after a run because the result is read from it. Declared
  // before the steps, it is destroyed after them.
  std::optional<RawCardUpdate> update_;
  Steps steps_{site_.database};
};

TfrmRawCard::TfrmRawCard(Workspace& workspace) : site_(workspace.site()) {
  setWindowTitle("Update Raw Card Data");
  auto* about = new QLabel(
      "After the card format of a Drovanteer was changed, this builds the raw data\n"
      "of each card anew from its site code and number, and downloads the users.");
  result_->setWordWrap(true);
  result_->setAlignment(Qt::AlignTop);
  result_->setMinimumHeight(4 * fontMetrics().lineSpacing());
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Help);
  buttons->addButton(start_, QDialogButtonBox::ActionRole);
  buttons->addButton(cancel_, QDialogButtonBox::ActionRole);
  auto* all = new QFormLayout(this);
  all->addRow(about);
  all->addRow("&Drovanteer", panels_);
  for (QWidget* widget : std::initializer_list<QWidget*>{progress_, result_, buttons}) all->addRow(widget);
  listPanels();
  showRunning(false);

  withHelp(workspace, kRawCardHelp, closedByEscape(this));
  connect(buttons, &QDialogButtonBox::helpRequested, this, [&workspace] { workspace.showHelp(kRawCardHelp); });
  connect(&steps_, &Steps::progressed, this, [this] { progress_->setValue(update_->user()); });
  connect(&steps_, &Steps::finished, this, &TfrmRawCard::tell);
}

void TfrmRawCard::listPanels() {
  // The item data 0 stands for all panels, and start() passes it on as it is.
  panels_->addItem("All Drovanteers", 0);
  for (const Row& panel : panels(site_.database, site_.system()))
    if (panel.boolean("KVZINSTALLED"))
      panels_->addItem(panel.text("DROVANTEERNO") + "  " + panel.text("DESCRIPTION"), panel.value("DROVANTEERNO"));
}

bool TfrmRawCard::mayClose() {
  if (!steps_.isRunning()) return true;
  // The window can be destroyed while the question is open, so members are touched only if the
  // pointer still holds.
  const QPointer<TfrmRawCard> self(this);
  if (!confirmed(this, "Not all cards have been updated yet. Stop?", Buttons::NoByDefault) || !self) return false;
  steps_.cancel();
  return true;
}

void TfrmRawCard::start() {
  const QPointer<TfrmRawCard> self(this);
  const int panel = panels_->currentData().toInt();
  const QString where = panel == 0 ? "all Drovanteers" : QString("Drovanteer %1").arg(panel);
  if (!confirmed(this, "Replace the raw data of the cards on " + where + '?', Buttons::NoByDefault) || !self) return;
  update_.emplace(site_, panel);
  // A maximum of at least 1, because Qt shows a range of 0 to 0 as a endless busy bar.
  progress_->setRange(0, std::max(update_->lastUser(), 1));
  progress_->setValue(0);
  result_->clear();
  showRunning(true);
  steps_.write([this] { return update_->updateNextUser(); });
}

// Start is locked during a run, so that the update in use isn't replaced by another.
void TfrmRawCard::showRunning(bool isRunning) {
  panels_->setEnabled(!isRunning);
  start_->setEnabled(!isRunning);
  cancel_->setEnabled(isRunning);
}

void TfrmRawCard::tell(const LongJob::Outcome& outcome) {
  showRunning(false);
  // Success fills the bar; otherwise it stays at the user reached. Stopped at 12 of 40, it shows
  // 12 and the text ends with "Stopped after user 12."
  progress_->setValue(outcome.succeeded() ? progress_->maximum() : update_->user());
  QString text = QString("Cards changed: %1. Left as they are: %2.").arg(update_->changed()).arg(update_->left());
  if (update_->left() > 0) text += "\nThese have no numbers, don't fit the format, or would be another user's.";
  if (!outcome.succeeded()) text += QString("\nStopped after user %1.").arg(update_->user());
  result_->setText(text);
  // Sent after a stopped run too, as cards may have been changed before it ended.
  site_.refresh.Send();
  if (outcome.error) site_.shell.showError(outcome.error->message());
}

}  // namespace

extern const WindowSpec kRawCardUpdate{
    .key = "TfrmRawCard",
    .create = [](Workspace& workspace) -> QWidget* { return new TfrmRawCard(workspace); },
    .single = true};
