/*
 * Saves a small report of two pages as PDF, text, RTF and WMF and reads the results back, partly
 * through other programs such as pdftotext, unrtf and wmf2svg. The fixture builds the same pages
 * for each test and saves into a temporary folder that goes away with it. The last tests cut a
 * save short, by a full disk or by an exception from the progress callback, and then check which
 * files the folder holds.
 */
#include <QRegularExpression>

#include "reports/Tools.h"
#include "reports/output/SavePages.h"
#include "reports/pages/Band.h"
#include "reports/pages/PageFile.h"
#include "reports/pages/Photo.h"
#include "reportsamples/Samples.h"

namespace {

struct SavePagesTest : testing::Test {
  QTemporaryDir folder;
  PageFile pages;

  SavePagesTest() {
    // Backslash and braces are control characters in RTF and ü lies outside ASCII, so the first
    // name shows whether a format escapes and encodes its text.
    for (const char* name : {"Müller {A\\B}", "Second"}) {
      Band band;
      band.addText({10, 10}, 50, "Name", {.bold = true});
      band.addText({70, 10}, 20, "Arm", {}, Qt::AlignHCenter);
      band.addText({10, 15}, 50, name);
      // The count is still 0 while the first page is built, so its lamp is lit (● in the text
      // file) and that of the second page is dark (○).
      band.addLamp({70, 15}, 20, pages.count() == 0);
      band.add(*photoIn({100, 30, 30, 40}, samplePhoto()));
      pages.append({Paper::A4, band.marks});
    }
  }
  QString save(const QString& name, PageFormat format) {
    savePages(pages, {folder.filePath(name), format});
    return folder.filePath(name);
  }
  QStringList files() { return QDir(folder.path()).entryList(QDir::Files); }
};

TEST_F(SavePagesTest, APdfHasEverythingWhereItWasLaidOut) {
  const QString words = outputOf("pdftotext", {"-bbox", save("a.pdf", PageFormat::Pdf), "-"});
  // A dot doesn't match a line break here, so both numbers come from the one line that pdftotext
  // writes for this word.
  const auto name = QRegularExpression(R"re(xMin="([\d.]+)".*xMax="([\d.]+)".*>Müller<)re").match(words);
  EXPECT_NEAR(name.captured(1).toDouble() * kMillimetresPerPoint, 10, 0.1);
  EXPECT_NEAR(name.captured(2).toDouble() * kMillimetresPerPoint, 10 + PageFont().width(u"Müller"), 0.1);
  EXPECT_EQ(words.count(R"(<page width="595.000000" height="842.000000">)"), 2);
}

TEST_F(SavePagesTest, ATextKeepsItsColumns) {
  const QStringList lines = contentOf(save("a.txt", PageFormat::Text)).split('\n');
  EXPECT_EQ(lines[1].simplified(), "Müller {A\\B} ●");
  // Both are centred in the same 20 mm, so the single character of the lamp stands under the
  // middle letter of "Arm", one column after its "A".
  EXPECT_EQ(lines[1].indexOf("●"), lines[0].indexOf("Arm") + 1);
  EXPECT_EQ(lines.filter("Second").value(0).indexOf("○"), lines[1].indexOf("●"));
}

TEST_F(SavePagesTest, RichTextIsReadByAnotherProgram) {
  const QString path = save("a.rtf", PageFormat::Rtf), before = QDir::currentPath();
  QDir::setCurrent(folder.path());  // where it puts the pictures
  const QString html = outputOf("unrtf", {path});
  QDir::setCurrent(before);
  for (const char* expected : {"<b>Name</b>", "M&uuml;", "ller {A\\B}", "Second"})
    EXPECT_TRUE(html.contains(expected)) << expected << qPrintable(html);
  EXPECT_FALSE(QImage(folder.filePath("pict001.jpg")).isNull());
}

TEST_F(SavePagesTest, EveryPageIsAMetafileThatAnotherProgramReads) {
  save("a.wmf", PageFormat::Wmf);
  ASSERT_EQ(files(), (QStringList{"a-1.wmf", "a-2.wmf"}));
  const QString picture = outputOf("wmf2svg", {"--inline", folder.filePath("a-2.wmf")});
  for (const char* expected : {">Second<", "font-weight:bold", "<ellipse", "<image"})
    EXPECT_TRUE(picture.contains(expected)) << expected;
}

TEST_F(SavePagesTest, AFullDiskIsAnErrorAndKeepsTheOldFile) {
  const QString old = contentOf(save("a", PageFormat::Text));
  QStringList failures;
  for (const PageFormat format : {PageFormat::Pdf, PageFormat::Text, PageFormat::Rtf, PageFormat::Wmf}) {
    // Lives for one round of the loop, so the usual limit is back before the next format starts.
    const FullDisk full;
    try {
      save("a", format);
    } catch (const std::runtime_error& error) {
      failures += error.what();
    }
  }
  EXPECT_EQ(failures.size(), 4);
  EXPECT_EQ(failures.filter("Unknown error"), QStringList());
  EXPECT_EQ(files(), QStringList{"a"});
  EXPECT_EQ(contentOf(folder.filePath("a")), old);
}

TEST_F(SavePagesTest, AFullDiskKeepsAllOldMetafiles) {
  const QString first = contentOf(save("a.wmf", PageFormat::Wmf).replace(".wmf", "-1.wmf"));
  // Copied before the pages are dropped. Both new pages equal the old second one, so a replaced
  // a-1.wmf would differ from the first content.
  const Page second = pages.page(1);
  pages.truncate(0);
  for (int i = 0; i < 2; ++i) pages.append(second);
  std::optional<FullDisk> full;
  const auto fillDisk = [&](int done, int) {
    // Sets the limit only when the callback gets a 1, so that the save fails midway and not at its
    // start.
    if (done == 1) full.emplace();
  };
  EXPECT_THROW(savePages(pages, {folder.filePath("a.wmf"), PageFormat::Wmf}, fillDisk), std::runtime_error);
  full.reset();
  EXPECT_EQ(files(), (QStringList{"a-1.wmf", "a-2.wmf"}));
  // Compared inside EXPECT_TRUE so that a failure doesn't print two whole metafiles.
  EXPECT_TRUE(contentOf(folder.filePath("a-1.wmf")) == first);
}

TEST_F(SavePagesTest, StoppingLeavesNoFile) {
  // The callback throws an int, so this also covers an exception that doesn't derive from
  // std::exception.
  for (const PageFormat format : {PageFormat::Pdf, PageFormat::Wmf})
    EXPECT_THROW(
        savePages(pages, {folder.filePath("a"), format}, [](int done, int) { return done == 1 ? throw 0 : void(); }),
        int);
  EXPECT_EQ(files(), QStringList());
}

}  // namespace
