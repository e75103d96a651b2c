#pragma once

#include <QDateTime>
#include <QDeadlineTimer>
#include <QList>

struct TDataModule1;

// While the computer's clock is ahead, users start and expire too early. Once it has been set right, they are as their
// dates say again. But a clock may also have fallen behind, and must not let in whoever has expired long since: so
// first a panel has to tell an event of about the same time.
class PrematureTerms {
 public:
  PrematureTerms(TDataModule1& site, int system) : site_(site), system_(system) {}

  void undo(const QDateTime& now);  // for a moment at most: the next calls go on with it

 private:
  bool isQueueLong() const;
  void recall();
  void remember(const QDateTime& latest);
  bool doesAPanelAgree(const QDateTime& now) const;
  bool undoNext(const QDateTime& now);
  void letInAgain(int user);
  void finish(const QDateTime& now);
  void sendMissedChanges(const QDateTime& now);
  void tell();

  TDataModule1& site_;
  const int system_;
  QDateTime latest_;  // that the clock has shown, but for an hour
  QDeadlineTimer nextLook_{0};
  int lastUser_ = 0;  // that has been looked at
  bool isAnyoneSent_ = false;
  QList<int> stayExpired_;
};
