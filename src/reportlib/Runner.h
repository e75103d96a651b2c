#pragma once

#include "reportlib/ReportSpec.h"

// The one runner: adds the pages of a report to the file. Whatever fails ends it, by an exception.
void runReport(const ReportSpec& spec, ReportData& data, PageFile& pages);

// The rows of the report's table that the run selects, in their order. No read stays open while `each` works.
void walkRows(const ReportSpec& spec, ReportData& data, const EachRow& each);
