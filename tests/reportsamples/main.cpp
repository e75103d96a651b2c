/*
 * Writes a sample PDF into a folder for each report whose entry matches a pattern. Each report
 * gets a TestDatabase of its own, is run into a PageFile and saved from there. A std::exception is
 * printed and counted while the loop goes on; the exit code is then 1, or 2 if no folder was
 * given.
 */
#include <QGuiApplication>
#include <QRegularExpression>
#include <cstdio>

#include "reportlib/Runner.h"
#include "reports/output/SavePages.h"
#include "reports/pages/PageFile.h"
#include "reportsamples/Samples.h"
#include "support/OwnHome.h"
#include "support/TestDatabase.h"

namespace {

void writeSample(const ReportSpec& spec, const QString& path) {
  TestDatabase database;
  addSampleRows(*database, spec);
  ReportData data(*database, sampleRun(spec));
  PageFile pages;
  runReport(spec, data, pages);
  savePages(pages, {.path = path, .title = spec.title});
  std::printf("%s: %d pages\n", qPrintable(path), pages.count());
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) {
    std::puts(
        "reportsamples FOLDER [PATTERN]: a PDF of every report whose entry point matches, with the longest texts");
    return 2;
  }
  static const OwnHome home;
  // Must be set before the application object is built, which picks its platform then. Offscreen
  // needs no display.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication application(argc, argv);
  const QDir folder(application.arguments().at(1));
  // Without a second argument the pattern is empty and matches every entry.
  const QRegularExpression wanted(application.arguments().value(2), QRegularExpression::CaseInsensitiveOption);
  folder.mkpath(".");
  int failures = 0;
  for (const ReportSpec* spec : allReports()) {
    try {
      if (spec->entry.contains(wanted)) writeSample(*spec, folder.filePath(spec->entry + ".pdf"));
    } catch (const std::exception& error) {
      std::printf("%s%s\n", qPrintable(spec->errorPrefix()), error.what());
      ++failures;
    }
  }
  return failures > 0;
}
