#pragma once

#include <QString>

// The database engine's settings, each named by its path, a semicolon and the entry: "\SYSTEM\INIT\;MAXBUFSIZE". They
// stand in the installation's settings and hold for every program of the suite.
QString GetBdeConfigEntry(const QString& entry);
void SetBdeConfigEntry(const QString& entry, const QString& value);  // throws for one that doesn't exist

// Corrects the settings that keep the data safe. True when one was wrong: the program ends, so that all programs start
// again with the right ones. New settings simply get them.
bool VerifyBdeSettings();

// The first start stores the entries, so ask before VerifyBdeSettings(). Never true of a read-only settings file, which
// can't remember a start.
bool isVeryFirstStart();
