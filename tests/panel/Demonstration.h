#pragma once

#include <QTimer>

#include "panel/SimulatedPanel.h"

namespace sim {

// Of every building, numbered from 1.
inline const std::vector<const char*> kUsers{"Ada Winter",   "Ben Okafor", "Clara Lind",
                                             "David Moreau", "Elif Kaya",  "Frank Bauer"};

struct Building;
struct Story;

// A small building around a panel: areas, inputs, doors and users with their names, as an installer would have
// programmed them, and what happens there now and then. People come and go, somebody forgets a door, the mains fail;
// inputs of an armed area raise alarms. They may do what the panel was programmed with since.
class Demonstration : public QObject {
 public:
  // Buildings repeat after the third.
  Demonstration(SimulatedPanel& panel, int building);

  void live(std::chrono::milliseconds meanPause);
  void raiseAlarm(int input);
  int answerAt(int door, int user) const;  // the type of event
  bool mayArm(int area, int user) const;

 private:
  void program();
  void writeCommunications();
  void write(quint8 code, int device, int numberBytes, qsizetype length, QByteArray content, const char* name,
             quint8 node = 0);
  void describe(quint8 code, int device, const char* name);
  int word(const char* text);
  void planNext();
  void tell(const Story& story);
  void play(const Story& story, int number, int user);
  int someone(Device device) const;
  bool canHappen(const Change& change, int number) const;
  QByteArray programmed(quint8 code, int device) const;
  int groupOf(int user, qsizetype place) const;
  bool isRunning(int timeZone) const;
  int areaOf(int input) const;

  SimulatedPanel& panel_;
  const Building& building_;
  const bool isV8_;
  int words_ = 0;
  std::chrono::milliseconds meanPause_{0};
  QTimer next_;
};

}  // namespace sim
