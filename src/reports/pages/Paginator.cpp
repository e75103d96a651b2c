/*
 * Stacks bands in body_, which begins as the header of the page, and appends each finished page to
 * the file. Places in body_ count from inside the margin; margin and footer come in when the page
 * ends. headings_ remembers what the last band stood under, so that a heading is drawn again on a
 * new page but not twice in a row. finish() has to follow the last record, or the page in body_ is
 * lost.
 */
#include "reports/pages/Paginator.h"

#include "reports/pages/PageFile.h"

Paginator::Paginator(PageFile& file, QSizeF paper, double margin, std::function<Band(int)> header, Band footer)
    : file_(file),
      paper_(paper),
      margin_(margin),
      header_(std::move(header)),
      footer_(std::move(footer)),
      bottom_(paper.height() - 2 * margin - footer_.height) {
  beginPage();
}

void Paginator::beginPage() {
  body_ = header_(++pageNumber_);
  top_ = body_.height;
  headings_.clear();
}

void Paginator::endPage() {
  Band whole;
  whole.add(body_, {margin_, margin_});
  whole.add(footer_, {margin_, margin_ + bottom_});
  file_.append({paper_, std::move(whole.marks)});
}

void Paginator::newPage() {
  if (body_.height == top_) return;
  endPage();
  beginPage();
}

void Paginator::finish() {
  if (body_.height > top_ || pageNumber_ == 1) endPage();
}

double Paginator::heightOf(const Bands& bands, Headings above) const {
  double height = 0;
  for (const Band& band : bands) {
    // Headings count from the first one that differs: with A and B above, a band under A and C
    // needs the height of C only.
    const auto wanted = std::ranges::mismatch(band.headings, above).in1;
    for (auto heading = wanted; heading != band.headings.end(); ++heading) height += (*heading)->height;
    height += band.height;
    above = band.headings;
  }
  return height;
}

void Paginator::add(const Bands& record) {
  constexpr double kOneLine = 5;  // such as a subheading, which stays with what follows
  const auto fitsOnlyNextPage = [this](const Bands& bands, double most) {
    return heightOf(bands, headings_) > room() && heightOf(bands, {}) <= most;
  };
  // On paper 297 high with a margin of 10, a footer of 7 and a header of 20, bottom_ is 270 and
  // page 250, so records up to 125 move to the next page whole.
  const double page = bottom_ - top_;
  if (fitsOnlyNextPage(record, page / 2)) newPage();
  for (size_t i = 0; i < record.size(); ++i) {
    const bool needsNext = record[i].height < kOneLine && i + 1 < record.size();
    const double height = record[i].height + (needsNext ? record[i + 1].height : 0);
    if (fitsOnlyNextPage({Band{.height = height, .headings = record[i].headings}}, page)) newPage();
    place(record[i]);
  }
}

void Paginator::place(const Band& band) {
  if (heightOf({band}, headings_) > room()) return placeInPieces(band);
  body_.addHeadings(band.headings, headings_);
  headings_ = band.headings;
  body_.add(band, {0, body_.height});
}

// Cuts between the marks. The topmost ones of an empty page are taken even if they don't fit, so that it always ends.
void Paginator::placeInPieces(Band band) {
  constexpr double kLeastRoom = 20;
  if (room() < kLeastRoom) newPage();
  while (true) {
    body_.addHeadings(band.headings, headings_);
    headings_ = band.headings;
    Band fitting, rest{.headings = band.headings};
    double cut = band.height;
    for (const PageMark& mark : band.marks) {
      const bool fits = mark.place.bottom() <= room() || mark.place.top() <= 0;
      (fits ? fitting : rest).add(mark);
      // The rest moves up by the top of its highest mark. With 50 left, a mark from 40 to 48
      // stays, and one from 49 to 55 makes the cut 49 and starts the next page at 0, where it is
      // taken in any case.
      if (!fits) cut = std::min(cut, mark.place.top());
    }
    body_.add(fitting, {0, body_.height});
    if (rest.marks.empty()) return;
    endPage();
    beginPage();
    band = {.headings = rest.headings};
    band.add(rest, {0, -cut});
  }
}
