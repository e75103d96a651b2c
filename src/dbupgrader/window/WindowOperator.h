#pragma once

#include <array>

#include "database/longwork/LongJob.h"
#include "dbupgrader/run/UpdateOperator.h"

class TMorvaDatabaseUpdate;

// The operator at the window, as the run sees him from its own thread. A question holds up the run, never the window.
class WindowOperator : public UpdateOperator {
 public:
  WindowOperator(LongJob::Worker& worker, TMorvaDatabaseUpdate* window) : worker_(worker), window_(window) {}

  void showStatus(const QString& line) override;
  void showProgress(Gauge gauge, qint64 done, qint64 total) override;
  bool wantsToStop() override { return worker_.isCancelled(); }

  std::optional<QString> askMasterPassword(const QString& whyAgain) override;
  std::optional<CardChoice> askCardOptions(const QString& format) override;
  bool askToFlushImages(const QString& question) override;

 private:
  template <class Answer>
  Answer ask(auto open);

  LongJob::Worker& worker_;
  TMorvaDatabaseUpdate* const window_;          // touched only by what is posted
  std::array<std::optional<int>, 3> percents_;  // as last told, for each gauge
};
