#pragma once

#include <QAudioDevice>
#include <QAudioSink>
#include <memory>

// Plays the beep on the sound device that the desktop has chosen.
//
// Not a QSoundEffect: that plays on the first device instead of the chosen one, and on a busy computer it falls silent
// for good after a few beeps.
class Loudspeaker {
 public:
  bool beep();  // false where no sound can be played

 private:
  bool play();
  void open(const QAudioDevice& device);

  QByteArray deviceId_;
  std::unique_ptr<QAudioSink> sink_;
  QIODevice* stream_ = nullptr;  // the sink's
};
