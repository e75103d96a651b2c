/*
 * Paints each page with paintPage onto a PDF page of its own size.
 */
#include <QPainter>
#include <QPdfWriter>
#include <stdexcept>

#include "reports/output/Writers.h"

void writePdf(QIODevice& device, const NextPage& next, const QString& title) {
  QPdfWriter writer(&device);
  writer.setTitle(title);
  writer.setCreator("Morva Security System");
  QPainter painter;
  while (const std::optional<Page> page = next()) {
    // Without the exact match and with margins, everything would move.
    writer.setPageSize(QPageSize(page->size, QPageSize::Millimeter, {}, QPageSize::ExactMatch));
    writer.setPageMargins({});
    // begin() opens the first page and newPage() each later one. Both take the size and margins
    // set before them, so those must come first.
    if (!(painter.isActive() ? writer.newPage() : painter.begin(&writer)))
      throw std::runtime_error("A page of the PDF can't be begun");
    // From here on, one painter unit is a millimetre.
    const double dots = writer.resolution() / kMillimetresPerInch;
    painter.setTransform(QTransform::fromScale(dots, dots));
    paintPage(painter, *page);
  }
}
