#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QTimer>
#include <chrono>
#include <memory>
#include <optional>

#include "core/site/PanelCommunications.h"

struct FirmwareTimings {
  using Wait = std::chrono::milliseconds;

  Wait answer{15'000};      // then a request is sent again
  Wait nextQuery{1'000};    // between two questions for the status
  Wait beginning{5'000};    // of an installation that wasn't acknowledged
  Wait operation{600'000};  // for all but the blocks of the image
  Wait modemOperation{36'000'000};
};

// One firmware operation on a panel, or on a device behind it: sending an image, installing it, going back to the one
// before, asking for the versions. It has the panel's line to itself while it works, and gives it back in between.
class TCmdFirmwareUpload : public QObject {
  Q_OBJECT

 public:
  enum State {
    Idle = 0,
    Login = 1,
    AwaitLogin = 2,
    Start = 3,
    AwaitStart = 4,
    SendBlock = 7,
    AwaitBlock = 8,
    End = 10,
    AwaitEnd = 11,
    AskDownload = 12,
    AwaitDownload = 14,
    Upgrade = 15,
    AwaitUpgrade = 16,
    AskUpgrade = 17,
    Downloaded = 19,
    AwaitUpgradeStatus = 20,
    Upgraded = 21,
    Failed = 22,
    RecallVersions = 23,
    AwaitVersions = 24,
    AskVersion = 25,
    AwaitVersion = 26,
    AskVersions = 27,
    Rollback = 30,
    AwaitRollback = 31,
    AskRollback = 32,
    AwaitRollbackStatus = 33,
    RolledBack = 34,
    UsbRestartsAfterUpgrade = 36,
    UsbRestartsAfterRollback = 37,
    DialAfterUpgrade = 38,
    DialAfterRollback = 39,
  };
  static QString stateText(State state);  // empty: the one before stays

  TCmdFirmwareUpload(PanelCommunications& communications, ShellServices& shell, int panel,
                     const FirmwareTimings& timings = {});

  // What the next operation is about.
  void SetTarget(std::optional<quint8> node) { node_ = node; }  // the address of a device; nothing: the panel itself
  void SetDirectVersionQuery(bool direct) { directVersion_ = direct; }
  void SetImage(const QByteArray& version, const QByteArray& image);
  bool UpgradeAfterDownload = false;

  // Each ends what still runs.
  void StartDownload();
  void StartUpgrade();
  void StartRollback();
  void StartVersionRecall();
  void RequestStatus();
  void stop();

  State state() const { return state_; }
  int LastStatus() const { return lastStatus_; }  // as the device told it: 8 downloaded, 17 upgraded
  bool Busy() const { return busy_; }             // an installation was begun and its outcome isn't known yet
  bool IsSupported() const { return supported_; }
  // A transfer was broken off, or the image came to harm: there is nothing to install, nor to go back to.
  bool hasHalfAnImage() const;
  QString ActiveVersion() const { return activeVersion_; }
  QString OtherVersion() const { return otherVersion_; }
  int blocks() const;  // of the image, for this target
  int sentBlocks() const { return block_; }

 signals:
  void changed();

 private:
  using Wait = FirmwareTimings::Wait;

  void begin(State first);
  void enter(State state);
  void enterLater(State state);
  void RunStep();
  bool borrow();
  void logIn();
  void ask(State awaiting, const QByteArray& payload, Wait deadline);
  void install(State awaiting, const QByteArray& payload);
  void awaitOutcome();
  void askStatus(State awaiting);
  void sendBlock();
  qsizetype blockSize(qsizetype position) const;

  void answered(quint8 code, quint8 command, const QByteArray& data, bool isLate);
  bool isAskedFor(quint8 command, const QByteArray& data, bool isLate) const;
  void HandleReply(quint8 command, const QByteArray& data);
  void NotifyReply();
  void statusTold();
  void deadlinePassed();
  void sendAgain();
  bool mayTryAgain();
  void silent();
  void logInAgain(State next);
  void limitPassed();

  void fail(const QString& message);
  void finish(State outcome, const QString& message);
  void rest();

  PanelCommunications& communications_;
  ShellServices& shell_;
  const int panel_;
  const FirmwareTimings timings_;

  std::unique_ptr<BorrowedLine> line_;
  BorrowedLine::Kind kind_ = BorrowedLine::Kind::Steady;
  std::optional<quint8> node_;
  bool directVersion_ = false;
  QByteArray version_;
  QByteArray image_;

  State state_ = Idle;
  State afterLogin_ = Idle;
  QByteArray asked_;                                 // the last request
  QTimer deadline_;                                  // of the answer awaited, or of the next question
  QTimer limit_;                                     // of the whole operation
  QDeadlineTimer silence_{QDeadlineTimer::Forever};  // runs from the first status query without an answer
  std::optional<int> earlierStatus_;                 // the last one before an image was checked, or installed
  QDeadlineTimer earlierStatuses_;                   // until then a device may still tell that one
  int retries_ = 0;
  bool isRefused_ = false;   // the last request
  QDeadlineTimer refusals_;  // until then another one doesn't count
  int block_ = 0;            // acknowledged
  qsizetype position_ = 0;
  bool busy_ = false;
  bool isRecall_ = false;  // only the versions are asked for
  bool isBegun_ = false;   // the device acknowledged the installation
  bool supported_ = true;
  bool statusWanted_ = false;
  int lastStatus_ = 0;
  QString activeVersion_;
  QString otherVersion_;
};
