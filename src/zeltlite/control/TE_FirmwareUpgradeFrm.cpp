#include "zeltlite/control/TE_FirmwareUpgradeFrm.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>

#include "base/Texts.h"
#include "database/TFlushTable.h"
#include "machine/zip/Zip.h"
#include "windows/control/ControlParts.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/program/Box.h"
#include "windows/widgets/Buttons.h"
#include "zeltlite/control/FirmwareTarget.h"

namespace {

using Upload = TCmdFirmwareUpload;

constexpr int kHelpTopic = 439;
constexpr qint64 kLongestImage = 65'535 * 180;  // so many blocks of so many bytes
constexpr int kImageVerified = 8;               // what a device tells as its status
constexpr int kInstalled = 17;
constexpr int kLongestPath = 70;  // characters
constexpr char kNoImage[] = "Firmware Image File Name";
constexpr char kNoAnswerYet[] = "The installation was started. The Drovanteer has not answered yet.";

bool isOutcome(Upload::State state) {
  return state == Upload::Downloaded || state == Upload::Upgraded || state == Upload::Failed ||
         state == Upload::RolledBack;
}

bool isRecall(Upload::State state) {
  return state >= Upload::RecallVersions && state <= Upload::AskVersions;
}

bool waitsForCall(Upload::State state) {
  return state == Upload::DialAfterUpgrade || state == Upload::DialAfterRollback;
}

// What the operator is told when the panel restarts and takes its line with it.
QString restartText(Upload::State state) {
  if (state == Upload::UsbRestartsAfterUpgrade || state == Upload::UsbRestartsAfterRollback)
    return "Morva needs to reinitialise the USB panel connection. Please wait until it is complete.";
  if (!waitsForCall(state)) return {};
  return QString(
             "Firmware %1 is complete. Please close the Firmware Upgrade form and dial panel again in a few minutes.")
      .arg(state == Upload::DialAfterUpgrade ? "upgrade" : "rollback");
}

// For texts that come from a file or a device.
QLabel* plainLabel(const char* name) {
  auto* label = new QLabel;
  label->setObjectName(name);
  label->setTextFormat(Qt::PlainText);
  return label;
}

}  // namespace

QString TE_FirmwareUpgradeFrm::refusal(Workspace& workspace) {
  return FirmwareTarget::panelsWithFirmware(workspace.site()).first() ? "" : "No Drovanteer10 panel found.";
}

TE_FirmwareUpgradeFrm::TE_FirmwareUpgradeFrm(Workspace& workspace, const FirmwareTimings& timings)
    : ToolbarWindow(workspace, {EditorCommand::Search}),
      timings_(timings),
      target_(new FirmwareTarget(workspace)),
      progress_(new QProgressBar),
      lblStatus(plainLabel("lblStatus")),
      StatusBar(plainLabel("StatusBar")) {
  setWindowTitle("Firmware Upgrade");
  auto* actions = new QHBoxLayout;
  actions->addWidget(BtnUpgrade =
                         actionButton("Download / Upgrade", [this] { download(Operation::DownloadAndUpgrade); }));
  actions->addWidget(BtnDownload = actionButton("Download", [this] { download(Operation::Download); }));
  actions->addWidget(BtnBurn = actionButton("Upgrade", [this] { upgrade(); }));
  actions->addWidget(BitBtnRollback = actionButton("Rollback", [this] { rollBack(); }));
  StatusBar->setFrameShape(QFrame::StyledPanel);
  StatusBar->setMargin(3);
  StatusBar->setWordWrap(true);
  StatusBar->setMinimumWidth(500);
  toolbar()->addWidget(lblStatus);

  auto* layout = new QVBoxLayout(this);
  layout->addLayout(toolbar());
  layout->addWidget(target_);
  layout->addWidget(imageBox());
  layout->addLayout(actions);
  layout->addWidget(progress_);
  layout->addWidget(versionsBox());
  layout->addStretch();
  layout->addWidget(StatusBar);

  blink_.setInterval(1000);
  connect(&blink_, &QTimer::timeout, this, [this] { lblStatus->setEnabled(!lblStatus->isEnabled()); });
  connect(target_, &FirmwareTarget::kindChanged, this, &TE_FirmwareUpgradeFrm::dropImage);
  connect(target_, &FirmwareTarget::changed, this, [this] {
    AttachTransfer();
    attempt([this] { checkBoard(); });
  });
  connect(&workspace.communications(), &PanelCommunications::panelChanged, this, &TE_FirmwareUpgradeFrm::panelChanged,
          Qt::QueuedConnection);
  AttachTransfer();
  target_->focusPanel();
  QTimer::singleShot(0, this, [this] {
    showBox(window(), QMessageBox::Warning, "Morva will not respond to commands while a Drovanteer is being upgraded.");
  });
}

QWidget* TE_FirmwareUpgradeFrm::imageBox() {
  auto* box = new QGroupBox("Image File Path");
  auto* layout = new QGridLayout(box);
  layout->addWidget(lblFileName = plainLabel("lblFileName"), 0, 0);
  layout->addWidget(FileVersion = plainLabel("FileVersion"), 1, 0);
  layout->addWidget(BtnBrowse = actionButton("Browse", [this] { browse(); }), 0, 1, 2, 1);
  layout->setColumnStretch(0, 1);
  lblFileName->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  return box;
}

QWidget* TE_FirmwareUpgradeFrm::versionsBox() {
  auto* box = new QGroupBox("Device Versions");
  auto* layout = new QGridLayout(box);
  layout->addWidget(new QLabel("Slot 1 - Active:"), 0, 0);
  layout->addWidget(Version1 = plainLabel("Version1"), 0, 1);
  layout->addWidget(new QLabel("Slot 2:"), 1, 0);
  layout->addWidget(Version2 = plainLabel("Version2"), 1, 1);
  layout->addWidget(BitBtnVersions = actionButton("Recall", [this] { recallVersions(); }), 0, 2, 2, 1);
  layout->setColumnStretch(1, 1);
  return box;
}

QPushButton* TE_FirmwareUpgradeFrm::actionButton(const QString& caption, std::function<void()> step) {
  return pushButton(caption, this, [this, step = std::move(step)] {
    if (finishEdit()) attempt(step);
  });
}

bool TE_FirmwareUpgradeFrm::mayClose() {
  if (operation_ == Operation::None) return true;
  const bool isInstalling = transfer_->Busy();
  const QPointer<QWidget> self(this);
  const bool isWanted = confirmed(
      this,
      isInstalling
          ? "The device is installing firmware. It will go on, but you won't be told the outcome. Close anyway?"
          : "Firmware is being sent. Stop it and close?",
      Buttons::NoByDefault);
  if (!isWanted || !self) return isWanted;
  return isInstalling || !transfer_->Busy() || mayClose();  // it may have begun to install meanwhile
}

// --- the toolbar

bool TE_FirmwareUpgradeFrm::finishEdit() {
  return target_->finishEdits();
}

bool TE_FirmwareUpgradeFrm::isAllowed(EditorCommand command) const {
  return ToolbarWindow::isAllowed(command) && (command == EditorCommand::Help || operation_ == Operation::None);
}

void TE_FirmwareUpgradeFrm::carryOut(EditorCommand command) {
  if (command == EditorCommand::Help) return workspace().showHelp(kHelpTopic);
  command == EditorCommand::Search ? target_->search() : target_->move(command);
}

// --- the target

// Each has a transfer of its own, so that nothing that one device told is taken for another's.
void TE_FirmwareUpgradeFrm::AttachTransfer() {
  transfer_.reset();
  isSameVersion_ = false;
  news_.clear();
  progress_->reset();
  if (target_->isComplete()) {
    transfer_ = std::make_unique<Upload>(workspace().communications(), site().shell, target_->panel(), timings_);
    transfer_->SetTarget(target_->device().node(target_->number()));
    transfer_->SetDirectVersionQuery(target_->device().tellsVersionsAtOnce);
    connect(transfer_.get(), &Upload::changed, this, &TE_FirmwareUpgradeFrm::transferChanged);
  }
  recallVersions();
}

bool TE_FirmwareUpgradeFrm::PanelActive() const {
  const auto panel = workspace().communications().FindDrova(target_->panel());
  return panel && panel->onLine && !site().isV8(target_->panel());
}

void TE_FirmwareUpgradeFrm::panelChanged(int panel) {
  if (panel != target_->panel() || operation_ != Operation::None) return;
  const bool isAtRest = transfer_ && (transfer_->state() == Upload::Idle || waitsForCall(transfer_->state()));
  if (isAtRest && PanelActive() && (news_ == kNoAnswerYet || waitsForCall(transfer_->state()))) news_.clear();
  isAtRest ? recallVersions() : UpdateButtons();
}

// --- the image

void TE_FirmwareUpgradeFrm::browse() {
  const QPointer<QWidget> self(this);
  const QString folder = image_ ? QFileInfo(image_->FileName).path() : QDir::homePath();
  const QString path = chosenFile(window(), "Open", folder, "PKZip Archives (*.zip *.ZIP)");
  if (!self || path.isEmpty()) return;
  dropImage();
  if (!QFileInfo(path).isFile() || !path.endsWith(".zip", Qt::CaseInsensitive))
    throw Refusal{"The image file does not exist. You must specify a valid file."};
  try {
    image_.emplace(path, unzipFirst(path, kLongestImage));
  } catch (const ZipError& error) {
    throw Refusal{QString::fromUtf8(error.what())};
  }
  checkBoard();
  news_ = "FILE LOADED: " + ShortenPath(path, kLongestPath);
  UpdateButtons();
  CheckSameVersion();
}

void TE_FirmwareUpgradeFrm::dropImage() {
  image_.reset();
  isSameVersion_ = false;
  news_.clear();
  progress_->reset();
  UpdateButtons();
}

// An image for another board, or one without a version, may leave the device dead.
void TE_FirmwareUpgradeFrm::checkBoard() {
  if (!image_) return;
  const Row panel = database().find("DROVA", {site().system(), target_->panel()}).value_or(Row());
  const QString board = boardOf(target_->device(), panel.integer("FIRMWARETYPE"));
  if (image_->BoardCode == board && !FormatVersion(image_->VersionText).isEmpty()) return;
  dropImage();
  throw Refusal{"The image file is invalid for the selected panel or device."};
}

// The active version is known for sure only when both slots were told; a star follows it then.
void TE_FirmwareUpgradeFrm::CheckSameVersion() {
  isSameVersion_ = transfer_ && transfer_->ActiveVersion() == image_->VersionText + '*';
  if (!isSameVersion_) return;
  UpdateButtons();
  inform(QString("The image version is the same as the %1's version.").arg(target_->device().name));
  throw Stopped();
}

// --- the operations

void TE_FirmwareUpgradeFrm::download(Operation operation) {
  if (operation_ == operation) return cancel();
  checkBoard();
  CheckSameVersion();
  const Row panel = database().find("DROVA", {site().system(), target_->panel()}).value_or(Row());
  if (workspace().communications().modemState(panel.integer("PORT")))
    inform(
        "If upgrade process is interrupted for any reason, please close Firmware Upgrade form and dial panel again.");
  operation_ = operation;
  transfer_->UpgradeAfterDownload = operation == Operation::DownloadAndUpgrade;
  transfer_->SetImage(image_->VersionText.toLatin1(), image_->Data);
  transfer_->StartDownload();
  progress_->setRange(0, transfer_->blocks());  // their size depends on the line, which is known now
  progress_->setValue(0);
  setFocus();  // or a stray space would press the button again, which cancels now
}

void TE_FirmwareUpgradeFrm::cancel() {
  operation_ = Operation::None;
  transfer_->stop();
  news_ = "Download cancelled";
  progress_->reset();
  recallVersions();
}

// The device starts whatever is in its other slot, which may be the firmware of years ago.
void TE_FirmwareUpgradeFrm::upgrade() {
  const QPointer<QWidget> self(this);
  const bool isWanted = transfer_->LastStatus() == kImageVerified ||
                        confirm(QString("The %1 reports no new firmware. Replace version %2 by %3?")
                                    .arg(target_->device().name, Version1->text().remove('*'), Version2->text()),
                                Buttons::NoByDefault);
  if (!self || !isWanted) return;
  operation_ = Operation::Upgrade;
  progress_->reset();
  transfer_->StartUpgrade();
}

void TE_FirmwareUpgradeFrm::rollBack() {
  if (Version1->text().isEmpty() || Version2->text().isEmpty())
    throw Refusal{"Unable to do a rollback because a rollback version is not detected."};
  const QPointer<QWidget> self(this);
  showWarning(
      this,
      "Using the rollback feature will restore the panel operating firmware, database and history back to the "
      "state it was prior to the firmware upgrade. Any history or database modifications made after the upgrade "
      "will be lost if you continue to rollback.");
  if (!self || !confirm("Are you sure you want to rollback to the previous firmware version?", Buttons::NoByDefault))
    return;
  operation_ = Operation::Rollback;
  progress_->reset();
  transfer_->StartRollback();
}

void TE_FirmwareUpgradeFrm::recallVersions() {
  if (transfer_ && PanelActive()) {
    transfer_->StartVersionRecall();
    transfer_->RequestStatus();
  }
  UpdateButtons();
}

// --- what is shown

// An outcome passes at once into a recall of the versions, so its text is kept.
void TE_FirmwareUpgradeFrm::transferChanged() {
  const Upload::State state = transfer_->state();
  if (operation_ == Operation::None) return UpdateButtons();

  const QString restart = restartText(state);
  if (!restart.isEmpty() && !std::exchange(isRestartTold_, true)) site().shell.ShowMessageWindow(restart);
  const bool hasEnded = isOutcome(state) || waitsForCall(state) || isRecall(state) || state == Upload::Idle;
  const bool isUnanswered = transfer_->Busy() ? state == Upload::Login : hasEnded && !isOutcome(state);
  if (const QString text = !restart.isEmpty() ? restart
                           : isUnanswered     ? kNoAnswerYet
                                              : Upload::stateText(state);
      !text.isEmpty())
    news_ = text;

  if (state == Upload::Failed)
    progress_->reset();
  else if (operation_ == Operation::Download || operation_ == Operation::DownloadAndUpgrade)
    progress_->setValue(transfer_->sentBlocks());
  if (hasEnded) {
    operation_ = Operation::None;
    isSameVersion_ = isRestartTold_ = false;
  }
  UpdateButtons();
}

void TE_FirmwareUpgradeFrm::UpdateButtons() {
  const bool isWorking = operation_ != Operation::None;
  const bool isAtRest = !isWorking && transfer_ && transfer_->state() == Upload::Idle && PanelActive();
  const bool isReady = isAtRest && transfer_->IsSupported();
  lblFileName->setText(image_ ? ShortenPath(image_->FileName, kLongestPath) : kNoImage);
  FileVersion->setText(image_ ? FormatVersion(image_->VersionText) : "");
  Version1->setText(transfer_ ? FormatVersion(transfer_->ActiveVersion()) : "");
  Version2->setText(transfer_ ? FormatVersion(transfer_->OtherVersion()) : "");
  StatusBar->setText(statusText());
  target_->showInvalidType(isAtRest && !isReady && target_->device().node(target_->number()));

  // The button that started a download stops it, until the device installs.
  const auto showStarter = [&](QPushButton* button, Operation starts, const char* caption) {
    button->setText(operation_ == starts ? "Cancel" : caption);
    button->setEnabled(operation_ == starts ? !transfer_->Busy() : isReady && image_ && !isSameVersion_);
  };
  showStarter(BtnUpgrade, Operation::DownloadAndUpgrade, "Download / Upgrade");
  showStarter(BtnDownload, Operation::Download, "Download");
  const bool hasTwoImages = !Version1->text().isEmpty() && !Version2->text().isEmpty();
  const bool canSwitch = isReady && !transfer_->hasHalfAnImage();
  BitBtnRollback->setEnabled(canSwitch && hasTwoImages);
  BtnBurn->setEnabled(canSwitch && (transfer_->LastStatus() == kImageVerified ||
                                    (transfer_->LastStatus() != kInstalled && hasTwoImages)));
  BitBtnVersions->setEnabled(isAtRest);
  BtnBrowse->setEnabled(!isWorking);
  target_->setEnabled(!isWorking);
  enableButtons();

  if (isWorking == blink_.isActive()) return;
  isWorking ? blink_.start() : blink_.stop();
  lblStatus->setText(isWorking ? "● Progressing..." : "");
}

QString TE_FirmwareUpgradeFrm::statusText() const {
  if (operation_ != Operation::None) return news_;
  if (!transfer_) return "Device number must be entered";
  const Upload::State state = transfer_->state();
  if (state != Upload::Idle) return news_.isEmpty() ? Upload::stateText(Upload::RecallVersions) : news_;
  if (!PanelActive() && news_ != kNoAnswerYet) return "Please ensure the Drovanteer panel is active.";
  if (!transfer_->IsSupported() && !target_->device().node(target_->number()))
    return "Unsupported version. You need to use Pelar firmware loader.";
  return news_.isEmpty() && transfer_->hasHalfAnImage() ? "The image in slot 2 is not whole. Send it again." : news_;
}
