#pragma once

#include <QPointer>

#include "core/site/PanelCommunications.h"
#include "panel/engine/Engine.h"

// The engine as the rest of the suite sees it. It outlives the engines of the systems that go live one after the other.
class TCommunications : public PanelCommunications {
  Q_OBJECT

 public:
  TCommunications(TDataModule1& site, const EngineOptions& options);

  void start(int system) override;
  void stop(std::function<void()> then) override;
  bool isRunning() const override { return engine_ && !isStopping_; }
  void whenIdle(std::function<void()> then, int limitMilliseconds) override;

  std::optional<RunningPanel> FindDrova(int panel) const override;
  bool PortExists(int port) const override;
  bool PortUsesCom(int port, int com) const override;
  std::vector<PanelState> SaveState() const override;
  bool storesEvents() const override { return !isRunning() || !engine_->events.isFailing(); }
  void StoreEvent(int panel, const QByteArray& record) override;

  void Dial(int panel) override;
  void HangupModem() override;
  void setAutoAnswer(bool on, int rings) override;
  std::optional<ModemState> modemState(int port) const override;
  std::unique_ptr<BorrowedLine> borrowLine(int panel) override;
  bool hasHalfAnImage(int panel, std::optional<quint8> node) const override;
  void setHalfAnImage(int panel, std::optional<quint8> node, bool isHalf) override;
  bool isModemBusy() const override;
  bool isEngaged() const override;
  void resetMigrationSyncAsked() override { answers_->MigrationSyncAsked = OperatorAnswers::NotAsked; }
  void resetMigrationNamesAsked() override;
  void usbArrived(int com) override;
  void usbRemoved(int com) override;

  Engine* engine() const { return engine_.get(); }  // nullptr while nothing runs

 private:
  TDataModule1& site_;
  const EngineOptions options_;
  const std::shared_ptr<OperatorAnswers> answers_ = std::make_shared<OperatorAnswers>();
  std::unique_ptr<Engine> engine_;
  QSet<QString> halfImages_;  // systems, panels and nodes
  SharedCommit withoutTurns_{site_.database};
  EventStore withoutEngine_;  // for the record changes of a workplace that doesn't talk to the panels
  bool isStopping_ = false;
  std::vector<std::function<void()>> whenStopped_;
};
