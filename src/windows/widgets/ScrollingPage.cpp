#include "windows/widgets/ScrollingPage.h"

#include <QApplication>
#include <QMdiSubWindow>
#include <QScrollBar>
#include <QTimer>

ScrollingPage::ScrollingPage(QWidget* page) {
  setFrameShape(NoFrame);
  setFocusPolicy(Qt::NoFocus);
  setWidgetResizable(true);
  setWidget(page);
  connect(qApp, &QApplication::focusChanged, page, [this, page](QWidget*, QWidget* focus) {
    // A control that is clicked must stay under the mouse.
    if (page->isAncestorOf(focus) && !QApplication::mouseButtons()) ensureWidgetVisible(focus);
  });
  QTimer::singleShot(0, this, [this] { needed_ = sizeHint(); });  // what the window opened for
}

// With room for the bar, so that a page that is only too tall doesn't scroll sideways too.
QSize ScrollingPage::sizeHint() const {
  return widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0);
}

bool ScrollingPage::event(QEvent* event) {
  if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Show) growWindow();
  return QScrollArea::event(event);
}

// Only once for each need: the operator may make the window small again.
void ScrollingPage::growWindow() {
  if (!isVisible() || !needed_.isValid() || needed_.expandedTo(sizeHint()) == needed_) return;
  needed_ = needed_.expandedTo(sizeHint());
  QWidget* frame = parentWidget();
  while (frame && !qobject_cast<QMdiSubWindow*>(frame)) frame = frame->parentWidget();
  if (!frame || frame->isMaximized()) return;
  const QSize room = frame->parentWidget()->size() - QSize(frame->x(), frame->y());
  frame->resize((frame->size() + needed_ - size()).boundedTo(room).expandedTo(frame->size()));
}
