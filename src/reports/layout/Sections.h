#pragma once

#include "reports/layout/Values.h"
#include "reports/pages/Band.h"

// How values are arranged. A record is printed as a list of sections, one below the other. Long texts wrap, and what
// isn't printed leaves no gap.
namespace report {

// Where sections put their bands.
struct Sheet {
  double width;
  QHash<const void*, std::shared_ptr<const Band>>& headings;  // of lines(), made once in a run
  Bands bands = {};
};

struct Section {
  FieldUses fields;
  std::function<void(const Record&, Sheet&)> lay;

  Section when(const Condition& condition) const;
  Section highlighted(const Condition& condition) const;  // on yellow
};
using Sections = QList<Section>;

// A label with its value: {"Name", "DESCRIPTION"}, or item("Name", "DESCRIPTION").span(2).when(Models::V8).
struct Item {
  Label label;
  Value value;
  Condition condition = {};
  int columns = 1;
  double share = 1;
  bool beginsRow = false;

  Item when(const Condition& condition) const;
  Item span(int columns) const;    // in a block
  Item onNewRow() const;           // in a block
  Item width(double share) const;  // in lines: the columns divide the page in these proportions
};
using Items = QList<Item>;
inline Item item(const Label& label, const Value& value) {
  return {label, value};
}

struct NamedBit {
  int bit;
  QString name;
  Condition condition = {};
};

struct GridColumn {
  Label heading;
  double width = 0;  // millimetres; 0: the same for all such columns
  Condition condition = {};
};
using GridColumns = QList<GridColumn>;
GridColumns numbers(int first, int last);

struct GridRow {
  Label label;
  Values values;
  Condition condition = {};
};

Section together(const Sections& sections);

// Labels with their values, from left to right. A lamp stands in front of its label.
Section block(const Items& items, int columns = 3);
Section namedBits(const QString& field, const QList<NamedBit>& bits, int columns = 3);
Section oneOf(const Label& label, const QString& field, const Codes& lamps, int columns = 5);
Section memo(const Label& label, const Value& value);

// Values or lamps under headings that belong to the record, each row behind its label.
Section grid(const GridColumns& columns, const QList<GridRow>& rows, const Label& corner = {});
// Sixteen lamps on a V8 panel; on later ones AREAV10, as "Area" or "Area Group".
Section areaSet(const QString& field, const Label& label = "Areas");

// One line under column headings, which stand above the first line of a page and after whatever came between.
Section lines(const Items& columns);

Section subheading(const Label& text);
Section paragraph(const Label& text, Qt::AlignmentFlag alignment = Qt::AlignLeft, PageFont font = {});
Section rule();
Section gap(double millimetres = 1.5);

// A framed photo of this size in the middle, or "<no image available>".
Section photo(const QString& field, QSizeF size);
Section beside(const Sections& left, const Sections& right, double rightWidth);

// The sections once for every row of the table whose key begins with these fields of the record.
Section details(const QString& table, const Sections& sections,
                const QStringList& key = {"SYSTEMNO", "DROVANTEERNO", "DEVICENO"});
Section from(const Related& related, const Sections& sections);  // the sections for the related row

}  // namespace report
