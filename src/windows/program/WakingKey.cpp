/*
 * Sits as an event filter on the application object and swallows a button key that comes after a
 * pause of at least darkAfter_. Key presses, clicks, mouse moves and the wheel all restart the
 * pause, but only a key press can be held back.
 */
#include "windows/program/WakingKey.h"

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>
#include <algorithm>

namespace {

bool isInput(const QEvent& event) {
  return event.type() == QEvent::KeyPress || event.type() == QEvent::MouseButtonPress ||
         event.type() == QEvent::MouseMove || event.type() == QEvent::Wheel;
}

// Who types a text may have thought about the next word for long.
bool pressesButtons(const QKeyEvent& key) {
  const QWidget* focus = QApplication::focusWidget();
  const bool isTyping = focus && focus->testAttribute(Qt::WA_InputMethodEnabled);
  constexpr Qt::Key kKeys[] = {Qt::Key_Space, Qt::Key_Return, Qt::Key_Enter, Qt::Key_Escape};
  return !isTyping && std::ranges::find(kKeys, key.key()) != std::end(kKeys);
}

}  // namespace

WakingKey::WakingKey(QObject* application, std::chrono::milliseconds darkAfter)
    : QObject(application), darkAfter_(darkAfter), dark_(darkAfter) {
  application->installEventFilter(this);
}

bool WakingKey::eventFilter(QObject* /*receiver*/, QEvent* event) {
  if (!isInput(*event)) return false;
  // Asked before the next line renews the deadline, which would hide the pause.
  const bool isFirst = dark_.hasExpired();
  dark_.setRemainingTime(darkAfter_);
  if (event->type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<const QKeyEvent&>(*event);
  // Repeats of a key held down share the verdict on its first press, which has already renewed the
  // deadline: judged anew, the second event would get through.
  if (!key.isAutoRepeat()) isHeld_ = isFirst && pressesButtons(key);
  return isHeld_;
}
