#pragma once

#include <QStringList>

struct ShareLog {
  QStringList lines;
  QStringList failures;  // for the operator
};

QString shareRefusal(const QString& folder);  // why it is never shared; empty when it may be

// Shares the data folder, and the network folder where the settings name one, with the site's group.
ShareLog makeShares();
