#pragma once

#include <QAudioDevice>
#include <QAudioSink>
#include <memory>

// The alarm's beep: a sound of the suite's own, since the system's beep is silent on many desktops. That one is used
// where no sound can be played.
//
// Not a QSoundEffect: that plays on the first device instead of the chosen one, and on a busy computer it falls silent
// for good after a few beeps.
class Beeper : public QObject {
  Q_OBJECT

 public:
  using QObject::QObject;

  void beep();

 private:
  bool play();
  void open(const QAudioDevice& device);

  QByteArray deviceId_;
  std::unique_ptr<QAudioSink> sink_;  // made for the first beep: looking for sound devices takes time
  QIODevice* stream_ = nullptr;       // the sink's
};
