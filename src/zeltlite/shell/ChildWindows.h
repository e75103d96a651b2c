#pragma once

#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPixmap>
#include <QPointer>
#include <vector>

#include "windows/WindowRegistry.h"
#include "windows/Workspace.h"

// The windows inside the main window: opens them by their key, finds them again, places and closes them.
class ChildWindows : public QMdiArea {
  Q_OBJECT

 public:
  ChildWindows(Workspace& workspace, QWidget* parent);
  ~ChildWindows() override;

  QWidget* open(const WindowSpec& window, Opening opening);
  QWidget* find(const QString& key) const;
  void BringFormForward(QWidget* window, Opening opening = Opening::WithKeyboard);

  // Asks every window with unsaved work first; when the operator wants to stay in one, all stay.
  bool closeAll(QWidget* keep);
  bool mayCloseAll(QWidget* keep = nullptr);  // only asks
  void discardAll(QWidget* keep = nullptr);   // without asking
  void closeThoseThatNeedLine();

  // Closing a window leads back to none that is open now: the login has opened them, not the operator.
  void forgetUse() { used_.clear(); }

  QRect GetMonitorWindowBounds(MonitorPlace place) const;

  void cascade();
  void tile();
  void minimizeAll();

 signals:
  void openChanged(const QString& key, bool open);

 private:
  bool eventFilter(QObject* object, QEvent* event) override;
  bool viewportEvent(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;

  struct Open {
    QString key;
    QPointer<QWidget> window;
    MonitorPlace place;
    bool needsLine;
    QRect given = {};  // to a monitoring window; it is elsewhere when the operator has moved it
  };

  void putInFront(QMdiSubWindow* frame);
  void place(QWidget* frame);
  void placeMonitors();
  QRect boundsOf(const Open& monitor) const;
  QRect restoreAll();

  Workspace& workspace_;
  std::vector<Open> open_;
  QList<QPointer<QMdiSubWindow>> used_;  // in the order of use
  QPixmap wallpaper_;
};
