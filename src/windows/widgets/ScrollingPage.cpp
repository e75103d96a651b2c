#include "windows/widgets/ScrollingPage.h"

#include <QApplication>
#include <QScrollBar>

ScrollingPage::ScrollingPage(QWidget* page) {
  setFrameShape(NoFrame);
  setFocusPolicy(Qt::NoFocus);
  setWidgetResizable(true);
  setWidget(page);
  connect(qApp, &QApplication::focusChanged, page, [this, page](QWidget*, QWidget* focus) {
    // A control that is clicked must stay under the mouse.
    if (page->isAncestorOf(focus) && !QApplication::mouseButtons()) ensureWidgetVisible(focus);
  });
}

// With room for the bar, so that a page that is only too tall doesn't scroll sideways too.
QSize ScrollingPage::sizeHint() const {
  return widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0);
}
