#pragma once

#include <optional>

#include "reports/layout/Sections.h"
#include "reports/pages/Paginator.h"

namespace report {

// Its header stands before the first record and wherever the key, or that of a group before it, changes, and again at
// the top of every page.
struct Group {
  Value key;
  Sections header;
  Condition newPage = !Condition();
};

// What the pages of a report look like. The heading, the page's header and footer and the title know only the run.
struct Layout {
  Label heading;
  QSizeF paper = Paper::A4;
  double margin = 10;
  QString printedOn = "Printed on : ";
  bool legend = false;  // of the lamps
  bool generatedBy = true;

  Sections pageHeader = {};  // below the heading
  Sections title = {};       // once, before the first record
  QList<Group> groups = {};
  Sections record = {};
  Sections pageFooter = {};
  int across = 1;  // records side by side

  FieldUses fields() const;
};

// Makes the pages of one run from its rows, which have the fields of the layout.
class Composer {
 public:
  Composer(const Layout& layout, ReportData& data, PageFile& file);

  void add(const Row& row);
  void finish();

 private:
  Bands laidOut(const Sections& sections, const Record& record, double width);
  Band ofRun(const Sections& sections);
  Band header(int pageNumber);
  Band footer();
  void beginGroups(const Record& record);
  void addBelowGroups(Bands bands);
  void addAcross(const Record& record);
  void endRow();

  const Layout& layout_;
  ReportData& data_;
  const QSizeF paper_;
  const double width_;
  const QDateTime printed_ = QDateTime::currentDateTime();
  QHash<const void*, std::shared_ptr<const Band>> headings_;
  QStringList groupKeys_;
  Headings groupHeaders_;
  Band row_;  // of records side by side
  int inRow_ = 0;
  Paginator pages_;
};

}  // namespace report
