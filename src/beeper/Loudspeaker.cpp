#include "beeper/Loudspeaker.h"

#include <QFile>
#include <QMediaDevices>

namespace {

const QByteArray& samples() {
  constexpr int kWaveHeader = 44;
  static const QByteArray all = [] {
    QFile file(":/data/beep.wav");
    file.open(QFile::ReadOnly);
    return file.readAll().mid(kWaveHeader);
  }();
  return all;
}

QAudioFormat formatOfSamples() {
  QAudioFormat format;
  format.setSampleRate(22050);
  format.setChannelCount(1);
  format.setSampleFormat(QAudioFormat::Int16);
  return format;
}

}  // namespace

bool Loudspeaker::beep() {
  if (play()) return true;
  sink_.reset();  // the next beep tries anew
  return false;
}

// The whole beep is handed over at once, so it doesn't matter how busy the computer is meanwhile.
bool Loudspeaker::play() {
  const QAudioDevice device = QMediaDevices::defaultAudioOutput();
  if (device.isNull()) return false;
  if (!sink_ || device.id() != deviceId_) open(device);
  return stream_ && sink_->state() != QAudio::StoppedState && stream_->write(samples()) > 0;
}

void Loudspeaker::open(const QAudioDevice& device) {
  deviceId_ = device.id();
  sink_ = std::make_unique<QAudioSink>(device, formatOfSamples());
  sink_->setBufferSize(samples().size());
  stream_ = sink_->start();
}
