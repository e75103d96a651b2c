/*
 * Builds the site maps of the demonstration: two floor plans are drawn, saved as pictures and
 * stored as maps, and the icons are then placed on them. The plans are laid out in kPlans in units
 * of a sheet of 860 by 400. One transform, made from the size of the screen, maps both the drawing
 * and the icon places, which keeps the two in line. It needs a running QGuiApplication for the
 * screen and the fonts.
 */
#include "Plans.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScreen>

#include "core/site/TDataModule1.h"
#include "machine/files/Folders.h"
#include "zeltlite/maps/SiteMaps.h"

namespace {

// The values are handed to iconKind(), so the order here must match the numbers it knows.
enum PlanIcon { Input = 1, Panel, Dgp, Station, Door, Relay, Area, Link };

struct Room {
  const char* name;
  QRect walls;
  QRgb floor = 0xFFFFFF;
};

// For a Link the panel is 0 and the number is that of the map it leads to.
struct Icon {
  PlanIcon shape;
  int panel;
  int number;
  QPoint middle;
  const char* label = "";
};

struct Plan {
  const char* description;
  const char* file;
  std::vector<Room> rooms;
  std::vector<Icon> icons;
};

constexpr QSize kSheet(860, 400);
constexpr QRgb kHall = 0xF6F1E4;
constexpr QRgb kGuarded = 0xE3ECF6;

// Links and the default map go by position: the head office has to become map 1 and the yard map
// 2, so a change of order needs new link numbers.
const Plan kPlans[] = {
    {"Head Office",
     "Head Office.bmp",
     {{"Meeting Room", {40, 30, 230, 140}},
      {"Offices", {270, 30, 320, 140}},
      {"Server Room", {590, 30, 200, 140}, kGuarded},
      {"Corridor", {40, 170, 750, 60}, kHall},
      {"Reception", {40, 230, 300, 120}, kHall},
      {"Staff Room", {340, 230, 250, 120}},
      {"Archive", {590, 230, 200, 120}, kGuarded}},
     {{Input, 1, 1, {215, 332}},
      {Input, 1, 2, {318, 252}},
      {Input, 1, 3, {58, 100}},
      {Input, 1, 4, {665, 152}},
      {Input, 1, 5, {690, 95}},
      {Input, 1, 6, {768, 328}},
      {Input, 1, 7, {110, 290}},
      {Door, 1, 17, {185, 350}},
      {Door, 1, 18, {790, 200}},
      {Door, 1, 19, {635, 170}},
      {Station, 1, 1, {150, 332}},
      {Station, 1, 2, {760, 212}},
      {Panel, 1, 16, {768, 70}},
      {Dgp, 1, 1, {768, 100}},
      {Area, 1, 1, {430, 100}},
      {Area, 1, 2, {620, 95}},
      {Area, 1, 3, {690, 290}},
      {Relay, 1, 1, {62, 368}},
      {Relay, 1, 2, {88, 368}},
      {Relay, 1, 3, {420, 378}, "Car Park"},
      {Link, 0, 2, {60, 14}, "To the yard"}}},
    {"Warehouse and Workshop",
     "Yard.bmp",
     {{"Storage Hall", {40, 30, 440, 210}},
      {"Loading Bay", {40, 240, 440, 100}, kHall},
      {"Workshop", {570, 30, 240, 190}},
      {"Paint Store", {690, 220, 120, 90}, kGuarded}},
     {{Input, 2, 1, {180, 340}},         {Input, 2, 2, {320, 340}},
      {Input, 2, 3, {260, 50}},          {Input, 2, 4, {260, 220}},
      {Input, 2, 5, {360, 135}},         {Door, 2, 17, {480, 290}},
      {Door, 2, 18, {400, 240}},         {Station, 2, 1, {455, 318}},
      {Panel, 2, 16, {458, 52}},         {Dgp, 2, 1, {458, 80}},
      {Area, 2, 1, {160, 135}},          {Area, 2, 2, {250, 290}},
      {Relay, 2, 2, {520, 360}, "Gate"}, {Input, 3, 1, {650, 200}},
      {Input, 3, 2, {788, 120}},         {Input, 3, 3, {785, 285}},
      {Door, 3, 17, {620, 220}},         {Station, 3, 1, {592, 200}},
      {Panel, 3, 16, {788, 52}},         {Area, 3, 1, {690, 120}},
      {Area, 3, 2, {725, 285}},          {Link, 0, 1, {60, 14}, "To the head office"}}},
};

// As large as the window of the maps shows it on this screen.
QTransform scaleOfPlans() {
  // Width and height are stretched separately. A screen of 1920 by 1040 leaves 1890 by 832 - 300 =
  // 532, which gives factors of about 2.2 and 1.33.
  constexpr QSize kAround(30, 300);
  const QSize screen = QGuiApplication::primaryScreen()->availableSize();
  const QSize room = QSize(screen.width(), screen.height() * 4 / 5) - kAround;
  return QTransform::fromScale(double(room.width()) / kSheet.width(), double(room.height()) / kSheet.height());
}

QImage draw(const Plan& plan, const QTransform& scale) {
  QImage sheet(scale.mapRect(QRect({}, kSheet)).size(), QImage::Format_RGB32);
  sheet.fill(0xE6EDE0);
  QPainter painter(&sheet);
  QFont font = painter.font();
  // The scale is applied to coordinates and not to the painter, so letters and walls keep their
  // thickness on any screen.
  font.setPixelSize(13);
  painter.setFont(font);
  painter.setPen(QPen(QColor(0x4A5560), 4, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
  for (const Room& room : plan.rooms) {
    painter.setBrush(QColor(room.floor));
    const QRect walls = scale.mapRect(room.walls);
    painter.drawRect(walls);
    painter.drawText(walls.topLeft() + QPoint(12, 24), room.name);
  }
  // An icon reaches half its size to the right of its middle; starting a full size away leaves a
  // gap before the label.
  for (const Icon& icon : plan.icons) painter.drawText(scale.map(icon.middle) + QPoint(kIconSize, 5), icon.label);
  return sheet;
}

}  // namespace

void createPlans(TDataModule1& site) {
  SiteMaps maps(site);
  const QTransform scale = scaleOfPlans();
  for (const Plan& plan : kPlans) {
    draw(plan, scale).save(dataFile(DataFolder::Images, plan.file));
    // The map refers to its picture by name, so this must be the name it was just saved under.
    const int map = maps.store({.description = plan.description, .imageName = plan.file});
    for (const Icon& icon : plan.icons) {
      const IconKind* kind = iconKind(icon.shape);
      // Icons keep their size at any scale; only their middle moves with the plan.
      QRect place(0, 0, kIconSize, kIconSize);
      place.moveCenter(scale.map(icon.middle));
      maps.add({kind, map, {icon.panel, icon.number, kind->DevType}, place});
    }
  }
  maps.setDefaultMap(1);
}
