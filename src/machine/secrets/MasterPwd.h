#pragma once

#include <QString>

// The master password, with which every program logs in to the multi-user database. The settings keep it scrambled.
QString ReadMasterPassword();
QString DefaultMasterPassword();                    // what it is until another is stored
void WriteMasterPassword(const QString& password);  // its first 20 characters
