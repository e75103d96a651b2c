#include "zeltlite/shell/ChildWindows.h"

#include <QApplication>
#include <QDialog>
#include <QMdiSubWindow>
#include <QPainter>
#include <QResizeEvent>
#include <QShortcut>
#include <algorithm>
#include <optional>
#include <utility>

#include "machine/Folders.h"
#include "windows/WindowRegistry.h"
#include "windows/program/Box.h"

namespace {

constexpr int kMargin = 5;  // around monitoring windows
constexpr int kCascadeStep = 24;
constexpr int kCascadeLength = 8;

QWidget* frameOf(QWidget* window) {
  auto* frame = qobject_cast<QMdiSubWindow*>(window->parentWidget());
  return frame ? frame : window;
}

// Gives the keyboard back to whoever had it when this was made.
class KeyboardStays {
 public:
  explicit KeyboardStays(QMdiArea& area) : area_(area), active_(area.activeSubWindow()), focus_(qApp->focusWidget()) {}
  ~KeyboardStays() {
    if (active_) area_.setActiveSubWindow(active_);
    if (focus_) focus_->setFocus(Qt::OtherFocusReason);
  }

 private:
  QMdiArea& area_;
  QPointer<QMdiSubWindow> active_;
  QPointer<QWidget> focus_;
};

// An open question is closed as if nobody had answered it.
void closeQuestions() {
  closeBoxes();
  while (QWidget* question = QApplication::activeModalWidget()) {
    question->close();
    if (question == QApplication::activeModalWidget()) return;  // refuses, such as the login
  }
}

}  // namespace

ChildWindows::ChildWindows(Workspace& workspace, QWidget* parent) : QMdiArea(parent), workspace_(workspace) {
  setOption(DontMaximizeSubWindowOnActivation);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  wallpaper_.load(dataFile(DataFolder::Images, "largelogo.bmp"));
  connect(new QShortcut(QKeySequence("Ctrl+F4"), this), &QShortcut::activated, this, &QMdiArea::closeActiveSubWindow);
}

ChildWindows::~ChildWindows() {
  for (const Open& open : std::exchange(open_, {}))
    if (open.window) delete frameOf(open.window);
  qDeleteAll(subWindowList());  // those that were closing
}

void ChildWindows::paintEvent(QPaintEvent* event) {
  QMdiArea::paintEvent(event);
  QPainter painter(viewport());
  QRect place = wallpaper_.rect();
  place.moveCenter(viewport()->rect().center());
  painter.drawPixmap(place, wallpaper_);
  QFont large = font();
  large.setPointSizeF(large.pointSizeF() * 1.5);
  painter.setFont(large);
  painter.setPen(Qt::white);
  painter.drawText(viewport()->rect(), Qt::AlignCenter, hint_);
}

void ChildWindows::setHint(const QString& text) {
  hint_ = text;
  viewport()->update();
}

// Monitoring windows keep their part of the area, unless the operator has moved them.
void ChildWindows::resizeEvent(QResizeEvent* event) {
  for (const Open& open : open_) {
    if (!open.window || open.place == MonitorPlace::Anywhere) continue;
    QWidget* frame = frameOf(open.window);
    if (frame->geometry() == GetMonitorWindowBounds(open.place, event->oldSize()))
      frame->setGeometry(GetMonitorWindowBounds(open.place, event->size()));
  }
  QMdiArea::resizeEvent(event);
}

QWidget* ChildWindows::open(const WindowSpec& spec, Opening opening) {
  if (QWidget* window = spec.single ? find(spec.key) : nullptr) {
    BringFormForward(window, opening);
    return window;
  }
  std::optional<KeyboardStays> stays;
  if (opening == Opening::WithoutKeyboard) stays.emplace(*this);

  QWidget* window = spec.create(workspace_);
  window->setAttribute(Qt::WA_DeleteOnClose);
  open_.push_back({spec.key, window, spec.place});
  connect(window, &QObject::destroyed, this, [this, key = spec.key](const QObject* closed) {
    std::erase_if(open_, [closed](const Open& open) { return !open.window || open.window == closed; });
    emit openChanged(key, find(key));
  });
  if (auto* dialog = qobject_cast<QDialog*>(window)) {
    dialog->setParent(this->window(), dialog->windowFlags());
    dialog->setAttribute(Qt::WA_ShowWithoutActivating, opening == Opening::WithoutKeyboard);
    spec.staysOnTop ? dialog->show() : dialog->open();
  } else {
    QMdiSubWindow* frame = addSubWindow(window);
    connect(window, &QObject::destroyed, frame, &QObject::deleteLater);
    if (spec.staysOnTop) frame->setWindowFlag(Qt::WindowStaysOnTopHint);
    place(frame, spec.place);
    frame->show();
  }
  emit openChanged(spec.key, true);
  return window;
}

QWidget* ChildWindows::find(const QString& key) const {
  const auto found =
      std::find_if(open_.rbegin(), open_.rend(), [&](const Open& open) { return open.key == key && open.window; });
  return found == open_.rend() ? nullptr : found->window.data();
}

void ChildWindows::BringFormForward(QWidget* window, Opening opening) {
  std::optional<KeyboardStays> stays;
  if (opening == Opening::WithoutKeyboard) stays.emplace(*this);
  QWidget* frame = frameOf(window);
  if (frame->isMinimized()) frame->showNormal();
  frame->show();
  frame->raise();
  if (auto* child = qobject_cast<QMdiSubWindow*>(frame))
    setActiveSubWindow(child);
  else if (opening == Opening::WithKeyboard)
    frame->activateWindow();
}

bool ChildWindows::closeAll(QWidget* keep) {
  closeQuestions();
  const std::vector<Open> asked = open_;
  for (const Open& open : asked) {
    auto* work = open.window == keep ? nullptr : dynamic_cast<UnsavedWork*>(open.window.data());
    if (work && !work->mayClose()) return false;
  }
  discardAll(keep);
  return true;
}

void ChildWindows::discardAll(QWidget* keep) {
  closeQuestions();
  for (const Open& open : std::exchange(open_, {})) {
    if (open.window == keep && keep) {
      open_.push_back(open);
    } else if (open.window) {
      frameOf(open.window)->hide();
      frameOf(open.window)->deleteLater();
      emit openChanged(open.key, false);
    }
  }
}

void ChildWindows::place(QWidget* frame, MonitorPlace place) {
  if (place != MonitorPlace::Anywhere) {
    frame->setGeometry(GetMonitorWindowBounds(place));
    return;
  }
  // Below the alarm list, which always stays in sight, or beside it; each a little further than the one before.
  const QRect area = viewport()->rect();
  const QSize size = frame->sizeHint().boundedTo(area.size());
  const int step = kCascadeStep * (int(subWindowList().size() - 1) % kCascadeLength);
  const int below = GetMonitorWindowBounds(MonitorPlace::TopLeft).bottom() + kMargin + step;
  const bool isTall = size.height() > area.height() - below + step;
  const int left = isTall ? area.width() / 2 + kMargin : kMargin;
  frame->setGeometry(QRect(
      {std::min(left + step, area.width() - size.width()), std::clamp(below, 0, area.height() - size.height())}, size));
}

QRect ChildWindows::GetMonitorWindowBounds(MonitorPlace place) const {
  return GetMonitorWindowBounds(place, viewport()->size());
}

QRect ChildWindows::GetMonitorWindowBounds(MonitorPlace place, const QSize& area) {
  const int m = kMargin;
  const double w = area.width();
  const double h = area.height();
  QRectF bounds;
  switch (place) {
    case MonitorPlace::TopLeft:
      bounds = {double(m), double(m), w / 2 - 2 * m, h / 5 - 2 * m};
      break;
    case MonitorPlace::TopRight:
      bounds = {w / 2 + m, double(m), w / 2 - 2 * m, h / 5 - 2 * m};
      break;
    case MonitorPlace::Middle:
      bounds = {double(m), h / 5 - m + 10, w - 2 * m, 2 * h / 5 - 2 * m};
      break;
    case MonitorPlace::Bottom:
      bounds = {double(m), 3 * h / 5 - m + 10, w - 2 * m, 2 * h / 5 - 2 * m};
      break;
    default:
      bounds = {double(m), double(m), w - 2 * m, h - 2 * m};
  }
  return {qRound(bounds.x()), qRound(bounds.y()), qRound(bounds.width()), qRound(bounds.height())};
}

void ChildWindows::cascade() {
  for (QMdiSubWindow* frame : subWindowList()) frame->showNormal();
  cascadeSubWindows();
}

void ChildWindows::tile() {
  for (QMdiSubWindow* frame : subWindowList()) frame->showNormal();
  tileSubWindows();
}

void ChildWindows::minimizeAll() {
  for (QMdiSubWindow* frame : subWindowList()) frame->showMinimized();
}
