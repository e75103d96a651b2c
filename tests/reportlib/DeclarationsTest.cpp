/*
 * Holds the list of declared reports to what the rest of the program offers. The first test
 * compares each report with the schema and with the functions exported by the built library. The
 * second runs once for each database engine: it adds sample rows, runs the report into pages,
 * saves them as a PDF and reads the text back. The helpers measure the marks of a page, so that
 * text running out of its place or over its neighbour fails the test. At the end the rows are
 * removed and the report runs again, to prove that the first run printed records.
 */
#include <QLibrary>
#include <QSet>

#include "reportlib/Printed.h"
#include "reports/Tools.h"
#include "reports/output/SavePages.h"
#include "reportsamples/Samples.h"
#include "support/BuiltFile.h"
#include "support/Engines.h"

using testing::Not;

namespace {

// The folder and the PDF vanish when this returns, so the text is read out before that.
QString readBack(const PageFile& pages) {
  const QTemporaryDir folder;
  savePages(pages, {.path = folder.filePath("report.pdf")});
  return textOfPdf(folder.filePath("report.pdf"));
}

// simplified() first turns line breaks and tabs into single blanks, so removing the blanks leaves
// no white space: "W 1\n 2" becomes "W12". Both sides of a comparison need this.
QString withoutBlanks(const QString& text) {
  return text.simplified().remove(' ');
}

// Text is measured by its font and not by its place, so a text too long for its place shows up as
// an overlap. The 0.3 taken off above and below lets lines of text touch. Other kinds of marks
// give an empty rectangle, which expectTidy() passes over.
QRectF inkOf(const PageMark& mark) {
  if (mark.kind == PageMark::Kind::Lamp) return mark.lampCircle();
  if (mark.kind == PageMark::Kind::Picture) return mark.place;
  if (mark.kind != PageMark::Kind::Text) return {};
  return QRectF(mark.textLeft(), mark.place.top(), mark.font.width(mark.text), mark.place.height())
      .adjusted(0, 0.3, 0, -0.3);
}

// The margin gives way by 0.1, so that a mark right at the margin doesn't fail by rounding. Each
// mark is compared with those before it, which covers every pair once.
void expectTidy(const Page& page, double margin) {
  margin -= 0.1;
  const QRectF inside = QRectF({}, page.size).adjusted(margin, margin, -margin, -margin);
  std::vector<QRectF> inks;
  for (const PageMark& mark : page.marks) {
    const QRectF ink = inkOf(mark);
    if (ink.isEmpty()) continue;
    EXPECT_TRUE(inside.contains(ink)) << "in the margin: " << qPrintable(mark.text);
    EXPECT_TRUE(std::ranges::none_of(inks, [&](const QRectF& other) { return other.intersects(ink); }))
        << "overlaps: " << qPrintable(mark.text);
    inks.push_back(ink);
  }
}

// Where the key begins with the system, the rows of system 1 go. Other tables have no system to
// select by and are emptied.
void removeSampleRows(TMyDatabase& database, const ReportSpec& spec) {
  if (Schema::instance().table(spec.table).key.first() == "SYSTEMNO")
    database.remove(spec.table, {1});
  else
    database.execute(spec.table, "DELETE FROM \"" + spec.table + '"');
}

size_t marksOf(const PageFile& pages) {
  size_t count = 0;
  for (int index = 0; index < pages.count(); ++index) count += pages.page(index).marks.size();
  return count;
}

class DeclarationsTest : public testing::TestWithParam<DatabaseAlias::Engine> {};
INSTANTIATE_TEST_SUITE_P(Engines, DeclarationsTest, kEngines, engineName);

TEST(ReportList, NamesOnlyFieldsThatExistAndEachReportOnce) {
  QSet<QString> entries;
  QSet<int> places;
  for (const ReportSpec* spec : allReports()) {
    SCOPED_TRACE(qPrintable(spec->entry));
    EXPECT_FALSE(entries.contains(spec->entry));
    // Reports with a negative place may share it; from 0 on, each place is taken once.
    EXPECT_FALSE(spec->batch.place >= 0 && places.contains(spec->batch.place));
    EXPECT_EQ(spec->batch.run.first, 0) << "the batch leaves records out";
    EXPECT_TRUE(QLibrary::resolve(builtFile("reportlib.so"), qPrintable(spec->entry))) << "not exported";
    entries += spec->entry;
    places += spec->batch.place;
    for (const report::FieldUse& use : spec->fields()) {
      EXPECT_TRUE(Schema::instance().table(use.table).field(use.field)) << qPrintable(use.table + '.' + use.field);
      EXPECT_TRUE(use.list.isEmpty() || Schema::instance().table(use.list).field("DESCRIPTION"));
    }
  }
}

TEST_P(DeclarationsTest, EveryReportPrintsRecordsOfEveryModelIntoAPdf) {
  TestDatabase database(GetParam());
  for (const ReportSpec* spec : allReports()) {
    SCOPED_TRACE(qPrintable(spec->entry));
    addSampleRows(*database, *spec);
    ReportData data(*database, sampleRun(*spec));
    PageFile pages, empty;
    // A throw ends the test here, since the pages would be incomplete for all the checks below.
    ASSERT_NO_THROW(runReport(*spec, data, pages));

    const QString pdf = withoutBlanks(readBack(pages));
    EXPECT_THAT(pdf, Not(Says(kSampleSecret)));
    for (int index = 0; index < pages.count(); ++index) {
      const Page page = pages.page(index);
      expectTidy(page, spec->layout.margin);
      // A mark without text passes, because every string contains the empty one.
      for (const PageMark& mark : page.marks)
        EXPECT_TRUE(pdf.contains(withoutBlanks(mark.text))) << qPrintable(mark.text);
    }

    for (const QSizeF& paper : {Paper::A4, Paper::Letter}) {  // of a batch
      ReportRun run = sampleRun(*spec);
      run.paper = paper;
      ReportData others(*database, run);
      PageFile onPaper;
      runReport(*spec, others, onPaper);
      for (int index = 0; index < onPaper.count(); ++index) {
        // The paper of the run decides the page size. Letter is wider but shorter than A4, so the
        // layout has to fit both ways.
        EXPECT_EQ(onPaper.page(index).size, paper);
        expectTidy(onPaper.page(index), spec->layout.margin);
      }
    }

    removeSampleRows(*database, *spec);
    // The same data object serves again and must find the rows gone. A report without records may
    // still fill one page, so marks are compared and not pages.
    runReport(*spec, data, empty);
    EXPECT_LE(empty.count(), 1);
    EXPECT_GT(marksOf(pages), marksOf(empty)) << "no record was printed";
  }
}

}  // namespace
