/*
 * Holds the fixed table of what map icons can stand for, and draws their pictures. Each entry ties
 * a stored shape number to its texts, its database table, its windows and the rights they need, so
 * that menus and maps need no cases of their own for each kind. iconKind() finds an entry by
 * shape, and iconPicture() turns one into a pixmap that is shared through Qt's cache.
 */
#include "zeltlite/maps/IconKinds.h"

#include <QPainter>
#include <QPixmapCache>

#include "windows/widgets/Strokes.h"

namespace {

// Shape numbers are stored and don't follow the order here, which is that of the icon bar. An
// entry without a list counts as a link, so a new device kind must name one. Drovanteer and DGP
// have the same DevType, so the type alone doesn't tell them apart; the panel has the fixed number
// 16 for that. In a hint, system 1, panel 2, number 3 and "Gate" give "Area: 1.2.3 ,Gate".
const IconKind kKinds[] = {
    {.shape = 8,
     .name = "Map Link",
     .button = "Map Link",
     .table = "MAPS",
     .hint = "Map Link: %3. , %4",
     .header = "Map : %3 , %4",
     .symbol = "5,12 19,12|13,6 19,12 13,18",
     .ground = 0x37474F},
    {.shape = 7,
     .name = "Area",
     .button = "Area",
     .DevType = int(RecordType::Area),
     .table = "AREA",
     .list = &TAreaSrchlst,
     .hint = "Area: %1.%2.%3 ,%4",
     .header = "Area : Sys %1, Drova %2,  Area %3 ",
     .symbol = "5.6,9 5.6,5.6 9,5.6|15,5.6 18.4,5.6 18.4,9|18.4,15 18.4,18.4 15,18.4|9,18.4 5.6,18.4 5.6,15",
     .ground = 0x2E7D32,
     .controlWindow = "TCommand_Area",
     .controlRight = "Area1",
     .editRight = "Areas1"},
    {.shape = 3,
     .name = "DGP",
     .button = "DGP",
     .DevType = int(RecordType::Dgp),
     .table = "DGP",
     .list = &TDGPSrchlst,
     .hint = "DGP: %1.%2.%3 ,%4",
     .header = "DGP : Sys %1, Drova %2,  DGP %3 ",
     .symbol = "12,5 12,19|5.6,19 5.6,12 18.4,12 18.4,19",
     .ground = 0x5E35B1,
     .controlWindow = "TCommand_DGP",
     .controlRight = "DGP2",
     .editRight = "DGP1",
     .canBeIsolated = true},
    {.shape = 2,
     .name = "Drovanteer",
     .button = "Drovanteer",
     .DevType = int(RecordType::Dgp),
     .fixedNumber = 16,
     .table = "DROVA",
     .list = &TDrovaSrchlst,
     .hint = "Drovanteer: %1.%2, %4",
     .header = "Drovanteer : Sys %1, Drova %2 ",
     .symbol = "#12,5 18,7 17,14 12,19 7,14 6,7",
     .ground = 0x1A237E,
     .controlWindow = "TCmd_Drovanteer",
     .controlRight = "Drovanteer2",
     .editRight = "Drovanteer1",
     .canBeIsolated = true},
    {.shape = 4,
     .name = "Arming Station",
     .button = "RAS",
     .DevType = int(RecordType::ArmingStation),
     .table = "RAS",
     .list = &TRASSrchlst,
     .hint = "RAS: %1.%2.%3 ,%4",
     .header = "RAS : Sys %1, Drova %2,  RAS %3 ",
     .symbol = "o5.6,5.6,.6|o12,5.6,.6|o18.4,5.6,.6|o5.6,12,.6|o12,12,.6|o18.4,12,.6|o5.6,18.4,.6|o12,18.4,.6|"
               "o18.4,18.4,.6",
     .ground = 0x00796B,
     .controlWindow = "TCommand_RAS",
     .controlRight = "RAS1",
     .editRight = "AlarmGroups1",
     .canBeIsolated = true},
    {.shape = 6,
     .name = "Relay",
     .button = "Relay",
     .DevType = int(RecordType::RelayMap),
     .table = "RELAYMAP",
     .list = &TRelaySrchlst,
     .hint = "Relay: %1.%2.%3 ,%4",
     .header = "Relay : Sys %1, Drova %2,  Relay %3 ",
     .symbol = "#14,4 7,13 12,13 10,20 17,11 12,11",
     .ground = 0x827717,
     .controlWindow = "TCommand_Relay",
     .controlRight = "Relay1",
     .editRight = "MapRelays1"},
    {.shape = 5,
     .name = "Door",
     .button = "Door",
     .DevType = int(RecordType::Door),
     .table = "DOOR",
     .list = &TDoorSrchlst,
     .hint = "Door: %1.%2.%3 ,%4",
     .header = "Door : Sys %1, Drova %2,  Door %3 ",
     .symbol = "7.2,20 7.2,4 16.8,4 16.8,20|4,20 20,20|13.4,12 13.4,12.4",
     .ground = 0x546E7A,
     .controlWindow = "TCommand_Door",
     .controlRight = "Door3",
     .editRight = "Door2"},
    {.shape = 1,
     .name = "Input",
     .button = "Input",
     .DevType = int(RecordType::Input),
     .table = "INPUTS",
     .list = &TInputSrchlst,
     .hint = "Input: %1.%2.%3, %4",
     .header = "Input : Sys %1, Drova %2,  Input %3 ",
     .symbol = "o12,12,7.5|o12,12,1",
     .ground = 0x1565C0,
     .controlWindow = "TCommand_Input",
     .controlRight = "Input1",
     .editRight = "Inputs1",
     .canBeIsolated = true},
};

}  // namespace

// The table is static, so the span and pointers into it stay valid as long as the program runs.
std::span<const IconKind> iconKinds() {
  return kKinds;
}

const IconKind* iconKind(int shape) {
  // Searched by value, since a shape is no index: the first entry has shape 8.
  const auto found = std::ranges::find(kKinds, shape, &IconKind::shape);
  return found == std::end(kKinds) ? nullptr : found;
}

QPixmap iconPicture(const IconKind& kind, bool inAlarm, QSize pixels) {
  // The key names all that the picture depends on, as ground and symbol follow from the shape. A
  // DGP in alarm at 32 by 32 is "map icon 3 1 32x32".
  const QString name = QString::asprintf("map icon %d %d %dx%d", kind.shape, inAlarm, pixels.width(), pixels.height());
  QPixmap picture;
  if (QPixmapCache::find(name, &picture)) return picture;
  picture = QPixmap(pixels);
  // A new pixmap has undefined content, which would show at the rounded corners.
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  // Everything below is drawn on a field of 24 by 24. At 48 pixels the factor is 2, and the corner
  // radius of 3 becomes 6 pixels.
  painter.scale(pixels.width() / 24.0, pixels.height() / 24.0);
  painter.setPen(Qt::NoPen);
  painter.setBrush(inAlarm ? QColor(Qt::red) : QColor(kind.ground));
  painter.drawRoundedRect(QRectF(0, 0, 24, 24), 3, 3);
  drawStrokes(painter, kind.symbol, Qt::white, 2.2);
  // The pixmap mustn't be painted on any more when the cache gets its copy.
  painter.end();
  QPixmapCache::insert(name, picture);
  return picture;
}
