/*
 * Shows a blinking lamp with the state beside it, then the current step and a gauge. The state is
 * fetched: tick asks the given function once a second. Progress is handed in through showProgress.
 * The full step text stays in text_, so that each change of width can shorten it anew.
 */
#include "backupkeeper/window/StatusLine.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>

namespace {

constexpr int kLampSize = 16, kGaugeSteps = 1000;

// Indexed by the number of the State, so the rows must keep the order of that enum.
const struct {
  const char* text;
  QRgb colour;
} kStates[] = {{"Performing task. Please wait.", 0xF0B000},
               {"Ready for next task.", 0x2EA043},
               {"Error performing task.", 0xD02020}};

QPixmap lamp(const QColor& colour, qreal pixelRatio) {
  // At a pixel ratio of 2 the picture has 32 by 32 pixels, while the drawing below still counts in
  // 16 by 16.
  QPixmap picture(QSize(kLampSize, kLampSize) * pixelRatio);
  picture.setDevicePixelRatio(pixelRatio);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(colour.darker());
  painter.setBrush(colour);
  painter.drawEllipse(1, 1, kLampSize - 2, kLampSize - 2);
  return picture;
}

}  // namespace

StatusLine::StatusLine(std::function<State()> state)
    : state_(std::move(state)), Image1(new QLabel), lblStatus(new QLabel), step_(new QLabel), gauge_(new QProgressBar) {
  Image1->setFixedSize(kLampSize, kLampSize);
  lblStatus->setObjectName("lblStatus");
  // Room for the first text is kept while the label is blank, so the step beside it doesn't jump
  // with each blink.
  lblStatus->setMinimumWidth(fontMetrics().horizontalAdvance(kStates[0].text) + kLampSize);
  step_->setTextFormat(Qt::PlainText);
  // A long step must not widen the window; fitText cuts it to the width it gets.
  step_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  gauge_->setMaximum(kGaugeSteps);
  gauge_->setMaximumWidth(120);
  auto* layout = new QHBoxLayout(this);
  layout->setContentsMargins({});
  layout->addWidget(Image1);
  layout->addWidget(lblStatus);
  layout->addWidget(step_, 1);
  layout->addWidget(gauge_);
  // Needs the layout above, which showProgress activates.
  showProgress({});

  auto* timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, &StatusLine::tick);
  timer->start(1000);
  // Lights up soon after the start instead of a full second later.
  QTimer::singleShot(100, this, &StatusLine::tick);
}

void StatusLine::showProgress(const LongJob::Progress& progress) {
  gauge_->setVisible(progress.total > 0);
  // 100 done of 400 sets the gauge to 250 of 1000. A total of 0 hides it and is never divided by.
  if (progress.total > 0) gauge_->setValue(int(kGaugeSteps * progress.done / progress.total));
  text_ = progress.text;
  layout()->activate();  // the gauge may have come or gone
  fitText();
}

void StatusLine::resizeEvent(QResizeEvent* event) {
  QWidget::resizeEvent(event);
  fitText();
}

// Shortened in its middle, since a job's description ends with the system.
void StatusLine::fitText() {
  step_->setText(step_->fontMetrics().elidedText(text_, Qt::ElideMiddle, step_->width()));
}

// The lamp is lit for one second and grey for the next, and the text comes and goes with it.
void StatusLine::tick() {
  isOn_ = !isOn_;
  const auto& state = kStates[int(state_())];
  Image1->setPixmap(lamp(isOn_ ? QColor(state.colour) : QColor(Qt::lightGray), devicePixelRatioF()));
  lblStatus->setText(isOn_ ? state.text : "");
}
