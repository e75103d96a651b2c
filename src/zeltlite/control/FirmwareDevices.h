#pragma once

#include <QString>
#include <optional>
#include <span>

#include "core/records/SearchLists.h"

// A kind of device that takes firmware.
struct FirmwareDevice {
  const char* caption;
  const char* name;                           // in messages
  const char* board;                          // that its images are made for
  std::optional<quint8> (*node)(int number);  // its address behind the panel; nothing: the panel itself
  bool tellsVersionsAtOnce = false;

  // Where a panel can have several.
  const SearchListInfo* list = nullptr;
  const char* numberLabel = "Device No";
  NumberRange numbers = {};
  NumberRange gap = {0, -1};
  const char* wrongNumber = "";
  const char* table = "";  // the toolbar moves through its records; without one through the panels

  bool has(int number) const { return numbers.contains(number) && !gap.contains(number); }
};

std::span<const FirmwareDevice> firmwareDevices();  // the panel is the first

// Panels are built on one of two boards; the panel's FIRMWARETYPE tells which.
QString boardOf(const FirmwareDevice& device, int firmwareType);

// A version as devices and images tell it, for the operator.
QString FormatVersion(const QString& version);
