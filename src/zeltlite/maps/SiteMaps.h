#pragma once

#include <QImage>
#include <QRect>
#include <optional>
#include <vector>

#include "core/site/events/AlarmedDevices.h"
#include "database/TFlushTable.h"
#include "zeltlite/maps/IconKinds.h"

constexpr int kIconSize = 15;

// An icon on a map.
struct TMyShape {
  const IconKind* kind = nullptr;
  int map = 0;
  AlarmDevice device;  // of a link: panel 0, and the number of the map that it leads to
  QRect place;         // on the picture
  bool InAlarm = false;
};

struct SiteMap {
  int id = 0;  // 0: not stored yet
  QString description;
  QString imageName;
};

// With no more dots than a room needs, if one is given. Null when it is missing or can't be read.
QImage readMapPicture(const QString& file, QSize room = {});

// The maps of the current system and their icons, as they are stored.
class SiteMaps {
 public:
  explicit SiteMaps(TDataModule1& site) : site_(site) {}

  TFlushTable rows() const;  // in the order of their numbers, without their blobs
  std::vector<SiteMap> all() const;
  std::optional<SiteMap> find(int id) const;
  int store(const SiteMap& map);  // its number; a new one gets the lowest that is free
  void remove(int id);            // with its icons; links to it stay

  int defaultMap() const;
  void setDefaultMap(int id);

  std::vector<TMyShape> icons(int map) const;
  bool has(const TMyShape& icon) const;  // whether its device is on its map
  void add(const TMyShape& icon);
  void move(const TMyShape& icon);
  void change(const TMyShape& icon, const AlarmDevice& device);
  void remove(const TMyShape& icon);

  QString description(const TMyShape& icon) const;                // empty when the device has no record
  QString text(const char* pattern, const TMyShape& icon) const;  // its kind's hint or header, filled in

 private:
  QVariantList keyOf(const TMyShape& icon) const;

  TDataModule1& site_;
};
