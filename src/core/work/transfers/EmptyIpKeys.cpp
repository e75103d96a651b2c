#include "core/work/transfers/EmptyIpKeys.h"

#include "core/site/TDataModule1.h"

bool isEmptyKey(const QByteArray& key) {
  return key.count('\0') == key.size();
}

QString emptyIpKeyWarning(const QList<int>& panels) {
  constexpr int kMostNamed = 10;
  if (panels.isEmpty()) return {};
  QStringList numbers;
  for (int panel : panels.mid(0, kMostNamed)) numbers += QString::number(panel);
  if (panels.size() > kMostNamed) numbers.back() += QString(" and %1 more").arg(panels.size() - kMostNamed);
  return QString(
             "The IP configuration of Drovanteer %1 has no encryption key; an upload doesn't bring it. "
             "A panel that has a key loses it with the download, and can't reach the stations that expect it.\n\n")
      .arg(numbers.join(", "));
}

QString emptyIpKeyWarning(TDataModule1& site) {
  QList<int> panels;
  for (const Row& row : site.database.rows("IPCFG", {site.system()}))
    if (const int panel = row.integer("DROVANTEERNO"); site.isV8(panel) && isEmptyKey(row.bytes("ENCRYPTION_KEY")))
      panels += panel;
  return emptyIpKeyWarning(panels);
}
