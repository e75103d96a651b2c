#pragma once

#include <QString>
#include <exception>

// The master password, with which every program logs in to the multi-user database. The settings keep it scrambled.
QString ReadMasterPassword();
QString DefaultMasterPassword();                    // what it is until another is stored
void WriteMasterPassword(const QString& password);  // its first 20 characters
bool isRefusedLogin(const std::exception& error);
// Why it would come back altered from there, and never log in again; empty when it can be kept.
QString whyNotKept(const QString& password);
