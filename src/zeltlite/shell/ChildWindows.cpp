#include "zeltlite/shell/ChildWindows.h"

#include <QApplication>
#include <QDialog>
#include <QMdiSubWindow>
#include <QPainter>
#include <QResizeEvent>
#include <QScrollBar>
#include <QShortcut>
#include <QtMath>
#include <algorithm>
#include <optional>
#include <utility>

#include "machine/files/Folders.h"
#include "windows/WindowRegistry.h"
#include "windows/dialogs/Questions.h"
#include "windows/editor/TZeltForm.h"
#include "windows/program/Box.h"
#include "zeltlite/shell/AltKeys.h"
#include "zeltlite/shell/StrayPresses.h"

namespace {

constexpr int kMargin = 5;  // around monitoring windows
constexpr int kCascadeStep = 24;
constexpr int kCascadeLength = 8;
constexpr int kHeadHeight = 60;  // caption and toolbar

QWidget* frameOf(QWidget* window) {
  auto* frame = qobject_cast<QMdiSubWindow*>(window->parentWidget());
  return frame ? frame : window;
}

bool isOnTop(const QWidget* frame) {
  return frame->windowFlags().testFlag(Qt::WindowStaysOnTopHint);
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

// Nobody can scroll to what stays on top.
void keepWithin(const QSize& room, QWidget* frame) {
  if (frame->isMaximized() || frame->isMinimized()) return;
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

// Gives the keyboard back to whoever had it when this was made, and doesn't notice. An edit would forget what is
// selected, take half a number for the whole, and begin a hidden PIN anew with the next digit.
class KeyboardStays : public QObject {
 public:
  explicit KeyboardStays(QMdiArea& area) : area_(area), active_(area.currentSubWindow()), focus_(qApp->focusWidget()) {
    if (focus_) focus_->installEventFilter(this);
  }
  ~KeyboardStays() override {
    if (active_) area_.setActiveSubWindow(active_);
    if (!focus_) return;
    focus_->setFocus(Qt::OtherFocusReason);
    focus_->removeEventFilter(this);
    QFocusEvent lost(QEvent::FocusOut, Qt::OtherFocusReason);
    if (!focus_->hasFocus()) QCoreApplication::sendEvent(focus_, &lost);
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    return event->type() == QEvent::FocusOut || event->type() == QEvent::FocusIn;
  }

  QMdiArea& area_;
  QPointer<QMdiSubWindow> active_;
  QPointer<QWidget> focus_;
};

// The window that the operator sees as the one he works in, whichever has the keyboard.
QMdiSubWindow* frontFrame(const QMdiArea& area) {
  QMdiSubWindow* front = nullptr;
  for (QMdiSubWindow* frame : area.subWindowList(QMdiArea::StackingOrder))
    if (frame->isVisible() && !frame->isMinimized() && !isOnTop(frame)) front = frame;
  return front;
}

// After a click on the alarm list it has the keyboard, and an editor may still lie in front. F3 did nothing then, and a
// lost card went on opening doors.
class KeysOfEditors : public QObject {
 public:
  explicit KeysOfEditors(QMdiArea* area) : QObject(area), area_(*area) { qApp->installEventFilter(this); }

 private:
  bool eventFilter(QObject* object, QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return false;
    const auto& press = static_cast<const QKeyEvent&>(*event);
    const bool isEditors = press.key() >= Qt::Key_F2 && press.key() <= Qt::Key_F9 && !press.modifiers();
    const QMdiSubWindow* active = isEditors ? area_.activeSubWindow() : nullptr;
    if (!active || !isOnTop(active) || active->isMaximized()) return false;
    if (!active->isAncestorOf(qobject_cast<QWidget*>(object))) return false;
    QMdiSubWindow* front = frontFrame(area_);
    if (!front || !dynamic_cast<EditorWindow*>(front->widget())) return false;
    area_.setActiveSubWindow(front);
    QCoreApplication::sendEvent(front->widget(), event);
    return true;
  }

  QMdiArea& area_;
};

// Nothing else takes a click.
void keepQuestionInFront() {
  if (QWidget* question = QApplication::activeModalWidget()) question->raise();
}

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
  setActivationOrder(ActivationHistoryOrder);  // closing a window leads back to where the operator came from
  setOption(DontMaximizeSubWindowOnActivation);
  setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
  new AltKeys(this);
  new KeysOfEditors(this);
  new StrayPresses(this);
  wallpaper_.load(dataFile(DataFolder::Images, "largelogo.bmp"));
  connect(new QShortcut(QKeySequence("Ctrl+F4"), this), &QShortcut::activated, this, &QMdiArea::closeActiveSubWindow);
  connect(this, &QMdiArea::subWindowActivated, this, &ChildWindows::goOnBehindClosed);
  // Maximised, what stays on top would hide the window that gets the keyboard.
  connect(this, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* active) {
    for (QMdiSubWindow* frame : subWindowList()) {
      if (!active || frame == active || !isOnTop(frame) || !frame->isMaximized()) continue;
      frame->showNormal();  // takes the keyboard
      setActiveSubWindow(active);
    }
  });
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
  // In the corner that the editors leave free, since it tells what follows while one of them is open.
  painter.drawText(viewport()->rect().marginsRemoved({12, 12, 12, 12}), Qt::AlignRight | Qt::AlignBottom, hint_);
}

void ChildWindows::setHint(const QString& text) {
  hint_ = text;
  viewport()->update();
}

void ChildWindows::resizeEvent(QResizeEvent* event) {
  QMdiArea::resizeEvent(event);
  placeMonitors();
  for (const Open& open : open_) {
    QWidget* frame = open.window ? frameOf(open.window) : nullptr;
    if (frame && isOnTop(frame) && frame->geometry() != open.given) keepWithin(viewport()->size(), frame);
  }
}

// What stays on top stays in sight.
void ChildWindows::scrollContentsBy(int dx, int dy) {
  QMdiArea::scrollContentsBy(dx, dy);
  for (QMdiSubWindow* frame : subWindowList())
    if (isOnTop(frame)) frame->move(frame->pos() - QPoint(dx, dy));
}

QWidget* ChildWindows::open(const WindowSpec& spec, Opening opening) {
  if (QWidget* window = spec.single ? find(spec.key) : nullptr) {
    BringFormForward(window, opening);
    // A number is typed next, as when it was new. Whoever has begun a record goes on where he was.
    const auto* editor = dynamic_cast<TZeltForm*>(window);
    if (editor && !editor->isNew() && !editor->IsModified()) focusFirstUsable(window);
    return window;
  }
  std::optional<KeyboardStays> stays;
  if (opening == Opening::WithoutKeyboard) stays.emplace(*this);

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
    keepQuestionInFront();
  } else {
    QMdiSubWindow* frame = addSubWindow(window);
    connect(window, &QObject::destroyed, frame, &QObject::deleteLater);
    if (spec.staysOnTop) frame->setWindowFlag(Qt::WindowStaysOnTopHint);
    connect(frame, &QMdiSubWindow::windowStateChanged, this, &ChildWindows::placeMonitors, Qt::QueuedConnection);
    spec.place == MonitorPlace::Anywhere ? place(frame) : placeMonitors();
    frame->show();
    if (opening != Opening::WithoutKeyboard && !window->focusWidget()) focusFirstUsable(window);
    if (spec.staysOnTop) makeRoomFor(frame);
    stays.reset();
    putInFront(frame);
    if (opening == Opening::WithoutKeyboard && spec.staysOnTop) uninvited_ = frame;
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
  if (auto* child = qobject_cast<QMdiSubWindow*>(frame)) {
    // The alarm list would be the next one when the operator closes his.
    if (opening == Opening::WithKeyboard || !isOnTop(child) || !currentSubWindow()) setActiveSubWindow(child);
    stays.reset();
    return putInFront(child);
  }
  frame->raise();
  if (opening == Opening::WithKeyboard) frame->activateWindow();
}

// Whoever closes a window goes on in the one that he came from. The alarm list may have come in between by itself.
void ChildWindows::goOnBehindClosed(QMdiSubWindow* active) {
  const auto before = std::exchange(last_, active);
  if (!active || active != uninvited_) return;
  QMetaObject::invokeMethod(
      this,
      [this, before] {
        if (currentSubWindow() != uninvited_) return;  // it only came, and the keyboard is back where it was
        if (before && before->isVisible()) uninvited_ = nullptr;
        QMdiSubWindow* front = frontFrame(*this);
        if (uninvited_ && front && dynamic_cast<EditorWindow*>(front->widget())) setActiveSubWindow(front);
      },
      Qt::QueuedConnection);
}

// An alarm's map hides the event log, but no window that somebody may type in.
void ChildWindows::putInFront(QMdiSubWindow* frame) {
  const QMdiSubWindow* active = currentSubWindow();
  const auto isMonitor = [active](const Open& open) {
    return open.window && frameOf(open.window) == active && open.place != MonitorPlace::Anywhere;
  };
  if (active && active != frame && std::ranges::none_of(open_, isMonitor)) return;
  raiseFrame(frame);
}

void ChildWindows::raiseFrame(QWidget* frame) {
  frame->raise();
  for (QMdiSubWindow* other : subWindowList())
    if (isOnTop(other)) other->raise();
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
    raiseFrame(frameOf(window));  // its question names no record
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

// Below the alarm list, which always stays in sight, or beside it; each a little further than the one before.
void ChildWindows::place(QWidget* frame) {
  const QRect area = viewport()->rect();
  const QRect alarms = GetMonitorWindowBounds(MonitorPlace::TopLeft);
  const QRect below = area.adjusted(kMargin, alarms.bottom() + kMargin, 0, 0);
  const QRect beside = area.adjusted(alarms.right() + 2 * kMargin, 0, 0, 0);
  const QSize wanted = frame->sizeHint();
  const int steps = int(subWindowList().size() - 1);
  // Too large for both: it has the list's place until the list comes.
  const bool isListOpen = std::ranges::any_of(subWindowList(), isOnTop);
  const QRect room = wanted.height() <= below.height()  ? below
                     : wanted.width() <= beside.width() ? beside
                     : isListOpen                       ? below
                                                        : area;
  putInto(frame, wanted, room, steps);
  moveIntoSight(frame, room);
}

// These lie in front of all others. Whoever opens a small window behind them would see nothing happen.
void ChildWindows::moveIntoSight(QWidget* frame, const QRect& room) const {
  std::vector<QRect> covered;
  for (const char* key : {"TAlarmDlg", "TAlarmRespFrm"})
    if (QWidget* window = find(key)) {
      const QWidget* other = frameOf(window);
      covered.push_back(
          other->frameGeometry().translated(other->isWindow() ? viewport()->mapFromGlobal(QPoint()) : QPoint()));
    }
  const auto hidden = [&](QPoint place) {
    int pixels = 0;
    for (const QRect& other : covered) {
      const QRect part = other & QRect(place, frame->size());
      pixels += part.width() * part.height();
    }
    return pixels;
  };
  const QRect places = room.adjusted(0, 0, 1 - frame->width(), 1 - frame->height());
  if (places.isValid())
    frame->move(std::ranges::min(
        {frame->pos(), places.topLeft(), places.topRight(), places.bottomLeft(), places.bottomRight()}, {}, hidden));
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

// The toolbar of a maximised window can't give way, so what stays on top goes to the opposite corner.
QRect ChildWindows::boundsOf(const Open& monitor) const {
  QRect bounds = GetMonitorWindowBounds(monitor.place);
  if (isOnTop(frameOf(monitor.window)) && std::ranges::any_of(ordinaryFrames(), &QWidget::isMaximized))
    bounds.moveBottomRight(GetMonitorWindowBounds(MonitorPlace::Whole).bottomRight());
  // What takes the whole area begins below the alarm list, which would hide a part of it.
  const auto isAlarmList = [](const Open& open) { return open.window && open.place == MonitorPlace::TopLeft; };
  if (monitor.place == MonitorPlace::Whole && std::ranges::any_of(open_, isAlarmList))
    bounds.setTop(GetMonitorWindowBounds(MonitorPlace::Middle).top());
  return bounds;
}

// Windows whose caption and toolbar it would cover begin below it.
void ChildWindows::makeRoomFor(const QWidget* onTop) {
  for (QMdiSubWindow* frame : ordinaryFrames()) {
    QRect bounds = frame->geometry();
    const QRect head(bounds.topLeft(), QSize(bounds.width(), kHeadHeight));
    if (frame->isMaximized() || frame->isMinimized() || !head.intersects(onTop->geometry())) continue;
    bounds.moveTop(onTop->geometry().bottom() + kMargin);
    bounds.setBottom(std::min(bounds.bottom(), viewport()->rect().bottom()));
    setBounds(frame, bounds);
  }
}

QList<QMdiSubWindow*> ChildWindows::ordinaryFrames() const {
  QList<QMdiSubWindow*> frames = subWindowList(StackingOrder);
  frames.removeIf([](const QWidget* frame) { return frame->isHidden() || isOnTop(frame); });
  return frames;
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

// What stays on top goes back to its place. Gives the room that is left for the others.
QRect ChildWindows::restoreAll() {
  for (QMdiSubWindow* frame : subWindowList(StackingOrder)) frame->showNormal();
  horizontalScrollBar()->setValue(0);
  verticalScrollBar()->setValue(0);
  QRect room({}, maximumViewportSize() - QSize(verticalScrollBar()->sizeHint().width(), 0));
  for (Open& open : open_) {
    if (!open.window || open.place == MonitorPlace::Anywhere || !isOnTop(frameOf(open.window))) continue;
    open.given = {};
    room.setTop(std::max(room.top(), boundsOf(open).bottom() + kMargin));
  }
  placeMonitors();
  return room;
}

void ChildWindows::cascade() {
  const QRect room = restoreAll();
  int steps = 0;
  for (QMdiSubWindow* frame : ordinaryFrames()) {
    const int step = kCascadeStep * (steps++ % kCascadeLength);
    putInto(frame, frame->sizeHint().expandedTo(room.size() * 2 / 3), room.adjusted(step, step, 0, 0));
  }
}

// In rows. Where a window needs more than its share, the others move on and the area scrolls.
void ChildWindows::tile() {
  const QRect room = restoreAll();
  const QList<QMdiSubWindow*> frames = ordinaryFrames();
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
