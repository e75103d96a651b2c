#include "zeltlite/shell/ChildWindows.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDialog>
#include <QMdiSubWindow>
#include <QPainter>
#include <QResizeEvent>
#include <QScrollBar>
#include <QShortcut>
#include <QtMath>
#include <algorithm>
#include <utility>

#include "machine/files/Folders.h"
#include "windows/dialogs/Questions.h"
#include "windows/editor/TZeltForm.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "zeltlite/shell/AltKeys.h"
#include "zeltlite/shell/StrayPresses.h"

namespace {

constexpr int kMargin = 5;  // around monitoring windows
constexpr int kCascadeStep = 24;
constexpr int kCascadeLength = 8;
constexpr int kReturning = 1000;  // milliseconds

QWidget* frameOf(QWidget* window) {
  auto* frame = qobject_cast<QMdiSubWindow*>(window->parentWidget());
  return frame ? frame : window;
}

// A window is never crushed: where there is less room than it needs, the area scrolls.
void setBounds(QWidget* frame, const QRect& bounds) {
  frame->setGeometry({bounds.topLeft(), bounds.size().expandedTo(frame->minimumSizeHint())});
}

// As large as it wants to be, and so many steps from the corner, as far as the room allows.
void putInto(QWidget* frame, const QSize& wanted, const QRect& room, int steps = 0) {
  const QSize size = wanted.boundedTo(room.size());
  const QSize spare = room.size() - size;
  const int step = kCascadeStep * (steps % kCascadeLength);
  setBounds(frame, {room.topLeft() + QPoint(std::min(step, spare.width()), std::min(step, spare.height())), size});
}

// For the alarm list, which doesn't scroll: nobody could scroll to it.
void keepWithin(const QSize& room, QWidget* frame) {
  const QSize spare = (room - frame->size()).expandedTo({0, 0});
  frame->move(std::min(frame->x(), spare.width()), std::min(frame->y(), spare.height()));
}

// Qt offers the keyboard to a window's first control alone. If that is grey, none of the window's keys would work.
void focusFirstUsable(QWidget* window) {
  for (QWidget* control = window->nextInFocusChain(); control != window; control = control->nextInFocusChain())
    if (window->isAncestorOf(control) && control->isVisible() && control->isEnabled() &&
        control->focusPolicy() & Qt::TabFocus)
      return control->setFocus();
}

// Qt gives the keyboard to a window inside whenever it shows it, unless it is grey.
void showInside(QWidget* frame, Opening opening) {
  frame->setEnabled(opening == Opening::WithKeyboard);
  frame->showNormal();
  frame->setEnabled(true);
}

// Whoever closes a window goes on in the one that he came from. A window manager may prefer another, such as the one of
// an alarm that has come meanwhile, and gives that the keyboard for an instant.
class KeyboardReturns : public QObject {
 public:
  explicit KeyboardReturns(QObject* parent) : QObject(parent) { qApp->installEventFilter(this); }

  // After a click that was meant for the closed window, but gave the keyboard to the one below.
  void returnAgain() {
    QWidget* next = returning_.hasExpired() || used_.isEmpty() ? nullptr : used_.last().data();
    if (next && next->isVisible()) bringToFront(next);  // it may have closed meanwhile
  }

 private:
  bool eventFilter(QObject* object, QEvent* event) override {
    switch (event->type()) {
      case QEvent::ApplicationActivate:
        comesFromElsewhere();
        return false;
      case QEvent::KeyPress:
      case QEvent::MouseButtonPress:
        returning_ = {};
        use(QApplication::activeWindow());
        return false;
      case QEvent::WindowActivate: {
        const QWidget* question = QApplication::activeModalWidget();
        if (returning_.hasExpired() && (!question || question->isActiveWindow())) use(QApplication::activeWindow());
        return false;
      }
      case QEvent::Hide:
        if (const auto* window = qobject_cast<QWidget*>(object); window && window->isWindow() && !event->spontaneous())
          leave(*window);
        return false;
      default:
        return false;
    }
  }

  // Whoever goes on where he was, or answers a question first, still comes from the window before.
  void comesFromElsewhere() {
    const bool goesOn = !used_.isEmpty() && used_.last() && hasKeyboard(*used_.last());
    if (!goesOn && returning_.hasExpired() && !QApplication::activeModalWidget()) used_.clear();
  }

  void use(QWidget* window) {
    if (!window || window->isHidden()) return;
    used_.removeAll(window);
    used_ += window;
  }

  // A menu has the keyboard without taking it from its window.
  void leave(const QWidget& closed) {
    if (!hasKeyboard(closed) || closed.windowType() == Qt::Popup) return;
    used_.removeIf([&closed](const auto& window) { return !window || window == &closed || window->isHidden(); });
    if (used_.isEmpty() || used_.last()->isMinimized()) return;
    returning_.setRemainingTime(kReturning);
    bringToFront(used_.last());
  }

  static bool hasKeyboard(const QWidget& window) {
    return window.windowHandle() && window.windowHandle() == QGuiApplication::focusWindow();
  }

  QList<QPointer<QWidget>> used_;  // in the order of use
  QDeadlineTimer returning_;       // runs for a moment, or until something is pressed
};

// Qt only raises the window that becomes the active one. But that may lie below the alarm list, which has come by
// itself.
class ClickRaises : public QObject {
 public:
  explicit ClickRaises(QObject* parent) : QObject(parent) { qApp->installEventFilter(this); }

 private:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (event->type() != QEvent::MouseButtonPress) return false;
    for (auto* widget = qobject_cast<QWidget*>(object); widget; widget = widget->parentWidget())
      if (qobject_cast<QMdiSubWindow*>(widget)) widget->raise();
    return false;
  }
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
  setActivationOrder(ActivationHistoryOrder);  // of Ctrl+Tab
  setOption(DontMaximizeSubWindowOnActivation);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  new AltKeys(this);
  new ClickRaises(this);
  auto* keyboard = new KeyboardReturns(this);
  (new StrayPresses(this))->keptAway = [keyboard] { keyboard->returnAgain(); };
  connect(this, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* frame) {
    if (!frame) return;
    used_.removeAll(frame);
    used_ += frame;
  });
  wallpaper_.load(dataFile(DataFolder::Images, "largelogo.bmp"));
  connect(new QShortcut(QKeySequence("Ctrl+F4"), this), &QShortcut::activated, this, &QMdiArea::closeActiveSubWindow);
}

ChildWindows::~ChildWindows() {
  for (const Open& open : std::exchange(open_, {}))
    if (open.window) delete frameOf(open.window);
  qDeleteAll(subWindowList());  // those that were closing
}

// The window in use stays the active one while Morva is minimised or another program is used. Qt would give the
// keyboard to the one that has come last.
bool ChildWindows::eventFilter(QObject* object, QEvent* event) {
  const bool isHiding = event->spontaneous() && (event->type() == QEvent::Hide || event->type() == QEvent::Show);
  if (isHiding && object->isWidgetType() && (object == this || isAncestorOf(static_cast<QWidget*>(object))))
    return true;
  return event->type() != QEvent::ApplicationDeactivate && QMdiArea::eventFilter(object, event);
}

// Whoever closes a window goes on in the one that he came from. Qt would take the newest, also when it has come by
// itself.
bool ChildWindows::viewportEvent(QEvent* event) {
  if (event->type() != QEvent::ChildRemoved) return QMdiArea::viewportEvent(event);
  const QObject* closed = static_cast<QChildEvent*>(event)->child();
  used_.removeIf([closed](const auto& frame) { return !frame || frame == closed; });
  QList<QMdiSubWindow*> stack = subWindowList(StackingOrder);
  stack.removeIf([closed](const QObject* frame) { return frame == closed; });
  {
    const QSignalBlocker blocker(this);
    QMdiArea::viewportEvent(event);
  }
  QMdiSubWindow* next = used_.isEmpty() ? nullptr : used_.last();
  setActiveSubWindow(next);
  // Also when nobody has had the keyboard since an alarm brought Morva to the front.
  if (!isAncestorOf(window()->focusWidget())) (next ? next : window())->setFocus();
  const QWidget* alarms = find("TAlarmDlg");
  if (alarms && !stack.isEmpty() && stack.last() == alarms->parentWidget()) stack.last()->raise();
  return false;
}

void ChildWindows::paintEvent(QPaintEvent* event) {
  QMdiArea::paintEvent(event);
  QPainter painter(viewport());
  QRect place = wallpaper_.rect();
  place.moveCenter(viewport()->rect().center());
  painter.drawPixmap(place, wallpaper_);
}

void ChildWindows::resizeEvent(QResizeEvent* event) {
  QMdiArea::resizeEvent(event);
  placeMonitors();
  if (QWidget* alarms = find("TAlarmDlg")) keepWithin(viewport()->size(), frameOf(alarms));
}

// The alarm list stays in sight.
void ChildWindows::scrollContentsBy(int dx, int dy) {
  QMdiArea::scrollContentsBy(dx, dy);
  if (QWidget* alarms = find("TAlarmDlg")) frameOf(alarms)->move(frameOf(alarms)->pos() - QPoint(dx, dy));
}

QWidget* ChildWindows::open(const WindowSpec& spec, Opening opening) {
  if (QWidget* window = spec.single ? find(spec.key) : nullptr) {
    BringFormForward(window, opening);
    // A number is typed next, as when it was new. Whoever has begun a record goes on where he was.
    const auto* editor = dynamic_cast<TZeltForm*>(window);
    if (editor && !editor->isNew() && !editor->IsModified()) focusFirstUsable(window);
    return window;
  }
  QWidget* window = spec.create(workspace_);
  if (!window) return nullptr;
  window->setAttribute(Qt::WA_DeleteOnClose);
  open_.push_back({spec.key, window, spec.place, spec.needsLine});
  connect(window, &QObject::destroyed, this, [this, key = spec.key](const QObject* closed) {
    std::erase_if(open_, [closed](const Open& open) { return !open.window || open.window == closed; });
    emit openChanged(key, find(key));
    QMetaObject::invokeMethod(this, &ChildWindows::placeMonitors, Qt::QueuedConnection);
  });
  if (auto* dialog = qobject_cast<QDialog*>(window)) {
    dialog->setParent(this->window(), dialog->windowFlags());
    dialog->setAttribute(Qt::WA_ShowWithoutActivating, opening == Opening::WithoutKeyboard);
    spec.staysOnTop ? dialog->show() : dialog->open();
    dialog->raise();  // KDE leaves one without the keyboard below the window in use
    keepQuestionInFront();
  } else {
    QMdiSubWindow* frame = addSubWindow(window);
    connect(window, &QObject::destroyed, frame, &QObject::deleteLater);
    connect(frame, &QMdiSubWindow::windowStateChanged, this, &ChildWindows::placeMonitors, Qt::QueuedConnection);
    spec.place == MonitorPlace::Anywhere ? place(frame) : placeMonitors();
    showInside(frame, opening);
    if (opening == Opening::WithKeyboard && !window->focusWidget()) focusFirstUsable(window);
    putInFront(frame);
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
  QWidget* frame = frameOf(window);
  if (frame == currentSubWindow()) opening = Opening::WithKeyboard;  // it has it already
  // Maximised, one that comes by itself would hide the window that somebody types in.
  const bool hidesAll = opening == Opening::WithoutKeyboard && frame->isMaximized();
  if (frame->isMinimized() || hidesAll) showInside(frame, opening);
  frame->show();
  if (auto* child = qobject_cast<QMdiSubWindow*>(frame)) {
    if (opening == Opening::WithKeyboard) setActiveSubWindow(child);
    return putInFront(child);
  }
  frame->setAttribute(Qt::WA_ShowWithoutActivating, opening == Opening::WithoutKeyboard);
  frame->raise();
  if (opening == Opening::WithKeyboard) frame->activateWindow();
}

// An alarm's map hides the event log, but no window that somebody may type in. The alarm list comes above all.
void ChildWindows::putInFront(QMdiSubWindow* frame) {
  QMdiSubWindow* active = currentSubWindow();
  const auto isMonitor = [active](const Open& open) {
    return open.window && frameOf(open.window) == active && open.place != MonitorPlace::Anywhere;
  };
  const bool isTypedIn = active && active != frame && std::ranges::none_of(open_, isMonitor);
  isTypedIn ? frame->stackUnder(active) : frame->raise();
  const QWidget* alarms = find("TAlarmDlg");
  if (alarms && frame != active && !alarms->parentWidget()->isMaximized()) alarms->parentWidget()->raise();
}

bool ChildWindows::closeAll(QWidget* keep) {
  if (!mayCloseAll(keep)) return false;
  discardAll(keep);
  return true;
}

bool ChildWindows::mayCloseAll(QWidget* keep) {
  closeQuestions();
  if (QApplication::activeModalWidget()) return false;  // it goes on with its work, and may need its window for that
  QList<QPointer<QWidget>> asked;
  for (const Open& open : open_) asked += open.window;
  // A library puts its windows here by itself, and closes them too.
  for (const QMdiSubWindow* frame : subWindowList())
    if (!frame->isHidden() && !asked.contains(frame->widget())) asked += frame->widget();
  for (const QPointer<QWidget>& window : asked) {
    auto* work = window == keep ? nullptr : dynamic_cast<UnsavedWork*>(window.data());
    if (!work) continue;
    frameOf(window)->raise();  // its question names no record
    if (work->mayClose()) continue;
    if (window) BringFormForward(window);
    return false;
  }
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

void ChildWindows::closeThoseThatNeedLine() {
  const UnexpectedQuestions questions;
  for (const Open& open : std::vector(open_))
    if (open.window && open.needsLine) frameOf(open.window)->close();
}

// Below the alarm list or beside it, so that the pending alarms stay in sight; each a little further than the one
// before.
void ChildWindows::place(QWidget* frame) {
  const QRect area = viewport()->rect();
  const QRect alarms = GetMonitorWindowBounds(MonitorPlace::TopLeft);
  const QRect below = area.adjusted(kMargin, alarms.bottom() + kMargin, 0, 0);
  const QRect beside = area.adjusted(alarms.right() + 2 * kMargin, 0, 0, 0);
  const QSize wanted = frame->sizeHint();
  const QRect room = wanted.height() <= below.height() ? below : wanted.width() <= beside.width() ? beside : area;
  putInto(frame, wanted, room, int(subWindowList().size() - 1));
}

// Monitoring windows keep their part of the area, unless the operator has moved them.
void ChildWindows::placeMonitors() {
  for (Open& open : open_) {
    if (!open.window || open.place == MonitorPlace::Anywhere) continue;
    QWidget* frame = frameOf(open.window);
    if (!open.given.isNull() && frame->geometry() != open.given) continue;
    frame->setGeometry(boundsOf(open));
    open.given = frame->geometry();
  }
}

QRect ChildWindows::boundsOf(const Open& monitor) const {
  QRect bounds = GetMonitorWindowBounds(monitor.place);
  // What takes the whole area begins below the alarm list, which would hide a part of it.
  const auto isAlarmList = [](const Open& open) { return open.window && open.place == MonitorPlace::TopLeft; };
  if (monitor.place == MonitorPlace::Whole && std::ranges::any_of(open_, isAlarmList))
    bounds.setTop(GetMonitorWindowBounds(MonitorPlace::Middle).top());
  return bounds;
}

QRect ChildWindows::GetMonitorWindowBounds(MonitorPlace place) const {
  const QSize area(viewport()->width(), maximumViewportSize().height());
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

// Gives the room that there is without scrolling.
QRect ChildWindows::restoreAll() {
  for (QMdiSubWindow* frame : subWindowList(StackingOrder)) frame->showNormal();
  horizontalScrollBar()->setValue(0);
  verticalScrollBar()->setValue(0);
  return {{}, maximumViewportSize() - QSize(verticalScrollBar()->sizeHint().width(), 0)};
}

void ChildWindows::cascade() {
  const QRect room = restoreAll();
  int steps = 0;
  for (QMdiSubWindow* frame : subWindowList(StackingOrder)) {
    const int step = kCascadeStep * (steps++ % kCascadeLength);
    putInto(frame, frame->sizeHint().expandedTo(room.size() * 2 / 3), room.adjusted(step, step, 0, 0));
  }
}

// In rows. Where a window needs more than its share, the others move on and the area scrolls.
void ChildWindows::tile() {
  const QRect room = restoreAll();
  const QList<QMdiSubWindow*> frames = subWindowList(StackingOrder);
  if (frames.isEmpty()) return;
  int widest = 1;
  for (const QWidget* frame : frames) widest = std::max(widest, frame->minimumSizeHint().width());
  const int count = int(frames.size());
  const int columns = std::clamp(room.width() / widest, 1, qCeil(std::sqrt(count)));
  const int rows = (count + columns - 1) / columns;
  int top = room.top();
  for (int first = 0; first < count; first += columns) {
    const QList<QMdiSubWindow*> row = frames.mid(first, columns);
    QSize size(room.width() / int(row.size()), room.height() / rows);
    for (const QWidget* frame : row) size = size.expandedTo(frame->minimumSizeHint());
    for (int i = 0; i < row.size(); ++i) row[i]->setGeometry({{i * size.width(), top}, size});
    top += size.height();
  }
}

void ChildWindows::minimizeAll() {
  for (QMdiSubWindow* frame : subWindowList()) frame->showMinimized();
}
