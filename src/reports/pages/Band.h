#pragma once

#include <memory>

#include "reports/pages/Page.h"

struct Band;
using Headings = std::vector<std::shared_ptr<const Band>>;  // from the outermost to the innermost

// A strip of a page that stays together. Its marks count from its own top, and from the left margin. Every function
// that adds something answers where that ends, and the band grows to hold it.
struct Band {
  std::vector<PageMark> marks = {};
  double height = 0;
  // Each stands above this band, unless the band before it on the same page has it too, and all before it.
  Headings headings = {};

  double addText(QPointF at, double width, const QString& text, PageFont font = {},
                 Qt::AlignmentFlag alignment = Qt::AlignLeft);
  double addLamp(QPointF at, double width, bool lit);  // as high as a line of text
  double addRule(QPointF at, double width);
  double add(const PageMark& mark);
  double add(const Band& other, QPointF at);
  void addHeadings(const Headings& wanted, const Headings& above);  // those that the band above doesn't have
};

using Bands = std::vector<Band>;

Band stacked(const Bands& bands);  // one below the other, with their headings
