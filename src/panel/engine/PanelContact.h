#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <set>
#include <vector>

class Engine;
class TDrova;

// What the operator has answered once and isn't asked again until the program ends.
struct OperatorAnswers {
  enum Answer { NotAsked, Asked, Yes, No };
  Answer MigrationSyncAsked = NotAsked;
  bool MigrationNamesAsked = false;
};

// A mark of the system whose operator doesn't want the names that a conversion has brought to be sent.
inline const QString kNamesRefused = "names refused";

// What follows when a panel falls silent, answers again, and has told what it is.
class PanelContact {
 public:
  PanelContact(Engine& engine, std::shared_ptr<OperatorAnswers> answers)
      : engine_(engine), answers_(std::move(answers)) {}

  const QByteArray& login(TDrova& panel);  // with the password that its record has now
  void lost(TDrova& panel);
  void cutOff(TDrova& panel);  // as a line without its plug, or after a call: nobody tries to reach it
  void hungUp(TDrova& panel);  // after a call that has served its purpose
  void refusesLogin(TDrova& panel);
  void loggedIn(TDrova& panel);  // after a silence it is asked what it is
  void firmwareChanged(TDrova& panel);
  void queueIsCleared();
  void catchUp();  // with what the database refused, or the operator has cleared away
  void storeType(const TDrova& panel);
  void check(TDrova& panel);  // whether it is what its record says

 private:
  void askWhatItIs(TDrova& panel);
  void storeEvent(const TDrova& panel, quint8 kind);
  void offerSynchronisation(int panel);
  void offerNames(int panel);
  void Synchronise(int panel);
  void tellUnknownUsers(const TDrova& panel);
  void deactivate(TDrova& panel);

  Engine& engine_;
  const std::shared_ptr<OperatorAnswers> answers_;
  std::set<int> unasked_;            // what they are
  std::vector<int> unsynchronised_;  // wait for the operator's answer
};
