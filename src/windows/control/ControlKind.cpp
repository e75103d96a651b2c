#include "windows/control/ControlKind.h"

QStringList AddStatusBitLines(int status, int mask, const std::vector<const char*>& texts) {
  QStringList lines;
  for (size_t bit = 0; bit < texts.size(); ++bit)
    if (status & mask & (1 << bit)) lines += texts[bit];
  return lines;
}

QString GetDeviceFieldText(const std::optional<Row>& device, const QString& field) {
  if (!device) return ".... Not In Database";
  const QString text = device->text(field);
  return text.isEmpty() ? ".... Unnamed" : text;
}

QString FormatDeviceKey(int system, const ControlTarget& target, int digits) {
  const QString panel = QString("%1.%2").arg(system, 4, 10, QChar('0')).arg(target.panel, 4, 10, QChar('0'));
  return digits == 0 ? panel : panel + QString(".%1").arg(target.device, digits, 10, QChar('0'));
}
