/*
 * Checks cards from the layout file to the finished PDF, and the sources of the data printed on
 * them. A CardLayout is written and read back, cardPage combines one side of it with a user's Row
 * into a Page of marks, and savePages turns such pages into a PDF, which is then measured with the
 * Poppler tools. Most layout tests need only the marks and get them through markOf. Rows come
 * either from CSV text or from a database, and the database test runs once for each engine in
 * kEngines.
 */
#include <QImageReader>

#include "Cards.h"

#include <sys/stat.h>

#include "badgelib/cards/CardPages.h"
#include "badgelib/cards/Expression.h"
#include "badgelib/cards/WholeContent.h"
#include "badgelib/data/Csv.h"
#include "badgelib/data/TMorvaDataModule.h"
#include "database/TMyDatabase.h"
#include "reports/output/SavePages.h"
#include "support/Engines.h"

namespace {

struct CardsTest : testing::Test {
  QTemporaryDir folder;
  const QString path = folder.filePath("Card.QR");

  // Sets many properties away from their defaults, so that one lost on the way to the file shows
  // in the comparison. The test of hostile files replaces some of these values by their text, such
  // as 85.6, 14 and ' x', so a change here must be made there too.
  static CardLayout everything() {
    CardLayout layout = twoSidedCard("_FIRST_NAME + ' x'");
    layout.bands[0].hasChild = true;
    layout.bands[0].childFrames = Qt::TopEdge;
    layout.bands[1].frames = Qt::LeftEdge | Qt::BottomEdge;
    layout.bands[1].items +=
        {{.place = {1, 2, 3, 4},
          .text = "Größe",
          .font = {14, true, true, true, "Serif"},
          .alignment = Qt::AlignRight,
          .colour = QColor("#102030"),
          .background = QColor("#ffee00"),
          .frames = Qt::RightEdge,
          .autoSize = true},
         {.kind = ItemKind::TQRShape, .place = {0, 0, 54, 85.6}, .shape = Shape::Circle},
         {.kind = ItemKind::TmZeltUserImage, .place = {1, 1, 10, 11}, .centre = false},
         {.kind = ItemKind::TQRImage, .place = {1, 1, 9, 9}, .picture = CardPicture(pictureBytes({8, 8}, "BMP"))}};
    return layout;
  }
  // Gives "read" when the file is accepted, which contains none of the expected reasons and so
  // fails the check. Only a CardError counts as a refusal; another exception fails the test.
  QString refusal() const try {
    readLayout(path);
    return "read";
  } catch (const CardError& error) {
    return error.what();
  }
  // Puts the item alone on the front and returns its last mark, passing over what may lie beneath
  // it. The text "nothing" stands for an item that leaves no mark at all.
  static PageMark markOf(const CardItem& item, const Row& user = {}) {
    CardLayout layout;
    layout.bands[0].items = {item};
    const Page page = cardPage(layout, 0, user);
    return page.marks.empty() ? PageMark{.text = "nothing"} : page.marks.back();
  }
};

TEST_F(CardsTest, ALayoutComesBackFromItsFile) {
  writeLayout(everything(), path);
  EXPECT_TRUE(readLayout(path) == everything());
}

TEST_F(CardsTest, HostileFilesAreRefusedWithTheReason) {
  writeLayout(everything(), path);
  const QByteArray sound = contentOf(path).toUtf8(), bitmap = pictureBytes({8, 8}, "BMP");
  // Changes a copy of the sound file. If the text to replace is not found, the copy stays sound
  // and is read, so the case fails instead of passing unnoticed.
  const auto with = [&](const QByteArray& before, const QByteArray& after) {
    return QByteArray(sound).replace(before, after);
  };
  // In a BMP header the width and height are the eight bytes from 18 on, lowest byte first. Both
  // become 0x3fff, or 16383, while the data is still that of 8 by 8 dots.
  const QByteArray huge = QByteArray(bitmap).replace(18, 8, QByteArray::fromHex("ff3f0000ff3f0000"));
  // Each case spoils one thing in a file that is otherwise sound. With left at 40, for instance,
  // the photo of width 30 would reach 70 on a card 54 wide. The last one keeps the 54 bytes of the
  // bitmap's headers and none of its dots, so only decoding can find it out.
  const std::pair<QByteArray, const char*> cases[] = {
      {sound.left(sound.size() / 2), "no card layout"},
      {QByteArray(100'000, '['), "no card layout"},
      {with("\"version\"", "\"x\": [" + QByteArray("0,").repeated(600'000) + "0], \"version\""), "no card layout"},
      {with("\"version\": 1", "\"version\": 2"), "newer version"},
      {with("\"length\": 85.6", "\"length\": 1e300"), "length"},
      {with("\"left\": 12", "\"left\": 40"), "width"},
      {with("\"points\": 14", "\"points\": \"NaN\""), "points"},
      {with("\"shape\",", "\"TQuery\","), "kind"},
      {with("\"items\": [", "\"items\": [" + QByteArray("{},").repeated(200)), "items"},
      {with("\"sides\": [", "\"sides\": [{},"), "sides"},
      {with("' x'", "' x"), "closing quote"},
      {with(bitmap.toBase64(), pictureBytes({8, 8}, "PNG").toBase64()), "picture"},
      {with(bitmap.toBase64(), huge.toBase64()), "picture"},
      {with(bitmap.toBase64(), bitmap.left(54).toBase64()), "damaged"},
  };
  for (const auto& [content, reason] : cases) {
    putFile(path, content);
    EXPECT_TRUE(refusal().contains(reason)) << reason << ": " << qPrintable(refusal());
  }
  // A gigabyte in name only, but it must be refused by its size before it is read into memory.
  QFile::resize(path, 1 << 30);
  EXPECT_TRUE(refusal().contains("larger than"));
  QFile::remove(path);
  // Opening a pipe for reading blocks until somebody writes to it, so the kind of file has to be
  // checked first or the test would hang. The old file is removed because mkfifo does not replace
  // one.
  mkfifo(qPrintable(path), 0600);
  EXPECT_TRUE(refusal().contains("no file"));
}

TEST_F(CardsTest, WhatCouldNotBeReadAgainIsNotWritten) {
  writeLayout(everything(), path);
  // The open quote must be found before the file is touched, since the layout written earlier has
  // to survive.
  EXPECT_THROW(writeLayout(twoSidedCard("'open"), path), CardError);
  EXPECT_TRUE(readLayout(path) == everything());
}

TEST_F(CardsTest, Expressions) {
  const Row user{{"NAME", "Ada"}, {"PICTURE", QByteArray("bytes")}};
  const struct {
    // Names match in either case, both kinds of quotes work, and a doubled quote stands for one. A
    // faulty expression still has a value, made of what could be used: NAME NAME gives one Ada.
    // PICTURE is in the row, but its bytes are not text, so it prints as empty.
    const char *text, *value, *fault;
  } cases[] = {{"name+' + '+\"x\"", "Ada + x", ""},
               {"'it''s ' + NAME", "it's Ada", ""},
               {"''", "", ""},
               {"NAME + PINCARDNO", "Ada", "There is no field PINCARDNO."},
               {"PICTURE", "", "There is no field PICTURE."},
               {"NAME NAME", "Ada", "A + is missing before NAME"},
               {"NAME +", "Ada", "A field or a text in quotes is missing."}};
  for (const auto& [text, value, fault] : cases) {
    EXPECT_EQ(Expression(QString(text)).valueFor(user), value);
    // The fault is judged by the list of names alone, without a user, so PICTURE is unknown here
    // although the row has it.
    EXPECT_EQ(Expression(QString(text)).faultAmong({"NAME"}), fault);
  }
}

TEST_F(CardsTest, AFieldThatSizesItselfGrowsFromItsAlignmentAndStaysOnTheCard) {
  CardItem item{.kind = ItemKind::TQRExpr,
                .place = {22, 5, 10, 5},
                .text = "NAME",
                .alignment = Qt::AlignHCenter,
                .autoSize = true};
  const Row user{{"NAME", "Maximiliana Featherstone"}};
  EXPECT_EQ(markOf(item, user).text, "Maximiliana Featherstone");
  // The field is 10 wide from 22, so its middle is 27 and must stay there while it grows to both
  // sides.
  EXPECT_NEAR(markOf(item, user).place.center().x(), 27, 0.01);
  item.alignment = Qt::AlignLeft;
  // Growing to the right from 22, the name would pass the edge of the card, so it has to end at
  // 54.
  EXPECT_NEAR(markOf(item, user).place.right(), 54, 0.01);
}

TEST_F(CardsTest, ALongNameIsPrintedWhole) {
  const QString name = "De la Cruz Hernandez";
  // The four rooms are: wide enough; too narrow, and too low for a second line, so the letters
  // shrink; high enough for two lines at full size; and so narrow that even the broken lines must
  // shrink.
  const std::pair<QSizeF, QString> cases[] = {
      {{60, 4}, name}, {{21, 4}, name}, {{21, 9}, "De la Cruz|Hernandez"}, {{8, 20}, "De la Cruz|Hernandez"}};
  for (const auto& [room, lines] : cases) {
    CardLayout layout;
    layout.bands[0].items = {{.place = {{1, 1}, room}, .text = name}};
    QStringList printed;
    for (const PageMark& mark : cardPage(layout, 0, {}).marks) {
      printed += mark.text;
      EXPECT_LE(mark.font.width(mark.text), room.width() + 0.01);
      // Compares two truths: the size is still 10 points exactly where the name fits without
      // shrinking, in the first and the third room.
      EXPECT_EQ(mark.font.points == 10, room.width() == 60 || room.height() == 9) << mark.font.points;
    }
    EXPECT_EQ(printed.join('|'), lines);
  }
}

TEST_F(CardsTest, TheShapeOfACardDecidesHowItIsTurned) {
  // One card is lying because its width exceeds its length, the other because it is marked so.
  // Both must give the same options and turn over the short edge.
  CardLayout typed{.width = 85.6, .length = 54, .isTwoSided = true}, chosen{.isLandscape = true, .isTwoSided = true};
  EXPECT_EQ(cardJob(typed, {}, {}).printOptions, cardJob(chosen, {}, {}).printOptions);
  EXPECT_TRUE(cardJob(typed, {}, {}).printOptions.contains("sides=two-sided-short-edge"));
  EXPECT_TRUE(cardJob({.isTwoSided = true}, {}, {}).printOptions.contains("sides=two-sided-long-edge"));
}

TEST_F(CardsTest, APartOfAPictureIsDecodedAloneHoweverTheCameraWasHeld) {
  // The colour tells the place: red is x / 5, up to 239, and green is y / 4, up to 199. A part cut
  // from the wrong spot thus shows in its first dot; upright, the part at 100, 200 begins with red
  // 20 and green 50.
  QImage image(1200, 800, QImage::Format_RGB32);
  for (int y = 0; y < image.height(); ++y)
    for (int x = 0; x < image.width(); ++x) image.setPixel(x, y, qRgb(x / 5, y / 4, 0));
  QBuffer file;
  image.save(&file, "JPEG");
  const QRect part(100, 200, 60, 40);
  for (int orientation = 1; orientation <= 8; ++orientation) {
    // An Exif segment of 0x22, or 34, bytes with a single entry, the orientation, whose last digit
    // is filled in from the loop. It goes in at 2, right behind the marker that opens a JPEG.
    const QString exif = "ffe10022 457869660000 4d4d002a00000008 0001 0112000300000001 000%1 0000 00000000";
    QBuffer turned;
    turned.setData(QByteArray(file.data()).insert(2, QByteArray::fromHex(exif.arg(orientation).toLatin1())));
    QImageReader whole(&turned);
    whole.setAutoTransform(true);
    // Qt's own turned picture is the yardstick. It has to be read before the limit below, which
    // would refuse it.
    const QColor expected = whole.read().pixelColor(part.topLeft());

    const int limit = QImageReader::allocationLimit();
    // The whole picture takes 1200 * 800 * 4 bytes, nearly four megabytes, so only a reader that
    // decodes the part alone stays within this. The limit holds for the whole process and is put
    // back before the first assertion can leave the test.
    QImageReader::setAllocationLimit(1);  // megabyte
    const QImage cut = QImage::fromData(CardPicture(turned.data()).printable(part, {16, 11}));
    QImageReader::setAllocationLimit(limit);
    ASSERT_EQ(cut.size(), part.size()) << orientation;
    EXPECT_NEAR(cut.pixelColor(0, 0).red(), expected.red(), 4) << orientation;
    EXPECT_NEAR(cut.pixelColor(0, 0).green(), expected.green(), 4) << orientation;
  }
}

TEST_F(CardsTest, Pictures) {
  const Row user{{"PICTURE", pictureBytes({192, 96})}};
  CardItem photo{
      .kind = ItemKind::TQRDBjpegImage, .place = {10, 10, 25.4, 40}, .background = Qt::gray, .centre = false};
  PageMark mark = markOf(photo, user);
  // At 96 dots to the inch the photo is 50.8 by 25.4 and its place only 25.4 wide, so the right
  // half is cut off.
  EXPECT_EQ(mark.place, QRectF(10, 10, 25.4, 25.4)) << "96 dots to the inch, and cut";
  // Dot 80 is red only if the left 96 dots were kept at their size; had the whole photo been
  // squeezed in, it would lie in the blue half.
  EXPECT_GT(QImage::fromData(mark.jpeg).pixelColor(80, 40).red(), 200);
  EXPECT_EQ(markOf(photo).text, "nothing");

  photo.stretch = true;
  // Fitted to the width of 25.4, the photo is 12.7 high. The room left over is halved, 10 + (40 -
  // 12.7) / 2 = 23.65, although centre is off; the other kind of item, below, obeys it and stays
  // at the top.
  EXPECT_EQ(markOf(photo, user).place, QRectF(10, 23.65, 25.4, 12.7)) << "a squeezed face is nobody's";
  // Bytes that are no picture leave a shade, whereas a user without a picture leaves no mark.
  EXPECT_EQ(markOf(photo, {{"PICTURE", QByteArray("no photo")}}).kind, PageMark::Kind::Shade);
  photo.kind = ItemKind::TmZeltUserImage;
  EXPECT_EQ(markOf(photo, user).place, QRectF(10, 10, 25.4, 12.7));
}

TEST_F(CardsTest, ThePdfHasTheTrueSize) {
  CardLayout layout = twoSidedCard("NAME");
  layout.bands[1].frames = Qt::LeftEdge | Qt::TopEdge | Qt::RightEdge | Qt::BottomEdge;
  PageFile pages;
  for (int side : {0, 1})
    pages.append(cardPage(layout, side, {{"NAME", "Ada Winter"}, {"PICTURE", pictureBytes({3000, 3300})}}));
  const QString pdf = folder.filePath("card.pdf");
  savePages(pages, {.path = pdf});
  // 54 by 85.6 mm at 72 points to the inch, rounded.
  EXPECT_TRUE(outputOf("pdfinfo", {pdf}).contains("153 x 243 pts"));
  // The front comes before the back, and the tag in the label is printed as it stands.
  EXPECT_EQ(textOfPdf(pdf).simplified(), "Ada Winter Return <b>me");
  // The first two lines of the list are its heading, and columns 12 and 13 hold the dots to the
  // inch across and down. The lower of them counts.
  const QStringList photo = outputOf("pdfimages", {"-list", pdf}).split('\n').value(2).simplified().split(' ');
  EXPECT_GE(std::min(photo.value(12).toInt(), photo.value(13).toInt()), 300) << "dots to the inch";

  // 508 dots to the inch are 20 to the millimetre, hence the divisions by 20 below.
  outputOf("pdftoppm", {"-r", "508", "-f", "2", "-png", "-singlefile", pdf, folder.filePath("back")});
  const QImage back(folder.filePath("back.png"));
  // Grows to the smallest box around all dark dots. The label lies inside the frame, so the box is
  // that of the frame's outer edges.
  QRect ink;
  for (int y = 0; y < back.height(); ++y)
    for (int x = 0; x < back.width(); ++x)
      if (qGray(back.pixel(x, y)) < 128) ink |= QRect(x, y, 1, 1);
  const double line = PageMark::kLineWidth;
  // The ink reaches half a line's width beyond the frame's true place on each side, so half a line
  // is added to the start and a whole one taken from the size. The tolerance is little more than
  // one dot, 0.05 mm.
  EXPECT_NEAR(ink.x() / 20.0 + line / 2, 5, 0.06);
  EXPECT_NEAR(ink.y() / 20.0 + line / 2, 5, 0.06);
  EXPECT_NEAR(ink.width() / 20.0 - line, 44, 0.06);
  EXPECT_NEAR(ink.height() / 20.0 - line, 75, 0.06);
}

TEST_F(CardsTest, Csv) {
  const Rows wanted{{{"A", "Müller, \"M\"\r\nx"}, {"B", "2"}}, {{"A", "5\" nail"}}};
  // The text holds a heading in small letters, a quoted cell with a comma, doubled quotes and a
  // line break, a cell too many, an empty line, and a row that is too short and has a quote in its
  // middle. The surplus cell and the empty line vanish, and the short row has no B.
  const QString text = "a,\"B\"\r\n\"Müller, \"\"M\"\"\r\nx\",2,more\r\n\r\n5\" nail";
  EXPECT_TRUE(rowsOfCsv(text.toLatin1()) == wanted);
  EXPECT_TRUE(rowsOfCsv("\xEF\xBB\xBF" + text.toUtf8()) == wanted);
  // These two bytes are not valid UTF-8 and have to be taken as Windows-1252. Here the lines end
  // without a carriage return.
  EXPECT_EQ(rowsOfCsv("a\nO\x92Neil \x80").front().text("A"), QString::fromUtf8("O’Neil €"));
}

using CardDataTest = testing::TestWithParam<DatabaseAlias::Engine>;
INSTANTIATE_TEST_SUITE_P(Engines, CardDataTest, kEngines, engineName);

TEST_P(CardDataTest, AUserHasEveryFieldAndNoSecret) {
  TestDatabase database(GetParam());
  // Number 2 is used only in system 1, so looking for it in system 2 must find nobody.
  database->insert("USERS", {{"SYSTEMNO", 1}, {"DEVICENO", 2}});
  database->insert("USERS", {{"SYSTEMNO", 2},
                             {"DEVICENO", 300},
                             {"DESCRIPTION", "Ada   "},
                             {"PINCARDNO", "4711"},
                             {"USERTYPE", 2},
                             {"STATUS", 3},
                             {"CARDONLY", true},
                             {"END_DATE", QDate(2030, 2, 1)},
                             {"END_TIME", QTime(17, 5)},
                             {"PICTURE", QByteArray("photo")}});
  // The user's own value is in one table and its title, Car, in another, kept for the system;
  // fields brings the two together.
  database->insert("USRDEINF", {{"SYSTEMNO", 2}, {"DEVICENO", 300}, {"FIELDDESCRIPTION9", "B-42"}});
  database->upsert("USRDEFLD", {{"SYSTEMNO", 2}, {"FIELDDESCRIPTION9", "Car"}});
  TMorvaDataModule data(*database);
  EXPECT_EQ(data.FirstUser(2), 300);
  EXPECT_FALSE(data.FindUser(2, 2));

  const Row user = data.FindUser(2, 300).value();
  QStringList filled;
  // Collects each offered field that has a value, so PINCARDNO, which is filled above, would turn
  // up in the text if it were offered.
  for (const CardField& field : data.fields(2))
    if (!user.text(field.name).isEmpty()) filled += field.title + '=' + user.text(field.name);
  EXPECT_EQ(filled.join('|'),
            "Short name=Ada|User number=300|User type=Guard|Status=Lost|End date=01/02/2030|End time=17:05:00|Card "
            "only=T|System number=2|Car=B-42");
  EXPECT_EQ(user.text("DEF_FEILD_DESC9"), "B-42");
  EXPECT_EQ(user.bytes("PICTURE"), "photo");
  // The row may hold just one value beyond the offered fields, so a secret column that slipped
  // into it would break the count.
  EXPECT_EQ(user.size(), data.fields(2).size() + 1);
}

}  // namespace
