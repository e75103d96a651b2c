#include "zeltlite/shell/notices/Beeper.h"

#include <QApplication>
#include <QFile>
#include <QMediaDevices>

static QByteArray readSamples() {
  constexpr int kWaveHeader = 44;
  Q_INIT_RESOURCE(shell);
  QFile file(":/data/beep.wav");
  file.open(QFile::ReadOnly);
  return file.readAll().mid(kWaveHeader);
}

namespace {

const QByteArray& samples() {
  static const QByteArray all = readSamples();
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

void Beeper::beep() {
  if (play()) return;
  sink_.reset();  // the next beep tries anew
  QApplication::beep();
}

// The whole beep is handed over at once, so it doesn't matter how busy this thread is meanwhile.
bool Beeper::play() {
  const QAudioDevice device = QMediaDevices::defaultAudioOutput();
  if (device.isNull()) return false;
  if (!sink_ || device.id() != deviceId_) open(device);
  return stream_ && sink_->state() != QAudio::StoppedState && stream_->write(samples()) > 0;
}

void Beeper::open(const QAudioDevice& device) {
  deviceId_ = device.id();
  sink_ = std::make_unique<QAudioSink>(device, formatOfSamples());
  sink_->setBufferSize(samples().size());
  stream_ = sink_->start();
}
