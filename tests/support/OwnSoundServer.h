#pragma once

#include <QStandardPaths>
#include <QTemporaryDir>
#include <algorithm>

#include "support/BuiltProgram.h"

// A sound server of the test's own, also for the programs that it starts. What its loudspeaker plays is recorded.
// Computers without PulseAudio are spared the test: many desktops have another server, which it would drive out.
class OwnSoundServer {
 public:
  OwnSoundServer() {
    qputenv("PULSE_SERVER", "unix:" + socket_.toUtf8());
    qputenv("PULSE_RUNTIME_PATH", folder_.path().toUtf8());
    start();
  }
  ~OwnSoundServer() { stop(); }

  static bool isInstalled() { return !QStandardPaths::findExecutable("pulseaudio").isEmpty(); }

  void start() {
    if (!isInstalled()) return;
    server_.start("pulseaudio", {"-n", "--daemonize=no", "--use-pid-file=no", "--exit-idle-time=-1", "-L",
                                 "module-null-sink sink_name=speaker rate=22050 channels=1 format=s16le", "-L",
                                 "module-native-protocol-unix auth-anonymous=1 socket=" + socket_});
    if (!comesTrue([this] { return QFile::exists(socket_); })) return;
    recorder_.start("parec", {"--device=speaker.monitor", "--rate=22050", "--channels=1", "--format=s16le"});
  }

  void stop() {
    for (QProcess* process : {&recorder_, &server_}) {
      process->kill();
      process->waitForFinished(kPatience);
    }
    QFile::remove(socket_);  // left behind by a server that was killed
  }

  // Whether it plays for half a beep.
  bool isHeard(int patience = kPatience) {
    constexpr int kLoud = 500, kHalfABeep = 3500;  // samples of 22,050 a second
    qsizetype heard = 0;
    return comesTrue(
        [&] {
          const QByteArray sound = recorder_.read(recorder_.bytesAvailable() & ~1);
          const auto* samples = reinterpret_cast<const qint16*>(sound.constData());
          heard += std::count_if(samples, samples + sound.size() / 2, [](int sample) { return sample > kLoud; });
          return heard > kHalfABeep / 2;  // the other half of the wave is below zero
        },
        patience);
  }

 private:
  QTemporaryDir folder_;
  const QString socket_ = folder_.filePath("native");
  QProcess server_, recorder_;
};
