/*
 * Builds sections, each a pair of the fields it needs and a function that puts bands on a sheet.
 * The pair is made when the report is described; the function runs later, for each record. A block
 * goes from items to cells, then to label widths and last to marks in one band, while grids and
 * lines work out their column widths first. Sections that hold others add up their fields and pass
 * on the record or a related row. Only the headings of lines() are kept between records, in the
 * hash the sheets share.
 */
#include "reports/layout/Sections.h"

#include "database/TMyDatabase.h"
#include "reports/pages/Photo.h"

namespace report {

namespace {

const PageFont kPlain, kBold{.bold = true}, kSmall{.points = 6};
constexpr double kGutter = 2;        // between two texts
constexpr double kLabelWidth = 40;   // where there is room for it, so that the values of all sections line up
constexpr double kNumberWidth = 12;  // what a label leaves to its value at least
constexpr double kLampWidth = 4.5;   // with the room around it
constexpr double kSectionGap = 1.2;

FieldUses fieldsOf(const Items& items) {
  FieldUses fields;
  for (const Item& item : items) fields += item.label.fields + item.value.fields + item.condition.fields;
  return fields;
}

QString textOf(const Label& label, const Record& record) {
  return label.show(record).text;
}

// Eight lamps to a row, each below its number. With a step of 4.5, the lamp numbered 10 has index
// 9 and stands in the second row, 4.5 from the left. The count must not pass 32, the bits there
// are in lit.
void addNumberedLamps(Band& band, QPointF at, double width, const Shown& shown) {
  constexpr int kInRow = 8;
  const double step = std::min(kLampWidth, width / kInRow);
  for (int lamp = 0; lamp < shown.count; ++lamp) {
    const QPointF place =
        at + QPointF(lamp % kInRow * step, lamp / kInRow * (kSmall.lineHeight() + kPlain.lineHeight()));
    const double below = band.addText(place, step, QString::number(lamp + 1), kSmall, Qt::AlignHCenter);
    band.addLamp({place.x(), below}, step, shown.lit >> lamp & 1);
  }
}

void addShown(Band& band, QPointF at, double width, const Shown& shown, PageFont font, Qt::AlignmentFlag alignment) {
  if (shown.kind == Shown::Kind::Text)
    band.addText(at, width, shown.text, font, alignment);
  else if (shown.kind == Shown::Kind::Lamp)
    band.addLamp(at, alignment == Qt::AlignLeft ? kLampWidth : width, shown.lit);
  else
    addNumberedLamps(band, at, width, shown);
}

// An item of a block, where it has come to stand.
struct Cell {
  QString label;
  Shown shown;
  int column, columns;
};

// Items whose condition fails are passed over, so those after them move up. In three columns,
// items spanning 1, 2 and 1 begin in columns 0, 1 and 0, as 3 + 1 is more than 3. blockOf() takes
// column 0 as the start of a row, so a new row must begin there.
std::vector<Cell> cellsOf(const Items& items, int columns, const Record& record) {
  std::vector<Cell> cells;
  int column = 0;
  for (const Item& item : items) {
    if (!item.condition.holds(record)) continue;
    const int span = std::min(item.columns, columns);
    if (item.beginsRow || column + span > columns) column = 0;
    cells.push_back({textOf(item.label, record), item.value.show(record), column, span});
    column += span;
  }
  return cells;
}

// One width for each column, shared by all rows so that their values line up. Lamps don't count,
// as their label stands behind them. At a width of 190, three columns are 63.3 each: labels start
// at 40 and a long one can widen them to 49.3, which leaves 12 to the value after the gutter. Five
// columns of 38 start at 24.3, above their limit of 24, so no label widens them.
std::vector<double> labelWidths(const std::vector<Cell>& cells, int columns, double columnWidth) {
  const double most = std::min(columnWidth - kNumberWidth - kGutter, 75.0);
  std::vector<double> widths(columns, std::min(kLabelWidth, columnWidth * 0.64));
  for (const Cell& cell : cells)
    if (cell.shown.kind != Shown::Kind::Lamp)
      widths[cell.column] = std::max(widths[cell.column], std::min(most, kPlain.width(cell.label) + kGutter));
  return widths;
}

Band blockOf(const Items& items, int columns, double width, const Record& record) {
  const std::vector<Cell> cells = cellsOf(items, columns, record);
  const double columnWidth = width / columns;
  const std::vector<double> labels = labelWidths(cells, columns, columnWidth);
  Band band;
  double top = 0;
  for (const Cell& cell : cells) {
    // The first cell is in column 0 too, while the height is still 0. Later rows begin below the
    // tallest cell so far, so one wrapped text pushes down the whole next row.
    if (cell.column == 0) top = band.height;
    const double left = cell.column * columnWidth, room = cell.columns * columnWidth - kGutter;
    if (cell.shown.kind == Shown::Kind::Lamp) {
      band.addLamp({left, top}, PageMark::kLampDiameter + PageMark::kLineWidth, cell.shown.lit);
      band.addText({left + kLampWidth, top}, room - kLampWidth, cell.label);
    } else {
      const double label = labels[cell.column];
      band.addText({left, top}, label - kGutter, cell.label);
      addShown(band, {left + label, top}, room - label, cell.shown, kBold, Qt::AlignLeft);
    }
  }
  return band;
}

// A band in which nothing was printed is dropped together with its gap; otherwise the gap becomes
// part of the band's own height.
void addWithGap(Sheet& sheet, Band band) {
  if (band.height == 0) return;
  band.height += kSectionGap;
  sheet.bands.push_back(std::move(band));
}

// 0 for a column that isn't printed.
std::vector<double> gridWidths(const GridColumns& columns, double room, const Record& record) {
  // Keeps a grid of few columns from spreading over the page: five in a room of 150 get 12 each
  // and not 30, while sixteen get 9.375.
  constexpr double kWidest = 12;
  int shared = 0;
  for (const GridColumn& column : columns) {
    if (!column.condition.holds(record)) continue;
    room -= column.width;
    shared += column.width == 0;
  }
  std::vector<double> widths;
  for (const GridColumn& column : columns)
    widths.push_back(!column.condition.holds(record) ? 0
                     : column.width > 0              ? column.width
                                                     : std::min(kWidest, room / shared));
  return widths;
}

// Appends a row below what the band holds. A column of width 0 takes no room but keeps its index,
// so shownAt() still finds the value that belongs to each heading.
void addGridRow(Band& band, const QString& label, double labelWidth, const std::vector<double>& widths,
                const std::function<Shown(int)>& shownAt, PageFont font) {
  constexpr double kSmallest = 7, kBetween = 0.8;
  const double top = band.height;
  band.addText({0, top}, labelWidth - kGutter, label);
  double left = labelWidth;
  for (size_t i = 0; i < widths.size(); left += widths[i++]) {
    if (widths[i] == 0) continue;
    // A number that is a little too wide is set smaller and not broken.
    const Shown shown = shownAt(int(i));
    // The size at which the text just fits. In a column of 9.375, a text 12 wide at 10 points
    // gives 10 * 8.575 / 12 = 7.1 and is set at that; one 13 wide gives 6.6, under kSmallest, and
    // stays at 10. The 1.0 avoids dividing by the width of an empty text, as a lamp has.
    const double fitting = font.points * (widths[i] - kBetween) / std::max(font.width(shown.text), 1.0);
    PageFont set = font;
    if (fitting >= kSmallest) set.points = std::min(font.points, fitting);
    addShown(band, {left, top + font.baseline() - set.baseline()}, widths[i], shown, set, Qt::AlignHCenter);
  }
}

// Conditions play no part, so every line stays under the same headings whatever its record leaves
// out. Shares 1, 2 and 1 divide 190 into 47.5, 95 and 47.5.
std::vector<double> lineWidths(const Items& columns, double width) {
  double shares = 0;
  for (const Item& column : columns) shares += column.share;
  std::vector<double> widths;
  for (const Item& column : columns) widths.push_back(width * column.share / shares);
  return widths;
}

// A lamp stands under the middle of its heading.
Band lineOf(const Items& columns, double width, const Record& record) {
  const std::vector<double> widths = lineWidths(columns, width);
  Band band;
  double left = 0;
  for (qsizetype i = 0; i < columns.size(); left += widths[i++]) {
    if (!columns[i].condition.holds(record)) continue;
    const Shown shown = columns[i].value.show(record);
    const double room = widths[i] - kGutter;
    // The inner min keeps the lower bound from passing the upper one in a column with less than 3
    // of room, which std::clamp doesn't allow.
    if (shown.kind == Shown::Kind::Lamp)
      band.addLamp({left, 0}, std::clamp(kBold.width(textOf(columns[i].label, record)), std::min(3.0, room), room),
                   shown.lit);
    else
      addShown(band, {left, 0}, room, shown, kPlain, Qt::AlignLeft);
  }
  return band;
}

// A column gets its heading even if its condition fails for this record, since lines() keeps the
// band for later records.
Band headingsOf(const Items& columns, double width, const Record& record) {
  const std::vector<double> widths = lineWidths(columns, width);
  Band band;
  double left = 0;
  for (qsizetype i = 0; i < columns.size(); left += widths[i++])
    band.addText({left, 0}, widths[i] - kGutter, textOf(columns[i].label, record), kBold);
  band.addRule({0, band.height + 0.3}, width);
  band.height += 0.7;
  return band;
}

Band laidOut(const Section& section, const Record& record, const Sheet& sheet, double width) {
  Sheet own{width, sheet.headings};
  section.lay(record, own);
  return stacked(own.bands);
}

}  // namespace

Section Section::when(const Condition& condition) const {
  // The function is copied, so the section it came from need not live on. When the condition fails
  // no band is added, and so no gap either.
  return {fields + condition.fields, [lay = lay, condition](const Record& record, Sheet& sheet) {
            if (condition.holds(record)) lay(record, sheet);
          }};
}

Section Section::highlighted(const Condition& condition) const {
  return {fields + condition.fields, [lay = lay, condition](const Record& record, Sheet& sheet) {
            const size_t before = sheet.bands.size();
            lay(record, sheet);
            if (!condition.holds(record)) return;
            // Shades only the bands this section has added, over their full height with the gap.
            // The shade goes in front of the other marks, so that texts and lamps come after it.
            for (auto band = sheet.bands.begin() + before; band != sheet.bands.end(); ++band)
              band->marks.insert(band->marks.begin(), {.kind = PageMark::Kind::Shade,
                                                       .place = {0, 0, sheet.width, band->height},
                                                       .colour = qRgb(255, 255, 0)});
          }};
}

// Narrows a condition that is already there, while span() and width() replace what was set before.
Item Item::when(const Condition& also) const {
  Item changed = *this;
  changed.condition = condition && also;
  return changed;
}

Item Item::span(int count) const {
  Item changed = *this;
  changed.columns = count;
  return changed;
}

Item Item::onNewRow() const {
  Item changed = *this;
  changed.beginsRow = true;
  return changed;
}

Item Item::width(double part) const {
  Item changed = *this;
  changed.share = part;
  return changed;
}

GridColumns numbers(int first, int last) {
  GridColumns columns;
  for (int number = first; number <= last; ++number) columns += GridColumn{QString::number(number)};
  return columns;
}

Section together(const Sections& sections) {
  FieldUses fields;
  for (const Section& section : sections) fields += section.fields;
  return {fields, [sections](const Record& record, Sheet& sheet) {
            for (const Section& section : sections) section.lay(record, sheet);
          }};
}

Section block(const Items& items, int columns) {
  return {fieldsOf(items),
          [=](const Record& record, Sheet& sheet) { addWithGap(sheet, blockOf(items, columns, sheet.width, record)); }};
}

Section namedBits(const QString& field, const QList<NamedBit>& bits, int columns) {
  Items lamps;
  for (const NamedBit& named : bits) lamps += Item{named.name, TQRBitLed(field, named.bit), named.condition};
  return block(lamps, columns);
}

Section oneOf(const Label& label, const QString& field, const Codes& lamps, int columns) {
  Items items;
  // is() takes nothing for 0, so without hasValue() an empty field would light the lamp of code 0.
  // A value that isn't among the codes lights none.
  for (const auto& [code, name] : lamps) items += Item{name, lit(hasValue(field) && is(field, code))};
  return {label.fields + uses({field}), [=](const Record& record, Sheet& sheet) {
            Band band;
            band.addText({}, kLabelWidth - kGutter, textOf(label, record));
            band.add(blockOf(items, columns, sheet.width - kLabelWidth, record), {kLabelWidth, 0});
            addWithGap(sheet, band);
          }};
}

Section memo(const Label& label, const Value& value) {
  return {label.fields + value.fields, [=](const Record& record, Sheet& sheet) {
            Band band;
            band.addText({}, kLabelWidth - kGutter, textOf(label, record));
            band.addText({kLabelWidth, 0}, sheet.width - kLabelWidth, textOf(value, record).trimmed());
            addWithGap(sheet, band);
          }};
}

Section grid(const GridColumns& columns, const QList<GridRow>& rows, const Label& corner) {
  FieldUses fields = corner.fields;
  for (const GridColumn& column : columns) fields += column.heading.fields + column.condition.fields;
  for (const GridRow& row : rows) {
    fields += row.label.fields + row.condition.fields;
    for (const Value& value : row.values) fields += value.fields;
  }
  return {fields, [=](const Record& record, Sheet& sheet) {
            // Worked out once for each record and used for the headings and all rows, which keeps
            // them in line when conditions leave out columns.
            const std::vector<double> widths = gridWidths(columns, sheet.width - kLabelWidth, record);
            Band band;
            addGridRow(
                band, textOf(corner, record), kLabelWidth, widths,
                [&](int i) { return columns[i].heading.show(record); }, kPlain);
            for (const GridRow& row : rows)
              if (row.condition.holds(record))
                addGridRow(
                    band, textOf(row.label, record), kLabelWidth, widths,
                    [&](int i) { return i < row.values.size() ? row.values[i].show(record) : Shown(); }, kBold);
            addWithGap(sheet, band);
          }};
}

// Each half prints only for its own models. The label given belongs to the lamps; the block picks
// its own by AREAGROUPTYPE.
Section areaSet(const QString& field, const Label& label) {
  return together({grid(numbers(1, 16), {{label, bitsOf(field, 16)}}).when(Models::V8),
                   block({{either(is("AREAGROUPTYPE", 0), fixed("Area"), fixed("Area Group")), "AREAV10"}})
                       .when(Models::Drovanteer10)});
}

Section lines(const Items& items) {
  // Copies of the section share these columns, so their address stays the same and can be the key
  // of the headings. Columns held by value would get a new address with each copy.
  const auto columns = std::make_shared<const Items>(items);
  return {fieldsOf(items), [columns](const Record& record, Sheet& sheet) {
            std::shared_ptr<const Band>& headings = sheet.headings[columns.get()];
            // Made from the first record that gets here, at the width of its sheet. A label that
            // changes with the record would keep the text it had then.
            if (!headings) headings = std::make_shared<const Band>(headingsOf(*columns, sheet.width, record));
            sheet.bands.emplace_back(lineOf(*columns, sheet.width, record)).headings = {headings};
          }};
}

Section subheading(const Label& text) {
  return paragraph(text, Qt::AlignLeft, kBold);
}

Section paragraph(const Label& text, Qt::AlignmentFlag alignment, PageFont font) {
  return {text.fields, [=](const Record& record, Sheet& sheet) {
            sheet.bands.emplace_back().addText({}, sheet.width, textOf(text, record), font, alignment);
          }};
}

Section rule() {
  return {{}, [](const Record&, Sheet& sheet) {
            Band& band = sheet.bands.emplace_back();
            band.height = band.addRule({0, 0.8}, sheet.width) + 2;
          }};
}

Section gap(double millimetres) {
  return {{}, [=](const Record&, Sheet& sheet) { sheet.bands.push_back({.height = millimetres}); }};
}

Section photo(const QString& field, QSizeF size) {
  return {uses({field}), [=](const Record& record, Sheet& sheet) {
            const QRectF place({(sheet.width - size.width()) / 2, 0}, size);
            // The height is set beforehand, so the text in place of a missing photo takes as much
            // room as the photo would.
            Band band{.height = size.height()};
            if (const auto picture = photoIn(place, record.value(field).toByteArray())) {
              band.add(*picture);
              band.add({.kind = PageMark::Kind::Frame, .place = picture->place});
            } else {
              band.addText({0, size.height() / 2 - kPlain.lineHeight()}, sheet.width, "<no image available>", kPlain,
                           Qt::AlignHCenter);
            }
            addWithGap(sheet, band);
          }};
}

// Both halves go into one band. On a sheet of 190 with a right width of 50, the left half is 140
// wide and the right one begins there.
Section beside(const Sections& leftSections, const Sections& rightSections, double rightWidth) {
  const Section left = together(leftSections), right = together(rightSections);
  return {left.fields + right.fields, [=](const Record& record, Sheet& sheet) {
            Band band = laidOut(left, record, sheet, sheet.width - rightWidth);
            band.add(laidOut(right, record, sheet, rightWidth), {sheet.width - rightWidth, 0});
            sheet.bands.push_back(band);
          }};
}

// The key is read from the record at hand, while fields that name no table belong to the rows.
// When one details() stands in another, the inner key therefore counts as fields of the outer
// table, and record.with(row) makes it read from that row.
Section details(const QString& table, const Sections& sections, const QStringList& key) {
  const Section each = together(sections);
  return {uses(key) + inTable(table, each.fields), [=](const Record& record, Sheet& sheet) {
            QVariantList prefix;
            for (const QString& field : key) prefix += record.value(field);
            for (const Row& row : record.data.database.rows(table, prefix)) {
              record.data.stopIfCancelled();
              each.lay(record.with(row), sheet);
            }
          }};
}

// The sections are laid out even when there is no related row; their fields are then nothing, but
// labels can still appear.
Section from(const Related& related, const Sections& sections) {
  const Section there = together(sections);
  return {related.needing(there.fields),
          [=](const Record& record, Sheet& sheet) { there.lay(record.with(related.of(record)), sheet); }};
}

}  // namespace report
