/*
 * Lays out the found events as a report and returns a job that makes the pages later, on a worker.
 * The job walks the events in the grid's order, reads each one again from the database and hands
 * it to the composer, which fills the pages by the layout.
 */
#include "histview/TEventReport.h"

#include "reports/layout/ReportLayout.h"

namespace {

using namespace report;

const char* const kTitle = "Event History Report";
const QStringList kFields{"ALARMDATE", "ALARMDETAILS", "ACTION"};

// Puts two texts side by side in one band, the date in a fixed width and the description in what
// is left of the sheet. The labels are captured by value, because the function returned here
// outlives this call.
Section line(const Label& date, const Label& description, PageFont font) {
  return {date.fields + description.fields, [=](const Record& record, Sheet& sheet) {
            constexpr double kDateWidth = 32;
            Band& band = sheet.bands.emplace_back();
            band.addText({}, kDateWidth, date.show(record).text, font);
            band.addText({kDateWidth, 0}, sheet.width - kDateWidth, description.show(record).text, font);
          }};
}

Layout layoutOf(const QString& query, bool isComplete) {
  const PageFont caption{.points = 11}, event{.points = 8};
  // The action is a second line with an empty date, so it stands under the description, and it is
  // left out for an event that has none.
  return {.heading = kTitle,
          .pageHeader = {paragraph(fixed("Events: " + query), Qt::AlignLeft, event), gap(),
                         line("Date", "Description", caption), gap()},
          .record = {line(formatted("ALARMDATE", "dd/MM/yyyy HH:mm:ss"), Value("ALARMDETAILS"), event),
                     line("", joined({fixed("ACTION:"), "ACTION"}, " "), event).when(hasValue("ACTION"))},
          .pageFooter = isComplete ? Sections() : Sections{paragraph("Incomplete: the query was cancelled.")}};
}

}  // namespace

PageJob TEventReport(const EventSource& source, std::shared_ptr<const FoundEvents> events, const QString& query,
                     bool isComplete) {
  // With the source in it, a backup's copy stays until the pages are made.
  const auto make = [=](LongJob::Worker& worker, PageFile& pages) {
    const Layout layout = layoutOf(source.isLive() ? query : query + "\nBackup: " + source.backup, isComplete);
    // Data that is read through this can be stopped by a cancel as well, not just the loop below.
    ReportData data(worker.database(), {}, [&] { worker.stopIfCancelled(); });
    Composer composer(layout, data, pages);
    for (int place = 0; place < events->count(); ++place) {
      worker.stopIfCancelled();
      // An event that was purged after the query comes back empty and is skipped, so the report
      // may have fewer events than the grid.
      if (const Row event = events->read(data.database, place, kFields); !event.isEmpty()) composer.add(event);
    }
    composer.finish();
  };
  return {.title = kTitle, .database = source.database, .make = make};
}
