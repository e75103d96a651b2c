/*
 * Builds the list of all reports from ReportList.inc and derives what a spec leaves unsaid.
 */
#include "reportlib/ReportSpec.h"

#define REPORT(entry, form) extern const ReportSpec form;
#define REPORT_WITH_OWN_ENTRY(form) REPORT(, form)
#include "reportlib/ReportList.inc"

const std::vector<const ReportSpec*>& allReports() {
  static const std::vector<const ReportSpec*> all{
#define REPORT(entry, form) &form,
#define REPORT_WITH_OWN_ENTRY(form) &form,
#include "reportlib/ReportList.inc"
  };
  return all;
}

report::FieldUses ReportSpec::fields() const {
  report::FieldUses all = layout.fields() + keeps.fields + report::uses(order);
  // A field without a table that the report's own code makes isn't read from the database. `reads`
  // is added afterwards, so this never drops it.
  all.removeIf([this](const report::FieldUse& use) { return use.table.isEmpty() && makes.contains(use.field); });
  return report::inTable(table, all + reads);
}

QString ReportSpec::errorPrefix() const {
  if (!prefix.isEmpty()) return prefix;
  return (runner.isEmpty() ? entry : entry.mid(2)) + ": ";
}
