#pragma once

#include <QPixmap>
#include <span>

#include "core/records/SearchLists.h"

// What an icon on a site map can stand for: one of seven kinds of devices, or another map.
struct IconKind {
  int shape = 0;  // as stored
  const char* name = "";
  const char* button = "";  // that adds one
  int DevType = -1;         // the record type that its alarms are stored under
  int fixedNumber = 0;      // of a panel, which is no device of its own
  const char* table = "";
  const SearchListInfo* list = nullptr;  // a link has none

  // In both, %1 is the system, %2 the panel, %3 the number and %4 the description.
  const char* hint = "";
  const char* header = "";  // of its menu

  const char* symbol = "";  // see drawStrokes()
  QRgb ground = 0;          // never reddish: red is the alarm

  const char* controlWindow = "";
  const char* controlRight = "";  // items of the main menu
  const char* editRight = "";     // the editor is the table's
  bool canBeIsolated = false;

  bool isLink() const { return !list; }
};

std::span<const IconKind> iconKinds();  // in the order of the icon bar
const IconKind* iconKind(int shape);    // nullptr when unknown

QPixmap iconPicture(const IconKind& kind, bool inAlarm, QSize pixels);
