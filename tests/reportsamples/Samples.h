#pragma once

#include "reportlib/ReportSpec.h"

class TMyDatabase;

// Rows for every table that a report reads, in system 1. Panels 1 and 3 are V8 panels, 2 and 4 the newest, 5 lies
// between. On panels 1 and 2 every number is 1, so that related rows are found; the others have device 11, wide
// numbers, every second lamp lit and the longest texts of the lists. Every text fills its field and begins with the
// field's name. Secrets are kSampleSecret.
void addSampleRows(TMyDatabase& database, const ReportSpec& spec);
inline constexpr const char* kSampleSecret = "7391";

const ReportSpec* findReport(const QString& entry);
ReportRun sampleRun(const ReportSpec& spec);  // selects all of them
QByteArray samplePhoto(int width = 300, int height = 400);
