/*
 * Queues a step for the event loop, and runs it earlier if input reaches a window first. The Step
 * belongs to its owner, so the step is dropped if the owner goes before it ran.
 */
#include "windows/widgets/NextInput.h"

#include <QCoreApplication>
#include <QEvent>

namespace {

class Step : public QObject {
 public:
  Step(QObject* owner, const std::function<void()>& step) : QObject(owner) {
    QCoreApplication::instance()->installEventFilter(this);
    const auto go = [this, step] {
      QCoreApplication::instance()->removeEventFilter(this);
      deleteLater();
      step();
    };
    QMetaObject::invokeMethod(this, go, Qt::QueuedConnection);
  }

 private:
  // What was typed before a question could be read is for nobody.
  bool eventFilter(QObject* receiver, QEvent* event) override {
    const bool isInput = event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress ||
                         event->type() == QEvent::MouseButtonRelease;
    if (!isInput || !receiver->isWindowType()) return false;
    bool hasAsked = false;
    // This call is queued for another object, so sendPostedEvents below doesn't deliver it. Only
    // an event loop inside the step does, such as that of a question, and then the waiting input
    // is swallowed.
    QObject asking;
    QMetaObject::invokeMethod(&asking, [&hasAsked] { hasAsked = true; }, Qt::QueuedConnection);
    QCoreApplication::sendPostedEvents(this, QEvent::MetaCall);
    return hasAsked;
  }
};

}  // namespace

void beforeNextInput(QObject* owner, const std::function<void()>& step) {
  new Step(owner, step);
}
