#pragma once

#include <QString>
#include <optional>

// The format of the cards that every user is to get, by its code.
struct CardChoice {
  QString format;
  bool overwrites = false;
};

// Whoever watches a run and answers its questions: the window, or a test. Called on the run's thread, and no question
// comes inside a transaction.
class UpdateOperator {
 public:
  enum class Gauge { Overall, Step, Records };

  virtual ~UpdateOperator() = default;

  virtual void showStatus(const QString& line) = 0;
  virtual void showProgress(Gauge gauge, qint64 done, qint64 total) = 0;
  virtual bool wantsToStop() = 0;

  // Nothing: he declines.
  virtual std::optional<QString> askMasterPassword(const QString& whyAgain) = 0;
  virtual std::optional<CardChoice> askCardOptions(const QString& format) = 0;  // that the site's panels have
  virtual bool askToFlushImages(const QString& question) = 0;
};
