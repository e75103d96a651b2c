#include "zeltlite/shell/notices/Beeper.h"

#include <QApplication>
#include <QDir>

#include "machine/programs/Programs.h"

namespace {

constexpr int kPatience = 5000;  // milliseconds: a busy computer may take a while to start a program

}  // namespace

Beeper::Beeper(QObject* parent) : QObject(parent) {
  player_.setProgram(QDir(QCoreApplication::applicationDirPath()).filePath("beeper"));
  player_.setProcessChannelMode(QProcess::ForwardedErrorChannel);
  endWithThisProgram(player_);
  connect(&player_, &QProcess::readyReadStandardOutput, this, &Beeper::takeAnswer);
  connect(&player_, &QProcess::errorOccurred, this, [this] {
    silence_.invalidate();
    QApplication::beep();
  });
}

void Beeper::beep() {
  if (silence_.isValid() && silence_.hasExpired(kPatience)) player_.kill();  // it hangs; the next beep starts it anew
  if (player_.state() == QProcess::NotRunning) player_.start();
  if (!silence_.isValid()) silence_.start();
  player_.write("!");
}

void Beeper::takeAnswer() {
  silence_.invalidate();
  if (player_.readAllStandardOutput().contains('0')) QApplication::beep();
}
