/*
 * Describes in one table the controls for the selection, and how each reads and writes a design.
 * The small builders turn a member, a choice, a frame edge or a measure into a pair of get and set
 * functions. SelectionToolbars makes a control for each row, shows those whose kinds include the
 * bit from kindOf(), and fills them through get. It calls set inside Draft::change, so a setter
 * only alters the design that it is given and leaves undo to the Draft.
 */
#include "badgelib/designer/Properties.h"

#include "badgelib/designer/Placing.h"

namespace {

using enum Property::Control;
using enum Property::Bar;
using Access = Property::Access;

// The bits 1, 2 and 4 belong to Layout, Band and Child, so item kinds start at 8: a kind with the
// value 2 gets 8 << 2 = 32.
constexpr unsigned bit(ItemKind kind) {
  return 8u << int(kind);
}

constexpr unsigned kLayout = 1 << Selection::Layout, kBand = 1 << Selection::Band, kChild = 1 << Selection::Child;
constexpr unsigned kField = bit(ItemKind::TQRExpr), kLabel = bit(ItemKind::TQRLabel), kShape = bit(ItemKind::TQRShape);
constexpr unsigned kPhoto = bit(ItemKind::TQRDBjpegImage), kUserImage = bit(ItemKind::TmZeltUserImage);
constexpr unsigned kImage = bit(ItemKind::TQRImage);
// kSizable leaves out kPhoto, so a TQRDBjpegImage gets no Auto Size, Centre or Stretch. Through
// kItems it still gets the four measures.
constexpr unsigned kTexts = kField | kLabel, kBands = kBand | kChild, kSizable = kImage | kUserImage;
constexpr unsigned kItems = kTexts | kShape | kPhoto | kSizable;

// The function returns a reference into the design that it is given, so one function serves both
// reading and writing. The reference must not be kept, as each change works on a new copy.
template <class Value>
Access at(std::function<Value&(Design&)> place) {
  return {[place](Design& design) { return QVariant::fromValue(place(design)); },
          [place](Design& design, const QVariant& value) { place(design) = value.value<Value>(); }};
}

template <class Value>
Access of(Value CardItem::*member) {
  return at<Value>([member](Design& design) -> Value& { return design.item().*member; });
}

template <class Value>
Access of(Value PageFont::*member) {
  return at<Value>([member](Design& design) -> Value& { return design.item().font.*member; });
}

// For a group of buttons of which one is down. The setter ignores its value: a click on the button
// that is down alters nothing, and the changed signal that Draft::change sends anyway puts it down
// again.
template <class Value>
Access is(Value CardItem::*member, Value choice) {
  return {[=](Design& design) { return design.item().*member == choice; },
          [=](Design& design, const QVariant&) { design.item().*member = choice; }};
}

// frames() follows the selection, so the same four buttons serve a text, a band and a child band.
Access frame(Qt::Edge edge) {
  return {[edge](Design& design) { return design.frames().testFlag(edge); },
          [edge](Design& design, const QVariant& isOn) { design.frames().setFlag(edge, isOn.toBool()); }};
}

// Moving keeps the size: an item 20 wide whose left goes from 10 to 15 has its right edge at 35.
Access position(double (QRectF::*get)() const, void (QRectF::*move)(double)) {
  return {[get](Design& design) { return (design.item().place.*get)(); },
          [move](Design& design, const QVariant& to) { (design.item().place.*move)(to.toDouble()); }};
}

Access extent(double& (QSizeF::*measure)()) {
  return {[measure](Design& design) { return (design.item().place.size().*measure)(); },
          [measure](Design& design, const QVariant& to) {
            // size() returns a copy, so the new size has to go back through setItemSize, which
            // also applies the photo's rule.
            QSizeF size = design.item().place.size();
            (size.*measure)() = to.toDouble();
            setItemSize(design.item(), size, design.layout.card());
          }};
}

const Access kTwoSided{[](Design& design) { return design.layout.isTwoSided; },
                       [](Design& design, const QVariant& isOn) {
                         design.layout.isTwoSided = isOn.toBool();
                         // A selection on the back would refer to a side that is gone once the
                         // card is one-sided. The default Selection is the layout itself.
                         if (design.selected.side >= design.layout.sides()) design.selected = {};
                       }};

const Access kBandName{[](Design& design) {
  if (design.selected.what == Selection::Child) return QString("Child band");
  return QString(design.selected.side == 0 ? "Detail band (front)" : "Summary band (back)");
}};

const Access kHasChild{[](Design& design) { return design.band().hasChild; },
                       [](Design& design, const QVariant& isOn) {
                         design.band().hasChild = isOn.toBool();
                         // The box can be cleared while the child band is selected, so the
                         // selection goes to the band, which remains.
                         design.selected.what = Selection::Band;
                       }};

const Access kChildHeight{[](Design& design) { return design.band().childHeight; },
                          [](Design& design, const QVariant& height) {
                            // Both parts keep at least kLeastBand. std::clamp needs a lower limit
                            // that is not above the upper one, so the band must be at least twice
                            // kLeastBand high.
                            design.band().childHeight = std::clamp(height.toDouble(), CardLayout::kLeastBand,
                                                                   design.band().height - CardLayout::kLeastBand);
                          }};

const Access kFamily{[](Design& design) { return design.item().font.name(); },
                     [](Design& design, const QVariant& name) {
                       // Choosing the name that is already shown leaves family untouched, and so
                       // adds no undo step.
                       if (name != design.item().font.name()) design.item().font.family = name.toString();
                     }};

// Nothing would show of an empty one.
const Access kCaption{of(&CardItem::text).get, [](Design& design, const QVariant& text) {
                        // Spaces alone count as empty, but spaces around other text are kept.
                        design.item().text = text.toString().trimmed().isEmpty() ? "(none)" : text.toString();
                      }};

// The place takes the picture's proportions, and keeps its width where the card has room.
const Access kPicture{{}, [](Design& design, const QVariant& bytes) {
                        CardItem& item = design.item();
                        item.picture = CardPicture(bytes.toByteArray());
                        // With a width of 20 on a card 86 high, a picture of 400 by 300 becomes 20
                        // by 15, while one of 100 by 1000 is held by the height and becomes 8.6 by
                        // 86.
                        const QSizeF room(item.place.width(), design.layout.card().height());
                        if (item.stretch)
                          item.place.setSize(item.picture.naturalSize().scaled(room, Qt::KeepAspectRatio));
                      }};

constexpr const char *kBox = "4,4 20,4 20,20 4,20 4,4", *kDrop = "12,2 7,10 8,13 12,15 16,13 17,10 12,2";

}  // namespace

unsigned kindOf(Design& design) {
  return design.hasItem() ? bit(design.item().kind) : 1u << design.selected.what;
}

// Controls stand in their bar in the order of these rows. The table is static and constant because
// the toolbars keep pointers and references to its rows. A row needs set if its control applies a
// value, and get if it shows one. The name of a Measure is also its gesture for undo, so two
// measures with one name would have their changes merged.
const std::vector<Property>& properties() {
  // clang-format off
  static const std::vector<Property> all{
    {Upper, kLayout | kBands, Check, "Two sided", kTwoSided, nullptr, nullptr, "Check for two sided cards"},

    {Upper, kTexts, FontName, "Font name", kFamily},
    {Upper, kTexts, FontSize, "Font size", of(&PageFont::points)},
    {Upper, kTexts, Button, "Bold", of(&PageFont::bold), "7,4 14,4 17,7 14,11 7,11|14,11 18,15 15,20 7,20 7,4|8.5,4 8.5,20"},
    {Upper, kTexts, Button, "Italic", of(&PageFont::italic), "10,4 18,4|14,4 10,20|6,20 14,20"},
    {Upper, kTexts, Button, "Underline", of(&PageFont::underline), "7,3 7,13 9,16 15,16 17,13 17,3|5,21 19,21"},
    {Upper, kTexts, Button, "Align left", is(&CardItem::alignment, Qt::AlignLeft), "4,6 20,6|4,12 13,12|4,18 17,18"},
    {Upper, kTexts, Button, "Align centre", is(&CardItem::alignment, Qt::AlignHCenter), "4,6 20,6|8,12 16,12|6,18 18,18"},
    {Upper, kTexts, Button, "Align right", is(&CardItem::alignment, Qt::AlignRight), "4,6 20,6|11,12 20,12|7,18 20,18"},
    {Upper, kTexts, Colour, "Font color", of(&CardItem::colour), "6,15 12,2 18,15|8.5,11 15.5,11"},

    {Upper, kShape, Button, "Rectangle", is(&CardItem::shape, Shape::Rectangle), kBox},
    {Upper, kShape, Button, "Circle", is(&CardItem::shape, Shape::Circle), "o12,12,8.5"},
    {Upper, kShape, Button, "Vertical line", is(&CardItem::shape, Shape::VerticalLine), "12,3 12,21"},
    {Upper, kShape, Button, "Horizontal line", is(&CardItem::shape, Shape::HorizontalLine), "3,12 21,12"},
    {Upper, kShape, Button, "Top and bottom lines", is(&CardItem::shape, Shape::TopAndBottom), "3,5 21,5|3,19 21,19"},
    {Upper, kShape, Button, "Right and left lines", is(&CardItem::shape, Shape::RightAndLeft), "5,3 5,21|19,3 19,21"},
    {Upper, kShape, Colour, "Frame color", of(&CardItem::colour), "6,15 7,11 16,2 19,5 10,14 6,15"},
    {Upper, kTexts | kShape, Fill, "Background color", of(&CardItem::background), kDrop},

    {Upper, kBands, Caption, "Band", kBandName},
    {Upper, kTexts | kBands, Button, "Left frame", frame(Qt::LeftEdge), "4,4 4,20", kBox},
    {Upper, kTexts | kBands, Button, "Top frame", frame(Qt::TopEdge), "4,4 20,4", kBox},
    {Upper, kTexts | kBands, Button, "Bottom frame", frame(Qt::BottomEdge), "4,20 20,20", kBox},
    {Upper, kTexts | kBands, Button, "Right frame", frame(Qt::RightEdge), "20,4 20,20", kBox},
    {Upper, kBands, Check, "Child band", kHasChild},

    {Lower, kField, Formula, "Expression", of(&CardItem::text)},
    {Lower, kLabel, Words, "Text", kCaption},
    {Lower, kTexts, Check, "Autosize", of(&CardItem::autoSize)},

    {Upper, kPhoto | kUserImage, Caption, "Users Picture"},
    {Upper, kImage, Caption, "Image"},
    {Upper, kImage, ImageFile, "Load Image...", kPicture},
    {Upper, kSizable, Check, "Auto Size", of(&CardItem::autoSize)},
    {Upper, kSizable, Check, "Centre", of(&CardItem::centre)},
    {Upper, kSizable, Check, "Stretch", of(&CardItem::stretch)},

    {Foot, kItems, Measure, "Left", position(&QRectF::left, &QRectF::moveLeft)},
    {Foot, kItems, Measure, "Top", position(&QRectF::top, &QRectF::moveTop)},
    {Foot, kItems, Measure, "Width", extent(&QSizeF::rwidth)},
    {Foot, kItems, Measure, "Height", extent(&QSizeF::rheight)},
    {Foot, kChild, Measure, "Child band's height", kChildHeight},
    {Foot, kLayout | kBand, Caption, "Choose an item on the toolbar, then click on the card to place it."},
  };
  // clang-format on
  return all;
}
