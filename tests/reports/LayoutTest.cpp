/*
 * Lays out small reports and looks at the finished pages instead of at printed output. A Layout
 * and its rows go through a Composer into a PageFile, and the tests then count, page by page, the
 * text marks that begin in a certain way. Such counts show where pages break and which headings
 * are repeated. The last tests take values, fonts and photos on their own, without composing a
 * page.
 */
#include "reports/layout/ReportLayout.h"
#include "reports/pages/PageFile.h"
#include "reports/pages/Photo.h"
#include "reportsamples/Samples.h"
#include "support/TestDatabase.h"

using namespace report;
using testing::Each;
using testing::ElementsAre;

namespace {

struct LayoutTest : testing::Test {
  TestDatabase database;
  ReportData data{*database, {.system = 1}};
  PageFile pages;

  // Rows are added in order and finish comes after the last one; the tests read the pages only
  // after that. A test calls this once, since pages would otherwise hold both results.
  void compose(const Layout& layout, const Rows& rows) {
    Composer composer(layout, data, pages);
    for (const Row& row : rows) composer.add(row);
    composer.finish();
  }
  static Rows numbered(int count) {
    Rows rows;
    for (int number = 1; number <= count; ++number) rows.push_back({{"N", QString("n%1").arg(number)}});
    return rows;
  }
  // For each page, how many texts begin like this.
  QList<int> counts(const QString& start) {
    // One number for each page, zero included, so the length of the list also checks the number of
    // pages. Adding two such lists with + joins them and does not sum them.
    QList<int> found;
    for (int index = 0; index < pages.count(); ++index)
      found +=
          int(std::ranges::count_if(pages.page(index).marks, [&](auto& mark) { return mark.text.startsWith(start); }));
    return found;
  }
  int total(const QString& start) {
    const QList<int> each = counts(start);
    return std::accumulate(each.begin(), each.end(), 0);
  }
};

TEST_F(LayoutTest, ARecordStaysOnOnePage) {
  // Three gaps of 90 make 270 before any text, too much beside heading and footer, so two records
  // fit on a page and the third moves on whole.
  compose({.heading = "H", .record = {block({{"top", "N"}}), gap(90), block({{"bottom", "N"}})}}, numbered(5));
  EXPECT_THAT(counts("top"), ElementsAre(2, 2, 1));
  EXPECT_THAT(counts("bottom"), ElementsAre(2, 2, 1));
}

TEST_F(LayoutTest, TallRecordsShareAPageAndSayOnTheNextWhoseTheyAre) {
  const Section part = block({{"part", "N"}});
  compose({.heading = "H", .record = {subheading(Value("N")), part, gap(70), part, gap(70), part, rule()}},
          numbered(3));
  EXPECT_THAT(counts("part"), ElementsAre(5, 4));
  // A subheading and three parts make 4 marks for n1. Record n2 breaks after two parts: 3 marks on
  // the first page, then its subheading again with the last part, 2. Record n3 follows with 4.
  EXPECT_THAT(counts("n1") + counts("n2") + counts("n3"), ElementsAre(4, 0, 3, 2, 0, 4));
}

TEST_F(LayoutTest, ARecordTallerThanAPageIsSplitAndLosesNothing) {
  // Two rows of 150 lines each must give 300 lines, with none lost or doubled at a page break.
  const Row row{{"N", QString("line\n").repeated(150)}};
  compose({.heading = "H", .record = {memo("Comments", "N")}}, {row, row});
  EXPECT_EQ(total("line"), 300);
  EXPECT_EQ(pages.count(), 6);
  for (int index = 0; index < pages.count(); ++index)
    for (const PageMark& mark : pages.page(index).marks)
      EXPECT_TRUE(mark.text != "line" || mark.place.bottom() < 281) << "in the footer";
}

TEST_F(LayoutTest, ColumnHeadingsStandOnEveryPage) {
  for (int area = 1; area <= 130; ++area)
    database->insert("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", area}, {"DESCRIPTION", "name"}});
  // The one record supplies SYSTEMNO, by which its 130 areas are found. The break falls within
  // this inner list, and the column heading must still be repeated.
  const Section areas = details("AREA", {lines({{"Column", "DESCRIPTION"}})}, {"SYSTEMNO"});
  compose({.heading = "H", .record = {subheading("Group"), areas}}, {{{"SYSTEMNO", 1}}});
  EXPECT_THAT(counts("Column"), ElementsAre(1, 1, 1));
  EXPECT_EQ(total("n"), 130);
}

TEST_F(LayoutTest, GroupsHaveHeadersAndMayBeginAPage) {
  // An empty key is a group of its own, and sales and Sales are one group because case is ignored.
  // That makes three groups on three pages with 1, 2 and 1 users.
  const Rows rows{{{"N", ""}}, {{"N", "sales"}}, {{"N", "Sales"}}, {{"N", "store"}}};
  compose({.heading = "H",
           .groups = {{.key = "N", .header = {subheading("Department")}, .newPage = {}}},
           .record = {lines({{"Column", fixed("user")}})}},
          rows);
  EXPECT_THAT(counts("user"), ElementsAre(1, 2, 1));
  EXPECT_THAT(counts("Department") + counts("Column"), Each(1));
}

TEST_F(LayoutTest, GroupHeadersStandOnEveryPage) {
  Rows rows;
  for (const int user : {1, 2})
    for (int event = 0; event < 80; ++event) rows.push_back({{"N", QString("user%1").arg(user)}});
  compose({.heading = "H",
           .groups = {{fixed("All"), {subheading("Site")}}, {"N", {subheading(Value("N"))}}},
           .record = {lines({{"Column", fixed("event")}})}},
          rows);
  EXPECT_EQ(total("event"), 160);
  EXPECT_THAT(counts("Site"), ElementsAre(1, 1, 1, 1));
  EXPECT_THAT(counts("user1"), ElementsAre(1, 1, 0, 0));
  EXPECT_THAT(counts("user2"), ElementsAre(0, 1, 1, 1));
  // User 1 ends on the second page and user 2 begins there, so that page has two column headings.
  EXPECT_THAT(counts("Column"), ElementsAre(1, 2, 1, 1));
}

TEST_F(LayoutTest, RecordsStandSideBySide) {
  // Two rows of three records fit on a page, so the seventh starts the next.
  compose({.heading = "H", .record = {paragraph(Value("N")), gap(100)}, .across = 3}, numbered(7));
  EXPECT_THAT(counts("n"), ElementsAre(6, 1));
}

TEST_F(LayoutTest, ValuesOfNothingAreEmptyAndAnUnreadFieldIsAnError) {
  // A null field prints as nothing, while a code without a text (99) gets the fallback. The mask
  // has eight characters for a value of two and so does not tell its length.
  const Row row{{"NONE", {}}, {"CODE", 99}, {"SECRET", "ab"}, {"TIME", QTime(13, 5)}, {"FLAG", "F"}, {"BITS", 2}};
  const Record record{row, data};
  const std::pair<Value, QString> texts[] = {
      {"NONE", ""},
      {formatted("NONE", "hh:mm AP"), ""},
      {formatted("TIME", "hh:mm AP"), "01:05 PM"},
      {coded("NONE", {{0, "Zero"}}, "Unknown"), ""},
      {coded("CODE", {{0, "Zero"}}, "Unknown"), "Unknown"},
      {listed("NONE", "PARITY"), ""},
      {listed("CODE", "PARITY"), ""},
      {masked("NONE"), ""},
      {masked("SECRET"), "********"},
      {Related{"AREA", {1, 1, "CODE"}}.value("DESCRIPTION"), ""},
  };
  for (const auto& [value, text] : texts) EXPECT_EQ(value.show(record).text, text) << qPrintable(value.fields[0].field);
  EXPECT_FALSE(TQRLed("FLAG").show(record).lit);
  // The bit number wraps at 32: 33 gives bit 1, which is set in 2.
  EXPECT_TRUE(TQRBitLed("BITS", 33).show(record).lit);
  // A field that the row lacks altogether throws, unlike a null one, so a forgotten column is
  // noticed.
  EXPECT_THROW(Value("OTHER").show(record), std::logic_error);
}

TEST(PageFont, WrapsAtBlanksAndBreaksLongWords) {
  const PageFont font;
  // The width ends inside "three", so that word moves down whole. A \r\n is one break, and the
  // blank line is kept.
  EXPECT_EQ(font.wrapped("one two three\r\n\nfour", font.width(u"one two t")),
            (QStringList{"one two", "three", "", "four"}));
  EXPECT_EQ(font.wrapped("WWWWW", font.width(u"WW")), (QStringList{"WW", "WW", "W"}));
  // Even at width 0 a line takes one letter, without which wrapping could not move on.
  EXPECT_EQ(font.wrapped("ab", 0), (QStringList{"a", "b"}));
}

TEST(Photo, IsKeptAtThePrintedSizeOrNotAtAll) {
  const QRectF place(0, 0, 25.4, 25.4);
  // The place is one inch square. The 2:1 picture fills its width and half its height, and 200
  // pixels on an inch mean 200 dpi.
  const std::optional<PageMark> photo = photoIn(place, samplePhoto(3000, 1500));
  ASSERT_TRUE(photo);
  EXPECT_EQ(QImage::fromData(photo->jpeg).size(), QSize(200, 100));
  EXPECT_EQ(photo->place.size(), QSizeF(25.4, 12.7));

  QByteArray huge = samplePhoto();
  // In a JPEG the frame header FF C0 is followed by two bytes of length and one of precision, then
  // height and width. Both become 0x7000, or 28672, so a small file claims over 800 million
  // pixels.
  huge.replace(huge.indexOf("\xFF\xC0") + 5, 4, QByteArray::fromHex("70007000"));
  for (const QByteArray& bad : {QByteArray(), QByteArray("no picture"), samplePhoto().left(40), huge})
    EXPECT_FALSE(photoIn(place, bad));
}

}  // namespace
