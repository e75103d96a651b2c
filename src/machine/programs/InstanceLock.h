#pragma once

#include <QLocalServer>
#include <optional>

// The main program's name, and the maintenance program's.
inline const QString kMainProgramRuns = "MorvaMainApp";
inline const QString kKeeperRuns = "backupkeeperApp";

// Starts the maintenance program for its schedules alone, with no icon in the tray: its window opens only from Morva's
// menu, which asks for the right. As a wish, it makes a running one go on so, or end when no job waits.
inline const QString kForSchedules = "schedules";

// Starts its Auto-Restore for a main program that has found the database damaged. The site's own latest backups come
// back without the right that "AutoRestore" asks for: whoever is on duty can't wait for somebody who has it.
inline const QString kRestoreDamaged = "RestoreDamaged";

// Held beside the main program's own name for as long as a restore keeps that program out.
inline const QString kRestoreRuns = "MorvaRestore";

// The name of an abstract local socket, which another site on this computer doesn't share.
QString onThisSite(const QString& name);

// Anybody on the computer can call such a socket, or listen on it.
bool isOfOwnUser(const QLocalSocket& socket);

// Lets a program run once on each site's database folder. The name is free again the moment the program ends, however
// it ends.
class InstanceLock : public QObject {
  Q_OBJECT

 public:
  explicit InstanceLock(const QString& name, QObject* parent = nullptr);

  // False when another instance has the name; that one has been told startedAgain().
  bool isHeld() const { return held_; }

  // Whether any program has the name now.
  static bool isTaken(const QString& name);

  // The id of the process that has it; 0 when that can't be seen from here.
  static std::optional<qint64> holderOf(const QString& name);

  // Whether a program of another user has it, whose windows can't be seen here.
  static bool isOthers(const QString& name);
  static QString accountOf(const QString& name);  // under which the program that has it runs

  // Hands a wish to the program that has the name. False when there is none, or it is another user's, which won't take
  // it.
  static bool ask(const QString& name, const QByteArray& wish);

 signals:
  void asked(const QByteArray& wish);  // by a program of the same user only: anybody can call
  void startedAgain();                 // somebody started the program once more: show yourself

 private:
  QLocalServer server_;
  bool held_ = false;
};
