#pragma once

#include <QAbstractScrollArea>
#include <QDateTime>
#include <QTimer>
#include <functional>

#include "zeltlite/maps/SiteMaps.h"

// A map's picture at its natural size, with its icons. All positions are the picture's, however it is scrolled.
class MapView : public QAbstractScrollArea {
  Q_OBJECT

 public:
  explicit MapView(std::function<QString(const TMyShape&)> hint);

  void makeMovable() { isMovable_ = true; }
  void setEmptyText(const QString& text);  // tells why there is nothing to see

  // A file is read once, until it changes. Without a readable one the icons stand on a plain ground.
  void setPicture(const QString& file);
  bool hasPicture() const { return !picture_.isNull(); }
  QPoint keptOnPicture(const QRect& icon) const;  // the nearest position where it lies wholly on it
  QSize ground() const;

  void setIcons(std::vector<TMyShape> icons);  // scrolling and highlight stay
  const std::vector<TMyShape>& icons() const { return icons_; }
  void mark(const std::set<AlarmDevice>& inAlarm);  // these blink, and no others

  void HighlightDevice(const AlarmDevice& device);
  void RemoveHighlight();
  const std::optional<AlarmDevice>& highlighted() const { return highlighted_; }
  QRect highlightOnScreen();  // empty without one

  void scrollTo(const QRect& place);
  void scrollToCorner();
  QPoint toViewport(QPoint position) const { return position - offset(); }

 signals:
  void pressed();  // an icon, with the left button
  void clicked(const TMyShape& icon);
  void moved(const TMyShape& icon);
  void menuWanted(const TMyShape& icon, QPoint onScreen);
  void pointedAt(QPoint position);

 protected:
  QSize sizeHint() const override { return {880, 420}; }
  bool viewportEvent(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  struct FileState {
    QString name;
    QDateTime modified;
    qint64 size = 0;
    bool operator==(const FileState&) const = default;
  };
  struct Press {
    TMyShape icon;  // where it was pressed
    QPoint position;
    bool IconDragged = false;
  };

  QPoint offset() const;
  void fitScrollBars();
  int layerOf(const TMyShape& icon) const;
  TMyShape* iconAt(QPoint position);
  TMyShape* iconOf(const AlarmDevice& device);
  void paintIcon(QPainter& painter, const TMyShape& icon) const;
  void repaintIcon(const TMyShape& icon);
  void blink();
  void drag(QPoint position);

  std::function<QString(const TMyShape&)> hint_;
  QString emptyText_;
  FileState file_;
  QPixmap picture_;
  std::vector<TMyShape> icons_;
  std::optional<AlarmDevice> highlighted_;
  std::optional<Press> press_;
  bool isMovable_ = false;
  bool ShowingAlarmPicture = false;
  QTimer blinking_;
};
