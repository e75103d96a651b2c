#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMessageBox>
#include <QPointer>
#include <QTest>

#include "core/site/TDataModule1.h"
#include "support/StoppedCommunications.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"
#include "windows/StatusReplies.h"
#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"

// A main window for tests of windows: opens what is in its registry and remembers what it was asked to do.
class TestWorkspace : public Workspace {
 public:
  TestWorkspace() {
    main_.setCentralWidget(&area_);
    main_.resize(1200, 740);
    main_.show();
    main_.activateWindow();
    static_cast<void>(QTest::qWaitForWindowActive(&main_));
  }
  ~TestWorkspace() override { area_.setParent(nullptr); }

  TestDatabase database;
  ToldShell shell;
  TDataModule1 data{*database, shell};
  WindowRegistry windows;
  QString elsewhere;    // what lineRefusal answers
  QStringList changes;  // "panel.device.record type" of LogRecordChange
  QStringList said;
  QStringList forbidden;  // windows and menu items

  struct : StoppedCommunications {
    std::vector<PanelState> states;
    std::vector<PanelState> SaveState() const override { return states; }
    bool isDiskFull = false;
    bool storesEvents() const override { return !isDiskFull; }
  } panels;

  TDataModule1& site() override { return data; }
  PanelCommunications& communications() override { return panels; }
  StatusReplies& replies() override { return replies_; }
  bool allowed(const QString& what) const override { return !forbidden.contains(what); }

  QWidget* open(const QString& key, Opening = Opening::WithKeyboard) override {
    const WindowSpec* window = windows.find(key);
    return window && allowed(key) ? open_[key] = show(window->create(*this)) : nullptr;
  }
  QWidget* find(const QString& key) const override { return open_.value(key); }
  QString editorOf(const QString& table) const override { return windows.editorOf(table); }
  void showHelp(int topic, const QString& = {}) override { said += QString("help %1").arg(topic); }
  bool CloseAllChildWindows(QWidget* keep) override {
    const auto windows = area_.subWindowList();
    return std::ranges::all_of(windows, [&](auto* window) { return window->widget() == keep || window->close(); });
  }
  void ChangeSystem(int system) override {
    said += QString("system %1").arg(system);
    data.session.GlobalSystemNo = system;
  }
  QString lineRefusal() const override { return elsewhere; }
  void LogRecordChange(int panel, int device, RecordType type) override {
    changes += QString("%1.%2.%3").arg(panel).arg(device).arg(int(type));
  }

  template <class Window>
  Window* show(Window* window) {
    QMdiSubWindow* frame = area_.addSubWindow(window);
    frame->setAttribute(Qt::WA_DeleteOnClose);
    frame->show();
    area_.setActiveSubWindow(frame);
    QApplication::processEvents();
    return window;
  }

 private:
  QMainWindow main_;
  QMdiArea area_;
  QHash<QString, QPointer<QWidget>> open_;  // the last one of each kind
  StatusReplies replies_;
};

// Answers message boxes in turn, with real clicks, and keeps their texts. A box that no answer was prepared for is
// closed with Escape, so that a test fails instead of waiting.
class BoxAnswers : public QObject {
 public:
  BoxAnswers() { qApp->installEventFilter(this); }

  QList<QMessageBox::StandardButton> answers;
  QStringList texts;
  std::function<void()> meanwhile;  // happens while the next box is open

  QStringList takeTexts() { return std::exchange(texts, {}); }

 protected:
  bool eventFilter(QObject* object, QEvent* event) override {
    auto* box = event->type() == QEvent::Show ? qobject_cast<QMessageBox*>(object) : nullptr;
    if (box)
      QMetaObject::invokeMethod(
          box,
          [this, box] {
            texts += box->text();
            if (meanwhile) std::exchange(meanwhile, {})();
            QAbstractButton* button = answers.isEmpty() ? nullptr : box->button(answers.takeFirst());
            // No mouse: a box that is still coming up can lose a press before its release.
            button ? button->click() : QTest::keyClick(box, Qt::Key_Escape);
          },
          Qt::QueuedConnection);
    return false;
  }
};

// The control that has the keyboard; while a dialog is open, one of the dialog's.
inline QWidget* keyboard() {
  const auto find = [] {
    QWidget* focus = QApplication::focusWidget();
    const QWidget* dialog = QApplication::activeModalWidget();
    const bool isThere = focus && focus->isVisible() && focus->window()->isActiveWindow();
    return isThere && (!dialog || focus->window() == dialog) ? focus : nullptr;
  };
  // After a dialog that closed as soon as it opened, the window manager may leave no window active at all.
  if (!comesTrue(find, 3000) && !QApplication::activeWindow())
    for (QWidget* window : QApplication::topLevelWidgets())
      if (QWidget* dialog = QApplication::activeModalWidget();
          dialog ? window == dialog : window->isVisible() && qobject_cast<QMainWindow*>(window))
        window->activateWindow();
  EXPECT_TRUE(comesTrue(find)) << "No window has the keyboard";
  return find();
}

// Keys, as an operator presses them.
inline void press(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier) {
  if (QWidget* focus = keyboard()) QTest::keyClick(focus, key, modifiers);
  QApplication::processEvents();
}
inline void type(const QString& text) {
  if (QWidget* focus = keyboard()) QTest::keyClicks(focus, text);
  QApplication::processEvents();
}

// Runs a step in the dialog that opens next; message boxes don't count. The step closes it; if not, the dialog ends as
// cancelled.
inline void withDialog(const std::function<void(QDialog&)>& step) {
  QTimer::singleShot(20, qApp, [step] {
    auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (!dialog || qobject_cast<QMessageBox*>(dialog)) return withDialog(step);
    keyboard();
    const QPointer<QDialog> open(dialog);
    step(*dialog);
    if (open && open->isVisible()) open->reject();
  });
}
