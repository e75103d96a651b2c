/*
 * Runs a report by the name of its entry point and turns its pages into plain text, so that tests
 * can compare what a reader would see. printed() goes through runReport() as real printing does,
 * and Says() looks for a piece of the result.
 */
#pragma once

#include <gmock/gmock.h>

#include "reportlib/Runner.h"
#include "reports/output/Writers.h"
#include "reports/pages/PageFile.h"
#include "reportsamples/Samples.h"

// A report as text, with one blank between the things of a line: "Name Office", "● Global Area".
inline QString printed(TMyDatabase& database, const QString& entry, const ReportRun& run = {.system = 1}) {
  const ReportSpec* spec = findReport(entry);
  // An unknown entry gives a sentence instead of a crash, and a failing Says() then shows it.
  if (!spec) return "There is no " + entry;
  ReportData data(database, run);
  PageFile pages;
  runReport(*spec, data, pages);
  QString text;
  for (int index = 0; index < pages.count(); ++index) {
    const Page page = pages.page(index);
    for (const MarkLine& line : linesOf(page)) {
      QStringList things;
      for (const PageMark* mark : line)
        things += mark->kind == PageMark::Kind::Lamp   ? lampLetter(*mark)
                  : mark->kind == PageMark::Kind::Text ? mark->text
                                                       : "[photo]";
      text += things.join(' ') + '\n';
    }
  }
  return text;
}

// The conversion to QString lets it take literals as well as QString values.
MATCHER_P(Says, text, "says " + QString(text).toStdString()) {
  return arg.contains(QString(text));
}
