#pragma once

#include <QStringList>

struct ShareLog {
  QStringList lines;
  QStringList failures;  // for the operator
};

// Shares the data folder, and the network folder where the settings name one, with the site's group.
ShareLog makeShares();
