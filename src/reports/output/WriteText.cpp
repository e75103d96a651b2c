/*
 * Writes pages as plain text that imitates their layout with blanks. linesOf gathers the marks of
 * a page into lines, which writeRtf uses too; textOf then turns millimetres into columns. Pages
 * are separated by a form feed.
 */
#include <QIODevice>

#include "reports/output/Writers.h"

namespace {

// Narrower than most letters, so that a text rarely reaches the column of the next.
constexpr double kLetterWidth = 1.5;

QString textOf(const MarkLine& marks, double margin) {
  QString line;
  for (const PageMark* mark : marks) {
    if (mark->kind == PageMark::Kind::Picture) continue;
    const QString text = mark->kind == PageMark::Kind::Lamp ? lampLetter(*mark) : mark->text;
    const bool isCentred = mark->kind == PageMark::Kind::Lamp || mark->alignment == Qt::AlignHCenter;
    // With the margin at 20 mm, a text that starts at 35 mm goes to column 10. Five letters
    // centred on 50 mm start at 20 - 3 = 17. If the line already reaches that far, the text
    // follows after one blank instead, and nothing is cut.
    const double column = isCentred ? (mark->place.center().x() - margin) / kLetterWidth - (text.size() + 1) / 2
                                    : (mark->textLeft() - margin) / kLetterWidth;
    line = line.leftJustified(std::max<qsizetype>(qRound(column), line.isEmpty() ? 0 : line.size() + 1)) + text;
  }
  return line;
}

}  // namespace

QString lampLetter(const PageMark& lamp) {
  return lamp.lit ? "●" : "○";
}

// The lines point into `page`, which must outlive them.
std::vector<MarkLine> linesOf(const Page& page) {
  constexpr double kSameLine = 1.5;
  MarkLine marks;
  for (const PageMark& mark : page.marks)
    if (mark.kind == PageMark::Kind::Text || mark.kind == PageMark::Kind::Lamp || mark.kind == PageMark::Kind::Picture)
      marks.push_back(&mark);
  std::ranges::stable_sort(marks, {}, [](const PageMark* mark) { return mark->place.top(); });

  std::vector<MarkLine> lines;
  for (const PageMark* mark : marks) {
    // Compared with the topmost mark of the line, not the previous one: tops of 10, 11 and 12 mm
    // make two lines. The sorting from left to right must wait until the grouping is done, as it
    // changes front().
    if (lines.empty() || mark->place.top() - lines.back().front()->place.top() > kSameLine) lines.emplace_back();
    lines.back().push_back(mark);
  }
  for (MarkLine& line : lines)
    std::ranges::stable_sort(line, {}, [](const PageMark* mark) { return mark->place.left(); });
  return lines;
}

void writeText(QIODevice& device, const NextPage& next) {
  constexpr double kParagraphGap = 2.5;
  for (bool isFirst = true; const std::optional<Page> page = next(); isFirst = false) {
    // `bottom` starts at the foot of the page, so no empty line comes before the first.
    double margin = page->size.width(), bottom = page->size.height();
    for (const PageMark& mark : page->marks) margin = std::min(margin, mark.place.left());
    QString text = isFirst ? "" : "\f";
    for (const MarkLine& line : linesOf(*page)) {
      if (line.front()->place.top() - bottom > kParagraphGap) text += '\n';
      text += textOf(line, margin) + '\n';
      bottom = line.front()->place.bottom();
    }
    device.write(text.toUtf8());
  }
}
