#pragma once

#include <functional>

#include "reports/pages/Band.h"

class PageFile;

// Fills pages with bands, between a header and a footer.
class Paginator {
 public:
  Paginator(PageFile& file, QSizeF paper, double margin, std::function<Band(int pageNumber)> header, Band footer);

  // The bands of a record stay on one page, unless they are taller than half of one.
  void add(const Bands& record);
  void newPage();  // unless this one is still empty
  void finish();   // a report without records has one page

 private:
  void beginPage();
  void endPage();
  double heightOf(const Bands& bands, Headings above) const;
  void place(const Band& band);
  void placeInPieces(Band band);
  double room() const { return bottom_ - body_.height; }

  PageFile& file_;
  const QSizeF paper_;
  const double margin_;
  const std::function<Band(int)> header_;
  const Band footer_;
  const double bottom_;

  int pageNumber_ = 0;
  Band body_;          // with the header
  double top_ = 0;     // where the header ends
  Headings headings_;  // of the last band on the page
};
