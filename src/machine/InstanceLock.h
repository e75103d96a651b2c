#pragma once

#include <QLocalServer>

// Lets a program run once on each site's database folder, as "MorvaMainApp" for the main program. The name is free
// again the moment the program ends, however it ends.
class InstanceLock : public QObject {
  Q_OBJECT

 public:
  explicit InstanceLock(const QString& name, QObject* parent = nullptr);

  // False when another instance has the name; that one has been told startedAgain().
  bool isHeld() const { return held_; }

  // Whether any program has the name now.
  static bool isTaken(const QString& name);

 signals:
  void startedAgain();  // somebody started the program once more: show yourself

 private:
  QLocalServer server_;
  bool held_ = false;
};
