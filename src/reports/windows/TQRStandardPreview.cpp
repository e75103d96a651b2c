#include "reports/windows/TQRStandardPreview.h"

#include <QMdiSubWindow>
#include <QShortcut>
#include <QSpinBox>
#include <QToolBar>

#include "reports/windows/PageView.h"
#include "reports/windows/PageWindows.h"
#include "windows/program/Help.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/Pictures.h"

namespace {
constexpr int kPreviewHelp = 1100;
constexpr double kZoomStep = 1.25;
}  // namespace

TQRStandardPreview::TQRStandardPreview(const PageJob& job, PageWindows& windows)
    : job_(job),
      windows_(windows),
      tools_(new QToolBar),
      warning_(warningBar()),
      view_(new PageView),
      number_(new QSpinBox),
      status_(new QLabel) {
  setWindowTitle(job.title);
  tools_->setIconSize({20, 20});
  createPageCommands();
  createViewCommands();
  createOutputCommands();
  status_->setMargin(3);

  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  for (QWidget* part : QList<QWidget*>{tools_, warning_, view_, status_}) layout->addWidget(part, part == view_);
  warning_->hide();
  setMinimumWidth(tools_->sizeHint().width());
  setFocusProxy(view_);
  if (job.showsWholePage) view_->fit(PageView::Fit::Page);

  connect(view_, &PageView::zoomed, this, &TQRStandardPreview::showState);
  connect(view_, &PageView::turned, this, [this](int pages) { goTo(shown_ + pages); });
  connect(&counting_, &QTimer::timeout, this, &TQRStandardPreview::countPages);
  connect(making_.get(), &LongJob::finished, this, &TQRStandardPreview::finished);
  counting_.start(10);
  job.start(*making_, [make = job.make, pages = pages_](LongJob::Worker& worker) { make(worker, *pages); });
  showState();
}

QAction* TQRStandardPreview::addCommand(const QIcon& picture, const QString& name, const QList<QKeySequence>& keys,
                                        const std::function<void()>& command) {
  QAction* action = tools_->addAction(picture, name, this, command);
  action->setObjectName(name);
  action->setShortcuts(keys);
  action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
  action->setToolTip(QString("%1 (%2)").arg(name, keys.first().toString()));
  addAction(action);
  return action;
}

void TQRStandardPreview::createPageCommands() {
  first_ = addCommand(icon(Picture::First), "First page", {Qt::Key_Home, Qt::CTRL | Qt::Key_Home}, [this] { goTo(1); });
  prior_ = addCommand(icon(Picture::Prior), "Prior page", {Qt::Key_PageUp}, [this] { goTo(shown_ - 1); });
  tools_->addWidget(number_);
  next_ = addCommand(icon(Picture::Next), "Next page", {Qt::Key_PageDown}, [this] { goTo(shown_ + 1); });
  last_ = addCommand(icon(Picture::Last), "Last page", {Qt::Key_End, Qt::CTRL | Qt::Key_End}, [this] { goTo(count_); });
  tools_->addSeparator();

  number_->setRange(1, 999'999);
  number_->setButtonSymbols(QSpinBox::NoButtons);
  number_->setAlignment(Qt::AlignCenter);
  number_->setToolTip("Go to page (Ctrl+G)");
  connect(number_, &QSpinBox::editingFinished, this, [this] {
    goTo(number_->value());
    if (number_->hasFocus()) view_->setFocus();
  });
  const auto addKey = [this](QKeySequence key, const std::function<void()>& command) {
    connect(new QShortcut(key, this, nullptr, nullptr, Qt::WidgetWithChildrenShortcut), &QShortcut::activated, command);
  };
  addKey(Qt::CTRL | Qt::Key_G, [this] {
    number_->setFocus();
    number_->selectAll();
  });
  addKey(Qt::Key_F1, [this] { showHelp(this, kPreviewHelp); });
  addKey(Qt::Key_Escape, [this] { state_ == State::Making ? stop_->trigger() : closeWindow(); });
}

void TQRStandardPreview::createViewCommands() {
  addCommand(icon(Picture::ZoomOut), "Zoom out", {Qt::Key_Minus, QKeySequence::ZoomOut},
             [this] { view_->zoomBy(1 / kZoomStep); });
  addCommand(icon(Picture::ZoomIn), "Zoom in", {Qt::Key_Plus, QKeySequence::ZoomIn},
             [this] { view_->zoomBy(kZoomStep); });
  addCommand(icon(Picture::FitPage), "Fit page", {Qt::CTRL | Qt::Key_0}, [this] { view_->fit(PageView::Fit::Page); });
  addCommand(icon(Picture::FitWidth), "Fit width", {Qt::CTRL | Qt::Key_1},
             [this] { view_->fit(PageView::Fit::Width); });
  tools_->addSeparator();
}

void TQRStandardPreview::createOutputCommands() {
  addCommand({}, "Setup", {Qt::CTRL | Qt::SHIFT | Qt::Key_P}, [this] { windows_.setUp(this); });
  print_ = addCommand(icon(Picture::Print), "Print", {Qt::CTRL | Qt::Key_P}, [this] { print(); });
  save_ =
      addCommand(icon(Picture::Save), "Save", {Qt::CTRL | Qt::Key_S}, [this] { windows_.save(this, job_, pages_); });
  tools_->addSeparator();
  stop_ = addCommand({}, "Stop", {Qt::CTRL | Qt::Key_Period}, [this] {
    if (making_) making_->cancel();
  });
  stop_->setToolTip("Stop (Esc)");
  addCommand({}, "Close", {Qt::CTRL | Qt::Key_W}, [this] { closeWindow(); });
}

void TQRStandardPreview::goTo(int number) {
  if (count_ == 0) return;
  number = std::clamp(number, 1, count_);
  number_->setValue(number);
  if (std::exchange(shown_, number) != number) view_->showPage(pages_->page(number - 1));
  showState();
}

void TQRStandardPreview::countPages() {
  count_ = pages_->count();
  if (count_ > 0 && shown_ == 0) {
    counting_.setInterval(250);
    goTo(1);
  }
  showState();
}

void TQRStandardPreview::finished(const LongJob::Outcome& outcome) {
  state_ = outcome.succeeded() ? State::Complete : State::Incomplete;
  countPages();
  counting_.stop();
  warning_->setText("This report is incomplete: " + (outcome.error ? outcome.error->message() : "it was stopped."));
  warning_->setVisible(state_ == State::Incomplete);
  if (outcome.error) job_.tellFailure(*outcome.error, window());
}

void TQRStandardPreview::showState() {
  for (QAction* back : {first_, prior_}) back->setEnabled(shown_ > 1);
  for (QAction* forward : {next_, last_}) forward->setEnabled(shown_ < count_);
  const bool isReady = state_ == State::Complete && count_ > 0;
  print_->setEnabled(isReady && !isAskingPrinter_);
  save_->setEnabled(isReady);
  stop_->setEnabled(state_ == State::Making);
  if (count_ == 0) return status_->setText(state_ == State::Making ? "Making the first page..." : "There is no page.");
  status_->setText(QString("Page %1 of %2%3   %4 %")
                       .arg(shown_)
                       .arg(count_)
                       .arg(state_ == State::Making ? " so far" : "")
                       .arg(view_->percent()));
}

void TQRStandardPreview::print() {
  isAskingPrinter_ = true;
  showState();
  windows_.printOrAsk(this, job_, pages_, [this] {
    isAskingPrinter_ = false;
    showState();
  });
}

void TQRStandardPreview::closeWindow() {
  auto* frame = qobject_cast<QMdiSubWindow*>(parentWidget());
  frame ? frame->close() : close();
}

void TQRStandardPreview::closeEvent(QCloseEvent* event) {
  counting_.stop();
  making_.reset();
  QWidget::closeEvent(event);
}
