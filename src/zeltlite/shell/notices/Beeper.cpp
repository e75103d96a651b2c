#include "zeltlite/shell/notices/Beeper.h"

#include <QApplication>
#include <QAudioDevice>
#include <QMediaDevices>
#include <QUrl>

void Beeper::beep() {
  if (!sound_) {
    Q_INIT_RESOURCE(shell);
    sound_ = std::make_unique<QSoundEffect>();
    sound_->setSource(QUrl("qrc:/data/beep.wav"));
  }
  if (QMediaDevices::defaultAudioOutput().isNull() || sound_->status() == QSoundEffect::Error)
    return QApplication::beep();
  sound_->play();
}
