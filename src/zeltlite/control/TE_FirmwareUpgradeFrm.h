#pragma once

#include <memory>
#include <optional>

#include "machine/devices/TFileHandling.h"
#include "panel/engine/firmware/TCmdFirmwareUpload.h"
#include "zeltlite/control/ToolbarWindow.h"

class FirmwareTarget;
class QLabel;
class QProgressBar;
class QPushButton;

// Loads a firmware image, checks that it fits the device, and starts and shows what TCmdFirmwareUpload does.
class TE_FirmwareUpgradeFrm : public ToolbarWindow {
  Q_OBJECT

 public:
  explicit TE_FirmwareUpgradeFrm(Workspace& workspace, const FirmwareTimings& timings = {});

  static QString refusal(Workspace& workspace);
  bool mayClose() override;

 private:
  // What the operator has started. A recall of the versions changes nothing in the device, and doesn't count.
  enum class Operation { None, Download, DownloadAndUpgrade, Upgrade, Rollback };

  QWidget* imageBox();
  QWidget* versionsBox();
  QPushButton* actionButton(const QString& caption, std::function<void()> step);

  bool finishEdit() override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;

  void AttachTransfer();
  bool PanelActive() const;
  void panelChanged(int panel);

  void browse();
  void dropImage();
  void checkBoard();
  void CheckSameVersion();

  void download(Operation operation);
  void cancel();
  void upgrade();
  void rollBack();
  void recallVersions();

  void transferChanged();
  void UpdateButtons();
  QString statusText() const;

  const FirmwareTimings timings_;
  std::unique_ptr<TCmdFirmwareUpload> transfer_;  // for the shown target, when that is complete
  std::optional<TFileHandling> image_;
  Operation operation_ = Operation::None;
  bool isSameVersion_ = false;
  bool isRestartTold_ = false;
  QString news_;  // the last step or outcome
  QTimer blink_;

  FirmwareTarget* target_;
  QLabel* lblFileName;
  QLabel* FileVersion;
  QPushButton* BtnBrowse;
  QPushButton* BtnUpgrade;
  QPushButton* BtnDownload;
  QPushButton* BtnBurn;
  QPushButton* BitBtnRollback;
  QProgressBar* progress_;
  QLabel* Version1;
  QLabel* Version2;
  QPushButton* BitBtnVersions;
  QLabel* lblStatus;
  QLabel* StatusBar;
};
