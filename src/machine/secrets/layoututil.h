#pragma once

#include <QString>

// The scramble for what must be read back: PINs that go to the panels, the master password of the database server. It
// hides them from a glance and no more; operators' passwords are hashed instead (OperatorPassword.h).
//
// Equal texts scramble to equal texts, by which stored PINs are compared. Each character becomes one of 1 to 255,
// kept as Latin-1. The three numbers behind it are the setting "Scramble": all who share a database need the same.
namespace layoututil {

QString E(const QString& text);
QString D(const QString& scrambled);
QString Ver();

}  // namespace layoututil

// A PIN as databases hold it: its first 20 characters, scrambled. "+sp" follows when the last one is a blank, which
// would otherwise get lost on the way.
QString EncodeOperatorPassword(const QString& text);
QString DecodeOperatorPassword(const QString& stored);
