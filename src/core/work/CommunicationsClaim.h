#pragma once

#include <QDeadlineTimer>
#include <QTimer>
#include <functional>

#include "core/site/Marks.h"

class DatabaseError;
class PanelCommunications;
struct TDataModule1;

// One program at a time runs the communications of a database: the one that holds the claim. This starts and stops
// them accordingly. It takes over from a program that has ended, and hands back to the computer that activated the
// system, since the lines are wired there. It keeps the session's GlobalSystemLive true to the database.
//
// On a server the claim is renewed every few seconds. A program that couldn't renew it falls silent well before another
// may take it, also when it stood still in between: the engine asks Session::mayDrive before every frame.
class CommunicationsClaim : public QObject {
  Q_OBJECT

 public:
  // Tests shorten the second.
  CommunicationsClaim(TDataModule1& site, PanelCommunications& communications, Workplace workplace = Workplace::here(),
                      std::chrono::milliseconds second = std::chrono::seconds(1));
  ~CommunicationsClaim() override;

  void start();                           // with the current system
  void stop(std::function<void()> then);  // for good; then() runs when the ports are closed and the claim is free

  // Stops what runs, makes this the current system, and goes on with it. then() runs after that.
  void changeSystem(int system, std::function<void()> then);
  bool isLeavingSystem() const;  // and still closes its lines
  // The operator has stored this system here. If that made it the live one, this is where its lines are.
  void noteActivation(int system);

  // Why this program can't do what needs the line or its answers, as a sentence for the operator; empty when it can.
  const QString& refusal() const { return refusal_; }

  // In a copy of a database, whose claim nobody holds. Else the panels would be unwatched until it has lapsed.
  static void forget(TMyDatabase& copy);

 signals:
  void changed();                      // the refusal, the current system or whether it is live
  void liveSystemChanged(int system);  // by another program; repeated now and then until it is the current one
  // The line, of a program that had ended before this one began, which takes a while to see on a server; or of this one
  // before a long rest, such as the computer's sleep.
  void inherited();

 private:
  void look();
  void decide();
  void keepDriving(bool isLive);
  void standBy(bool isLive);
  void follow(int live);
  bool take();
  void release();
  void askBack(const Mark& claim);
  bool isAskedBack();
  int nearness(const Workplace& workplace);
  bool renew();
  bool mayDrive();
  void drive();
  void halt(std::function<void()> then = {});
  void haltAtOnce(std::function<void()> then = {});
  void failed(const DatabaseError& error);
  void show(const QString& refusal);
  void showFault(const QString& fault);
  int liveSystem();

  TDataModule1& site_;
  PanelCommunications& communications_;
  const std::chrono::milliseconds second_;
  Marks marks_;
  QTimer clock_;

  bool isDriving_ = false;  // from the IP mapping until the order to stop
  bool wasDriving_ = false;
  std::optional<Mark> found_;  // the claim, at the first look
  int halts_ = 0;              // that are under way
  int next_ = 0;               // system that was chosen last; 0: none
  int run_ = 0;                // another number with every start and stop

  std::chrono::milliseconds renewed_{0};  // since the computer's start
  bool hasLapsed_ = false;                // stays until the claim is taken anew
  bool hasRested_ = false;                // and nobody has been told yet
  QDeadlineTimer nextRequest_;

  std::optional<int> knownLive_;  // that there is no need to follow
  QDeadlineTimer nextReminder_;
  int busyLooks_ = 0;
  bool isTaken_ = false;  // by another program, at the last look
  QString fault_;         // why no alarm comes
  QString refusal_;
  std::pair<int, bool> shown_;  // system, and whether it is live
};
