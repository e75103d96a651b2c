#pragma once

#include <QObject>
#include <QTimer>
#include <memory>

class AutoRestore;
class InstanceLock;
class MorvaApplication;
class TBackupkeeper_Form;
struct DatabaseAlias;

// The course of backupkeeper, from the checks at its start to its end. Its first argument may be "hide",
// "AutoRestore", kRestoreDamaged or kForSchedules.
class KeeperProgram : public QObject {
 public:
  explicit KeeperProgram(MorvaApplication& application);
  ~KeeperProgram() override;

  void start();

 private:
  void leaveItToTheFirst();
  void open(const DatabaseAlias& alias);
  void clearAway();
  void followTheSite();
  void giveWayToNewer();
  void startAnew();
  void end();

  MorvaApplication& application_;
  const QString argument_;
  std::unique_ptr<InstanceLock> backupkeeperApp;
  std::unique_ptr<TBackupkeeper_Form> form_;
  std::unique_ptr<AutoRestore> autoRestore_;
  QTimer nextLook_;
};
