/*
 * Paints the page into a pixmap at the current scale and shows it on a label inside the scroll
 * area. A new page, fit or zoom goes through draw(), and so does a resize while a fit is set.
 * draw() settles scale_ before it paints and emits zoomed() at its end, when percent() is up to
 * date.
 */
#include "reports/windows/PageView.h"

#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

PageView::PageView(QWidget* parent) : QScrollArea(parent), sheet_(new QLabel) {
  setBackgroundRole(QPalette::Dark);
  setAlignment(Qt::AlignCenter);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);  // so that fitting doesn't change the room to fit in
  setWidget(sheet_);
  sheet_->resize(0, 0);
}

void PageView::showPage(Page page) {
  page_ = std::move(page);
  draw();
  verticalScrollBar()->setValue(0);
}

void PageView::fit(Fit fit) {
  fit_ = fit;
  draw();
}

void PageView::zoomBy(double factor) {
  scale_ *= factor;
  fit(Fit::None);
}

int PageView::percent() const {
  return qRound(100 * scale_ / trueScale());
}

void PageView::draw() {
  constexpr int kBorder = 12;
  constexpr double kSmallest = 0.2, kLargest = 3;
  if (!page_) return;
  const QSizeF room = maximumViewportSize() - QSize(kBorder, kBorder);
  if (fit_ != Fit::None) scale_ = room.width() / page_->size.width();
  if (fit_ == Fit::Page) scale_ = std::min(scale_, room.height() / page_->size.height());
  // Comes after the fitting, so a fitted page stays between 20 and 300 percent too.
  scale_ = std::clamp(scale_, kSmallest * trueScale(), kLargest * trueScale());

  const QSize size = (page_->size * scale_).toSize();
  // With a device pixel ratio of 2, a sheet of 600 by 800 gets 1200 by 1600 dots, while the
  // painter still counts 600 by 800.
  QPixmap picture(size * devicePixelRatioF());
  picture.setDevicePixelRatio(devicePixelRatioF());
  picture.fill(Qt::white);
  QPainter painter(&picture);
  painter.scale(scale_, scale_);
  paintPage(painter, *page_);
  painter.end();
  sheet_->setPixmap(picture);
  sheet_->resize(size);
  emit zoomed();
}

void PageView::resizeEvent(QResizeEvent* event) {
  QScrollArea::resizeEvent(event);
  if (fit_ != Fit::None) draw();
}

void PageView::wheelEvent(QWheelEvent* event) {
  const int turn = event->angleDelta().y();
  const QScrollBar* bar = verticalScrollBar();
  const bool isZoom = event->modifiers().testFlag(Qt::ControlModifier);
  // A plain turn scrolls until the bar stands at the end it is turned towards; from there on it
  // counts for turning pages.
  if (turn == 0 || (!isZoom && bar->value() != (turn > 0 ? bar->minimum() : bar->maximum())))
    return QScrollArea::wheelEvent(event);
  wheel_ += turn;
  // Small turns add up to a full step of 120, so four of 30 turn one page.
  if (std::abs(wheel_) < QWheelEvent::DefaultDeltasPerStep) return;
  wheel_ = 0;
  if (isZoom) return zoomBy(turn > 0 ? 1.25 : 0.8);
  emit turned(turn > 0 ? -1 : 1);
}
