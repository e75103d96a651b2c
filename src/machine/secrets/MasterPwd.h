#pragma once

#include <QString>

// The master password, with which every program logs in to the multi-user database. The settings keep it scrambled.
QString ReadMasterPassword();
void WriteMasterPassword(const QString& password);  // its first 20 characters
