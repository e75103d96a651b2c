/*
 * Translates between the rows of MAPS and MAPLIST and the SiteMap and TMyShape values that the
 * windows use, and reads the picture files. No rows are cached: the calls go to the database and
 * see only the current system, whose number leads the keys. Icon positions and sizes are brought
 * into range on the way out, not on the way in.
 */
#include "zeltlite/maps/SiteMaps.h"

#include <QFileInfo>
#include <QImageReader>
#include <QScopeGuard>
#include <limits>

#include "core/records/FreeNumbers.h"
#include "core/site/TDataModule1.h"
#include "windows/widgets/FittedPicture.h"

namespace {

constexpr int kFarthest = 32'767;
constexpr int kLargestIcon = 500;

SiteMap mapOf(const Row& row) {
  return {row.integer("MAPID"), row.text("DESCRIPTION"), row.text("IMAGENAME")};
}

// Whatever is stored, the icon can be seen and reached.
QRect placeOf(const Row& icon) {
  // -5 becomes 0 and 40000 becomes 32767.
  const auto position = [&](const char* field) { return std::clamp(icon.integer(field), 0, kFarthest); };
  // A stored size of 0 or less becomes kIconSize, and 800 becomes 500.
  const auto size = [&](const char* field) {
    return icon.integer(field) > 0 ? std::min(icon.integer(field), kLargestIcon) : kIconSize;
  };
  return {position("MAPX"), position("MAPY"), size("MAPW"), size("MAPH")};
}

}  // namespace

// The plan of a large site has more points than the toolkit reads of itself. Other pictures keep its limit.
QImage readMapPicture(const QString& file, QSize room) {
  constexpr int kMostMegabytes = 2048;
  if (!QFileInfo(file).isFile()) return {};
  // The limit is shared by the whole process. The old one is read here, before the next line
  // changes it, and put back on each way out.
  const auto usual =
      qScopeGuard([limit = QImageReader::allocationLimit()] { QImageReader::setAllocationLimit(limit); });
  QImageReader::setAllocationLimit(kMostMegabytes);
  QImageReader reader(file);
  return room.isEmpty() ? reader.read() : readWithin(room, reader);
}

TFlushTable SiteMaps::rows() const {
  TFlushTable maps(site_.database, "MAPS");
  maps.setRange({site_.system()});
  maps.setFields({"DESCRIPTION", "IMAGENAME"});
  return maps;
}

std::vector<SiteMap> SiteMaps::all() const {
  std::vector<SiteMap> maps;
  for (TFlushTable table = rows(); table.next();) maps.push_back(mapOf(table.row()));
  return maps;
}

std::optional<SiteMap> SiteMaps::find(int id) const {
  TFlushTable table = rows();
  return table.find({site_.system(), id}) ? std::optional(mapOf(table.row())) : std::nullopt;
}

int SiteMaps::store(const SiteMap& map) {
  Transaction transaction(site_.database);
  const NumberRange any{1, std::numeric_limits<int>::max()};
  // Id 0 marks a new map, so numbers are given from 1 up. Search and write share one transaction,
  // as a number is free only until someone takes it.
  const int id = map.id ? map.id : firstFreeNumber(site_.database, "MAPS", {site_.system()}, any).value();
  site_.database.upsert(
      "MAPS",
      {{"SYSTEMNO", site_.system()}, {"MAPID", id}, {"DESCRIPTION", map.description}, {"IMAGENAME", map.imageName}});
  transaction.commit();
  return id;
}

void SiteMaps::remove(int id) {
  Transaction transaction(site_.database);
  // For MAPS this is the whole key, for MAPLIST its first part, so the map's icons go with it.
  for (const char* table : {"MAPS", "MAPLIST"}) site_.database.remove(table, {site_.system(), id});
  transaction.commit();
}

int SiteMaps::defaultMap() const {
  return site_.database.find("ALRMSYS", {site_.system()}).value_or(Row()).integer("DEFAULTMAP");
}

void SiteMaps::setDefaultMap(int id) {
  // One field per system, so a new default replaces the old one.
  site_.database.update("ALRMSYS", {site_.system()}, {{"DEFAULTMAP", id}});
}

std::vector<TMyShape> SiteMaps::icons(int map) const {
  std::vector<TMyShape> icons;
  // Rows whose shape has no kind are left out, since each icon needs one.
  for (const Row& row : site_.database.rows("MAPLIST", {site_.system(), map}))
    if (const IconKind* kind = iconKind(row.integer("SHAPE")))
      icons.push_back({kind, map, deviceOfIcon(row), placeOf(row)});
  return icons;
}

// A device stands at most once on a map, because nothing else tells two icons apart. For a link
// the number is the target map.
QVariantList SiteMaps::keyOf(const TMyShape& icon) const {
  return {site_.system(), icon.map, icon.device.panel, icon.device.number, icon.device.type};
}

bool SiteMaps::has(const TMyShape& icon) const {
  return site_.database.exists("MAPLIST", keyOf(icon));
}

void SiteMaps::add(const TMyShape& icon) {
  site_.database.insert("MAPLIST", {{"SYSTEMNO", site_.system()},
                                    {"MAPID", icon.map},
                                    {"DROVANTEERNO", icon.device.panel},
                                    {"DEVICENO", icon.device.number},
                                    {"DEVTYPE", icon.device.type},
                                    {"SHAPE", icon.kind->shape},
                                    {"MAPX", icon.place.x()},
                                    {"MAPY", icon.place.y()},
                                    {"MAPW", icon.place.width()},
                                    {"MAPH", icon.place.height()}});
}

void SiteMaps::move(const TMyShape& icon) {
  site_.database.update("MAPLIST", keyOf(icon), {{"MAPX", icon.place.x()}, {"MAPY", icon.place.y()}});
}

void SiteMaps::change(const TMyShape& icon, const AlarmDevice& device) {
  // The icon must still carry the old device, by which the row is found. Type, shape and place
  // stay.
  site_.database.update("MAPLIST", keyOf(icon), {{"DROVANTEERNO", device.panel}, {"DEVICENO", device.number}});
}

void SiteMaps::remove(const TMyShape& icon) {
  site_.database.remove("MAPLIST", keyOf(icon));
}

QString SiteMaps::description(const TMyShape& icon) const {
  // For system 1, device 7 on panel 2 gives {1, 2, 7}, a kind with a fixed number {1, 2}, and a
  // link to map 4 {1, 4}.
  QVariantList key{site_.system()};
  if (!icon.kind->isLink()) key += icon.device.panel;
  if (!icon.kind->fixedNumber) key += icon.device.number;
  return site_.database.find(icon.kind->table, key).value_or(Row()).text("DESCRIPTION");
}

// Not every pattern has every number, so arg() won't do.
QString SiteMaps::text(const char* pattern, const TMyShape& icon) const {
  // The description is put in last, so a "%1" inside it stays as typed.
  return QString(pattern)
      .replace("%1", QString::number(site_.system()))
      .replace("%2", QString::number(icon.device.panel))
      .replace("%3", QString::number(icon.device.number))
      .replace("%4", description(icon));
}
