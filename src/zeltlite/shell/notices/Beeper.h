#pragma once

#include <QSoundEffect>
#include <memory>

// The alarm's beep: a sound of the suite's own, since the system's beep is silent on many desktops. That one is used
// where no sound can be played.
class Beeper : public QObject {
  Q_OBJECT

 public:
  using QObject::QObject;

  void beep();

 private:
  std::unique_ptr<QSoundEffect> sound_;  // made for the first beep: it looks for the sound devices
};
