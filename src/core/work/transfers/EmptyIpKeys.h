#pragma once

#include <QByteArray>
#include <QList>
#include <QString>

struct TDataModule1;

// The key in a V8 panel's IP configuration never comes back with an upload, but goes with every download. So a record
// that was only uploaded takes the panel's key away.

bool isEmptyKey(const QByteArray& key);

QString emptyIpKeyWarning(const QList<int>& panels);  // ends with an empty line; without panels it is empty
QString emptyIpKeyWarning(TDataModule1& site);        // of the current system's stored records
