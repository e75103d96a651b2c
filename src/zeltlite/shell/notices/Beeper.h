#pragma once

#include <QElapsedTimer>
#include <QProcess>

// The alarm's beep: a sound of the suite's own, since the system's beep is silent on many desktops. That one is used
// where no sound can be played.
//
// The program "beeper" plays it. Whatever becomes of the sound server, nobody waits for it here, where alarms come in.
class Beeper : public QObject {
  Q_OBJECT

 public:
  explicit Beeper(QObject* parent = nullptr);
  ~Beeper() override { player_.disconnect(this); }

  void beep();

 private:
  void takeAnswer();

  QProcess player_{this};
  QElapsedTimer silence_;  // since the first beep that hasn't been answered
};
