#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

class Row;
struct TDataModule1;

// The key in a V8 panel's IP configuration never comes back with an upload, but goes with every download. So a record
// that was only uploaded takes away the key by which the panel reaches its stations.

// Whether it has stations, and zeros for a key: so an upload leaves it. What is saved without a key has nothing there.
bool lacksKey(const Row& configuration);

QString emptyIpKeyWarning(const QList<int>& panels);  // ends with an empty line; without panels it is empty
QString emptyIpKeyWarning(TDataModule1& site);        // of the current system's stored records
