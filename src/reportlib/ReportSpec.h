#pragma once

#include "reports/layout/ReportLayout.h"

class SelectionDialog;
class Workspace;
struct ReportSpec;

using EachRow = std::function<void(const Row&)>;

// The parts of the common selection dialog. A report that asks nothing has no dialog.
struct Asks {
  bool panel = false;
  bool range = false;  // preset from the report's table
  bool sort = false;
  bool department = false;
  bool onePanel = false;      // 1 to 1024 and not 0 for all
  bool sortedByName = false;  // at first
};
inline constexpr Asks kAsksPanel{.panel = true}, kAsksRange{.range = true},
    kAsksPanelAndRange{.panel = true, .range = true};

// Where a report stands in "Print Reports".
struct BatchPlace {
  int place = -1;  // it isn't there
  QString caption = {};
  ReportRun run = {};  // but for the system
};

// A report: all that differs from the others. Each is named after its form, and has a line in ReportList.inc.
struct ReportSpec {
  QString entry;         // the exported function
  QString runner = {};   // in the trace; empty: the entry point does the work
  QString trace = {};    // of the entry point, where it isn't its name in lower case
  QString prefix = {};   // of the runner's errors, where it isn't the entry point's name without "Do", and ": "
  QString caption = {};  // of the dialog
  Asks asks = {};
  // A dialog of its own, in place of the common one; it is opened and deleted for you.
  std::function<SelectionDialog*(Workspace&, const ReportRun& preset)> dialog = {};
  QString title;  // of the print job and of the preview
  BatchPlace batch = {};

  // Its rows: those of the table with the run's system, panel, range, department and condition, as far as the table
  // has such fields, for which `keeps` holds. They come by `order`, then as the run is sorted, then by key.
  QString table;
  QStringList order = {};
  report::Condition keeps = {};
  // Rows that are found or made in another way; walkRows() may help. `reads` names the fields that this code needs,
  // `makes` those that it adds to the rows for the layout.
  std::function<void(const ReportSpec&, ReportData&, const EachRow&)> rows = {};
  report::FieldUses reads = {};
  QStringList makes = {};

  report::Layout layout;

  report::FieldUses fields() const;  // all that it reads, each with its table
  QString errorPrefix() const;
};

const std::vector<const ReportSpec*>& allReports();
