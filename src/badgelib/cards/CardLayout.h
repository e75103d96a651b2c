#pragma once

#include <array>
#include <optional>

#include "badgelib/cards/CardPicture.h"
#include "reports/pages/Page.h"

// A card's layout is a value. Measures are millimetres, and places count from the top left corner of their side.

using Frames = Qt::Edges;

enum class ItemKind {
  TQRExpr,          // fields and texts
  TQRLabel,         // a text
  TQRShape,         // lines, rectangles and circles
  TQRDBjpegImage,   // the user's photo
  TmZeltUserImage,  // the same for a client: a stretched one keeps its proportions
  TQRImage,         // a picture of the layout's own
};
enum class Shape { Rectangle, Circle, VerticalLine, HorizontalLine, TopAndBottom, RightAndLeft };

struct CardItem {
  static constexpr double kSmallest = 0.5, kLeastPoints = 1, kMostPoints = 200;
  static constexpr int kLongestText = 500;

  ItemKind kind = ItemKind::TQRLabel;
  QRectF place = {};
  QString text = {};  // or the expression
  PageFont font = {};
  Qt::AlignmentFlag alignment = Qt::AlignLeft;
  QColor colour = Qt::black;  // of letters and lines
  QColor background = {};     // invalid: none
  Frames frames = {};
  Shape shape = Shape::Rectangle;
  bool autoSize = false, centre = true, stretch = false;
  CardPicture picture = {};

  bool operator==(const CardItem&) const = default;
  bool isText() const { return kind == ItemKind::TQRExpr || kind == ItemKind::TQRLabel; }
  bool isPhoto() const { return kind == ItemKind::TQRDBjpegImage || kind == ItemKind::TmZeltUserImage; }
};

// One side: the detail band is the front, the summary band the back. Its child band is a strip at its foot.
struct CardBand {
  double height = 75;  // with the child
  Frames frames = {};
  bool hasChild = false;
  double childHeight = 10;
  Frames childFrames = {};
  QList<CardItem> items = {};  // from the back to the front

  bool operator==(const CardBand&) const = default;
};

struct CardLayout {
  static constexpr double kSmallest = 20, kLargest = 300, kLeastBand = 2;
  static constexpr int kMostItems = 200;  // on a side

  double width = 54, length = 85.6;  // of the upright card
  bool isLandscape = false;
  double left = 5, top = 5, right = 5, bottom = 5;
  bool isTwoSided = false;
  std::array<CardBand, 2> bands = {};

  bool operator==(const CardLayout&) const = default;
  int sides() const { return isTwoSided ? 2 : 1; }
  QRectF card() const { return isLandscape ? QRectF(0, 0, length, width) : QRectF(0, 0, width, length); }
  QRectF withinMargins() const { return card().adjusted(left, top, -right, -bottom); }
  QRectF bandPlace(int side) const;  // without the child
  QRectF childPlace(int side) const;

  bool hasRoom() const;  // between the margins
  void fitToPage();      // bands and items, after size or margins have changed
  CardLayout withoutHiddenBack() const;
};

// Moved, and cut where that isn't enough.
QRectF keptWithin(QRectF place, const QRectF& card);

// The size rule of the photo.
QSizeF photoSize(QSizeF asked);
