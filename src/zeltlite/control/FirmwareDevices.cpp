#include "zeltlite/control/FirmwareDevices.h"

namespace {

using Node = std::optional<quint8>;

const FirmwareDevice kDevices[] = {
    {.caption = "Drovanteer10", .name = "Drovanteer", .board = "BRD7301", .node = [](int) { return Node(); }},
    {.caption = "DGP",
     .name = "DGP",
     .board = "BRD7306",
     .node = [](int number) { return Node(number + 127); },
     .list = &TDGPSrchlst,
     .numbers = {1, 32},
     .gap = {16, 16},
     .wrongNumber = "DGP number must be in the range [1-15] or [17-32].",
     .table = "DGP"},
    {.caption = "Touchscreen RAS",
     .name = "Touchscreen RAS",
     .board = "BRD7303",
     .node = [](int number) { return Node(number - (number <= 16 ? 1 : 49)); },
     .list = &TRASSrchlst,
     .numbers = {1, 80},
     .gap = {17, 64},
     .wrongNumber = "RAS number must be in the range [1-16] or [65-80].",
     .table = "RAS"},
    {.caption = "Memory Expander",
     .name = "Memory Expander",
     .board = "BRD7304",
     .node = [](int) { return Node(0xF2); },
     .tellsVersionsAtOnce = true},
    {.caption = "3G Communication Module",
     .name = "3G Communication Module",
     .board = "BRD7305",
     .node = [](int location) { return Node(location == 2 ? 0xF0 : 0xF1); },
     .tellsVersionsAtOnce = true,
     .list = &TCommDeviceSrchlst,
     .numberLabel = "Location",
     .numbers = {2, 3},
     .wrongNumber =
         "Expander location value must be between 2 and 3. Note that you can double-click to select a location."},
};

}  // namespace

std::span<const FirmwareDevice> firmwareDevices() {
  return kDevices;
}

QString boardOf(const FirmwareDevice& device, int firmwareType) {
  constexpr int kSecondBoard = 17;
  return &device == kDevices && firmwareType == kSecondBoard ? "BRD7302" : device.board;
}

QString FormatVersion(const QString& version) {
  const bool hasPoint = version.contains('.');
  if ((hasPoint && version.contains('-')) || version.contains("V10-") || version.contains("RAS"))
    return QString(version).remove(QChar::Null);
  const qsizetype major = hasPoint ? 1 : 3;
  QString build = version.mid(major + 5);
  if (version.startsWith(QString(12, QChar::Null)) || build.isEmpty() || build == QString(4, QChar::Null)) return {};
  if (build.size() < (build.contains('*') ? 6 : 5)) build.prepend('0');
  return QString("V%1-%2.%3").arg(version.mid(major, 2), version.mid(major + 2, 2), build).remove(QChar::Null);
}
