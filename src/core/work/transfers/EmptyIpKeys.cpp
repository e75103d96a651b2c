/*
 * Finds the V8 panels of a system whose stored IP configuration has only zeros for a key though a
 * station is set, and names them in one warning.
 */
#include "core/work/transfers/EmptyIpKeys.h"

#include <algorithm>
#include <array>

#include "core/site/TDataModule1.h"

bool lacksKey(const Row& configuration) {
  constexpr std::array kStations{"CID_CS1_IP3", "CID_CS2_IP3", "CID_CS3_IP3"};
  const QByteArray key = configuration.bytes("ENCRYPTION_KEY");
  // An empty key has 0 zeros in 0 bytes and would pass the count, so a field with nothing is ruled
  // out first.
  return !configuration.isNothing("ENCRYPTION_KEY") && key.count('\0') == key.size() &&
         std::ranges::any_of(kStations, [&](const char* station) { return configuration.integer(station) != 0; });
}

QString emptyIpKeyWarning(const QList<int>& panels) {
  constexpr int kMostNamed = 10;
  if (panels.isEmpty()) return {};
  QStringList numbers;
  for (int panel : panels.mid(0, kMostNamed)) numbers += QString::number(panel);
  // For panels 1 to 12, the list ends with "9, 10 and 2 more".
  if (panels.size() > kMostNamed) numbers.back() += QString(" and %1 more").arg(panels.size() - kMostNamed);
  return QString(
             "The IP configuration of Drovanteer %1 has no encryption key; an upload doesn't bring it. "
             "A panel that has a key loses it with the download, and can't reach the stations that expect it.\n\n")
      .arg(numbers.join(", "));
}

QString emptyIpKeyWarning(TDataModule1& site) {
  QList<int> panels;
  for (const Row& row : site.database.rows("IPCFG", {site.system()}))
    if (const int panel = row.integer("DROVANTEERNO"); site.isV8(panel) && lacksKey(row)) panels += panel;
  return emptyIpKeyWarning(panels);
}
