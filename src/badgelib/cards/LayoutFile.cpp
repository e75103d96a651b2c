/*
 * Stores card layouts as JSON and reads them back with full checks. One set of `describe`
 * functions names the fields and their limits; run with a Writer they fill JSON, and run with a
 * Reader they fill a layout or throw CardError. The order of calls in them matters, because later
 * limits are computed from values already read. Writing goes through the reader as well, so a
 * layout that couldn't be opened again isn't saved.
 */
#include "badgelib/cards/LayoutFile.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "badgelib/cards/Expression.h"
#include "badgelib/cards/WholeContent.h"
#include "machine/files/WholeFile.h"

namespace {

const QString kFormat = "Morva card layout";
constexpr int kVersion = 1;
// Base64 makes a picture a third larger, so one of 16 MiB takes about 21.3 here: two of that size
// have room, three don't.
constexpr qint64 kMostBytes = 48 << 20;
constexpr int kMostCommas = 500'000;  // more than the longest texts of all items have letters
// Limits such as the card's width less an item's left edge are computed in floating point, so a
// value exactly at its limit may seem to lie a trace beyond it.
constexpr double kRounding = 0.01;

// Searched by name when reading and by value when writing. A value that is to be written must have
// its entry, as Writer::oneOf uses what it finds without a check.
template <class Value>
using Names = std::vector<std::pair<QString, Value>>;

// These words stand in saved files: if one is changed, files that hold the old word are refused.
const Names<ItemKind> kKinds{{"field", ItemKind::TQRExpr},
                             {"label", ItemKind::TQRLabel},
                             {"shape", ItemKind::TQRShape},
                             {"photo", ItemKind::TQRDBjpegImage},
                             {"user picture", ItemKind::TmZeltUserImage},
                             {"picture", ItemKind::TQRImage}};
const Names<Shape> kShapes{{"rectangle", Shape::Rectangle},         {"circle", Shape::Circle},
                           {"vertical line", Shape::VerticalLine},  {"horizontal line", Shape::HorizontalLine},
                           {"top and bottom", Shape::TopAndBottom}, {"right and left", Shape::RightAndLeft}};
const Names<Qt::AlignmentFlag> kAlignments{
    {"left", Qt::AlignLeft}, {"centre", Qt::AlignHCenter}, {"right", Qt::AlignRight}};
const Names<Qt::Edge> kEdges{
    {"left", Qt::LeftEdge}, {"top", Qt::TopEdge}, {"right", Qt::RightEdge}, {"bottom", Qt::BottomEdge}};
const Names<bool> kOrientations{{"portrait", false}, {"landscape", true}};

// The format is told once, by the functions `describe`. A Writer follows them from values to JSON, a Reader back.
class Writer {
 public:
  // Public and without a constructor, so that writeLayout can start it with format and version.
  QJsonObject json;

  // The limits are ignored here and serve the signature shared with Reader. writeLayout checks
  // them by parsing the result.
  void number(const char* name, double& value, double, double) { json[name] = value; }
  void flag(const char* name, bool& value) { json[name] = value; }
  void text(const char* name, QString& value) { json[name] = value; }
  // The name has the form #rrggbb, so transparency isn't kept. Reader::colour accepts this form or
  // "none".
  void colour(const char* name, QColor& value) { json[name] = value.isValid() ? value.name() : "none"; }
  void picture(const char* name, CardPicture& value) { json[name] = QString::fromLatin1(value.bytes().toBase64()); }
  template <class Value>
  void oneOf(const char* name, Value& value, const Names<Value>& names) {
    json[name] = std::ranges::find(names, value, &Names<Value>::value_type::second)->first;
  }
  void frames(const char* name, Frames& value) {
    QJsonArray edges;
    for (const auto& [edge, bit] : kEdges)
      if (value.testFlag(bit)) edges += edge;
    json[name] = edges;
  }
  template <class Value, class Describe>
  void list(const char* name, QList<Value>& values, int, int, Describe describe) {
    QJsonArray array;
    for (Value& value : values) {
      Writer writer;
      describe(writer, value);
      array += writer.json;
    }
    json[name] = array;
  }
};

class Reader {
 public:
  explicit Reader(const QJsonObject& json) : json_(json) {}

  void number(const char* name, double& value, double least, double most) {
    // A missing value or one that is no number becomes NaN, for which both comparisons below are
    // false, so it is refused without a test of its own.
    value = json_[name].toDouble(qQNaN());
    require(name, value >= least - kRounding && value <= most + kRounding);
  }
  void flag(const char* name, bool& value) {
    require(name, json_[name].isBool());
    value = json_[name].toBool();
  }
  void text(const char* name, QString& value) {
    value = json_[name].toString();
    require(name, json_[name].isString() && value.size() <= CardItem::kLongestText);
  }
  void colour(const char* name, QColor& value) {
    const QString told = json_[name].toString();
    // The test of length and # keeps out colour names and short forms like #f00, which QColor
    // would understand.
    value = told.size() == 7 && told[0] == '#' ? QColor(told) : QColor();
    require(name, value.isValid() || told == "none");
  }
  void picture(const char* name, CardPicture& value) {
    const auto bytes =
        QByteArray::fromBase64Encoding(json_[name].toString().toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    value = CardPicture(*bytes);
    // An empty string is a valid, empty picture. Bytes that decode but that CardPicture doesn't
    // accept leave it empty while the bytes aren't, and that is refused.
    require(name, json_[name].isString() && bytes && value.isEmpty() == bytes.decoded.isEmpty());
  }
  template <class Value>
  void oneOf(const char* name, Value& value, const Names<Value>& names) {
    value = named(name, json_[name], names);
  }
  void frames(const char* name, Frames& value) {
    require(name, json_[name].isArray());
    // Edges are added to what the value holds, so it must start empty, as it does in a new layout.
    // An edge named twice does no harm.
    for (const QJsonValue edge : json_[name].toArray()) value |= named(name, edge, kEdges);
  }
  template <class Value, class Describe>
  void list(const char* name, QList<Value>& values, int least, int most, Describe describe) {
    const QJsonArray array = json_[name].toArray();
    // The count is checked before the list is resized to it.
    require(name, json_[name].isArray() && array.size() >= least && array.size() <= most);
    values.resize(array.size());
    for (qsizetype i = 0; i < array.size(); ++i) {
      // An entry that is no object becomes an empty one, and fails at the first field that is
      // required of it.
      Reader reader(array[i].toObject());
      describe(reader, values[i]);
    }
  }

 private:
  static void require(const char* name, bool holds) {
    if (!holds) throw CardError(QString("\"%1\" is missing, or isn't what a card layout may hold.").arg(name));
  }
  template <class Value>
  static Value named(const char* name, const QJsonValue& told, const Names<Value>& names) {
    // Anything but a string is read as empty text, which none of the lists contains.
    const auto found = std::ranges::find(names, told.toString(), &Names<Value>::value_type::first);
    require(name, found != names.end());
    return found->second;
  }

  // Const, so that looking up a missing name yields an undefined value and doesn't insert one.
  const QJsonObject json_;
};

// The corner is read before the size, whose limits depend on it: on a card 54 wide, an item at 40
// may be 14 wide at most.
void describePlace(auto& file, QRectF& place, const QRectF& card) {
  double x = place.x(), y = place.y(), width = place.width(), height = place.height();
  file.number("left", x, 0, card.width());
  file.number("top", y, 0, card.height());
  file.number("width", width, CardItem::kSmallest, card.width() - x);
  file.number("height", height, CardItem::kSmallest, card.height() - y);
  place = {x, y, width, height};
}

void describeItem(auto& file, CardItem& item, const QRectF& card) {
  // The kind comes first, as it decides which fields follow. What a kind doesn't use is neither
  // written nor expected, and has its default after reading.
  file.oneOf("kind", item.kind, kKinds);
  describePlace(file, item.place, card);
  file.colour("colour", item.colour);
  file.colour("background", item.background);
  if (item.kind == ItemKind::TQRShape) return file.oneOf("shape", item.shape, kShapes);
  file.frames("frames", item.frames);
  file.flag("autoSize", item.autoSize);
  if (item.isText()) {
    file.text(item.kind == ItemKind::TQRExpr ? "expression" : "text", item.text);
    file.text("font", item.font.family);
    file.number("points", item.font.points, CardItem::kLeastPoints, CardItem::kMostPoints);
    file.flag("bold", item.font.bold);
    file.flag("italic", item.font.italic);
    file.flag("underline", item.font.underline);
    return file.oneOf("alignment", item.alignment, kAlignments);
  }
  file.flag("centre", item.centre);
  file.flag("stretch", item.stretch);
  // Photo items store no picture, since theirs comes from the user's row.
  if (item.kind == ItemKind::TQRImage) file.picture("picture", item.picture);
}

void describeBand(auto& file, CardBand& band, const CardLayout& layout) {
  constexpr double kLeast = CardLayout::kLeastBand;
  // At least 4 mm, so that the range for the child's height, from 2 to the band's height less 2,
  // is never empty.
  file.number("height", band.height, 2 * kLeast, layout.withinMargins().height());
  file.frames("frames", band.frames);
  file.flag("childBand", band.hasChild);
  // Written and checked even when there is no child band, so a hidden height must be in range too.
  file.number("childHeight", band.childHeight, kLeast, band.height - kLeast);
  file.frames("childFrames", band.childFrames);
  file.list("items", band.items, 0, CardLayout::kMostItems,
            [&](auto& part, CardItem& item) { describeItem(part, item, layout.card()); });
}

void describe(auto& file, CardLayout& layout) {
  file.number("width", layout.width, CardLayout::kSmallest, CardLayout::kLargest);
  file.number("length", layout.length, CardLayout::kSmallest, CardLayout::kLargest);
  // Width, length and orientation together determine card(), on which the margins' limits rest, so
  // they precede the margins.
  file.oneOf("orientation", layout.isLandscape, kOrientations);
  file.number("leftMargin", layout.left, 0, layout.card().width());
  file.number("topMargin", layout.top, 0, layout.card().height());
  // With a width of 54 and a left margin of 5, the right margin may be 45 at most, which leaves 4
  // mm.
  file.number("rightMargin", layout.right, 0, layout.card().width() - layout.left - 2 * CardLayout::kLeastBand);
  // This limit alone would allow margins that meet. The least height in describeBand then refuses
  // the layout.
  file.number("bottomMargin", layout.bottom, 0, layout.card().height() - layout.top);
  // A new layout is one-sided, so a Reader starts with one band and resizes the list to what the
  // file has; a Writer gets just the sides in use.
  QList<CardBand> sides(layout.bands.begin(), layout.bands.begin() + layout.sides());
  file.list("sides", sides, 1, 2, [&](auto& part, CardBand& band) { describeBand(part, band, layout); });
  // The number of sides in the file is the sole record of whether the card has a back.
  layout.isTwoSided = sides.size() == 2;
  std::ranges::copy(sides, layout.bands.begin());
}

// All pictures together are bounded, since each is decoded on the window's thread.
void checkItems(const CardLayout& layout) {
  qint64 dots = 0;
  for (const CardBand& band : layout.bands)
    for (const CardItem& item : band.items) {
      // Only the form is checked, as the user's fields aren't known here.
      const QString fault = item.kind == ItemKind::TQRExpr ? Expression(item.text).fault() : QString();
      if (!fault.isEmpty()) throw CardError(fault);
      if (item.picture.isEmpty()) continue;
      dots += qint64(item.picture.dots().width()) * item.picture.dots().height();
      // The sum is tested before isReadable decodes this picture, so the work stays within the
      // bound.
      if (dots > CardPicture::kMostDots) throw CardError("Its pictures are too large.");
      if (!item.picture.isReadable()) throw CardError("One of its pictures is damaged.");
    }
}

CardLayout parsed(const QByteArray& content) {
  // Millions of tiny values would take the window's thread seconds, and many times their size in memory.
  const QJsonObject json = content.count(',') > kMostCommas ? QJsonObject() : QJsonDocument::fromJson(content).object();
  if (json["format"] != kFormat) throw CardError("It is no card layout of this system, or it is damaged.");
  // Tested ahead of the range check, so that a newer file gets its own message. A version that is
  // no number counts as 0 here and is refused by the Reader.
  if (json["version"].toDouble() > kVersion) throw CardError("It was made by a newer version.");
  Reader reader(json);
  double version = 0;
  reader.number("version", version, 1, kVersion);
  CardLayout layout;
  describe(reader, layout);
  checkItems(layout);
  // A one-sided file says nothing of the back, which gets the front's heights here.
  return layout.withoutHiddenBack();
}

}  // namespace

CardLayout readLayout(const QString& path) {
  return parsed(wholeContent(path, kMostBytes));
}

void writeLayout(const CardLayout& layout, const QString& path) {
  Writer writer{{{"format", kFormat}, {"version", kVersion}}};
  // The describe functions take references they can write to and assign values back, so they work
  // on a copy.
  CardLayout described = layout;
  describe(writer, described);
  const QByteArray content = QJsonDocument(writer.json).toJson();
  if (content.size() > kMostBytes) throw CardError("Its pictures are too large.");
  // The result is dropped; what counts is that limits, expressions and pictures are checked. A
  // fault throws before the target is opened, so a file already there isn't touched.
  parsed(content);

  WholeFile file(path);
  // The order matters: commit is reached only after all bytes have been written.
  if (!file.open(QFile::WriteOnly) || file.write(content) != content.size() || !file.commit())
    throw CardError(path + ": " + file.errorString());
}
