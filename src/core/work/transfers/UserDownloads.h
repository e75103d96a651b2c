#pragma once

#include <QList>

#include "core/work/transfers/LostTimedCommands.h"

class CommandCount;
struct Command;
struct TDataModule1;

// Sends users to the panels in use: one panel, or all with panel 0; users first to last, or all of them when one of
// both is 0, which clears the panel's users first. Users belong to the system; each panel gets all who have a group in
// any. Panels that don't keep the times between which a user is valid get a timed command for each instead.
// False when they weren't queued, which has been told. Inside a transaction a database error is the caller's.
bool DownloadUsers(TDataModule1& site, int panel, int first, int last);

// For a panel on which he has just lost a card, a PIN or a group. It goes ahead of the transfers, and is only ever a
// second command: the first keeps its place in the queue, so the panel ends up as it would have without.
Command urgentDownload(int user, int panel);

// A piece for Steps that sends the users who have a start or an end, from this number on; false after the last. A
// UserRefusal when too many commands are waiting.
bool downloadNextUserWithDates(TDataModule1& site, int& next);

void removeTimedCommands(TDataModule1& site, int user);

// For users whom an upload finds in a panel: the timed commands that it lacks, as where it was deleted and added again.
void addLackingTimedCommands(TDataModule1& site, int panel, const QList<int>& users);
void moveTimedCommands(TDataModule1& site, int user);  // those that there are, after an upload has brought other dates

// The timed commands that panels in use lack, as all users' dates ask for them now, in pieces. What fell due since a
// panel was last told is queued too, and so goes at once.
class TimedCommandsOfAll {
 public:
  TimedCommandsOfAll(TDataModule1& site, const ToldUntil& told) : site_(&site), told_(told) {}

  bool queueMore();  // inside a transaction; false after the last

 private:
  bool takeNextUsers();

  TDataModule1* site_;
  ToldUntil told_;
  int first_ = 0, last_ = 0;  // user numbers
  QList<int> panels_;         // that still wait for these users
};

// Users for one panel, as DownloadUsers() but in pieces: there may be 65,535, with two timed commands each.
class UserDownload {
 public:
  enum class Result { More, Done, Refused };

  UserDownload(TDataModule1& site, int panel, int first, int last);

  // Adds the next users to the count; false when those were the last.
  bool countUsers(int& next, int& count) const;
  void countCommands(int users, CommandCount& count) const;

  Result queueMore();  // inside a transaction

 private:
  TDataModule1& site_;
  int panel_;
  bool isOfAll_;
  int first_, last_;  // user numbers
  int nextTimed_ = first_;
  int next_ = first_;
};
