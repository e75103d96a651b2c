#pragma once

#include <QString>

// Operators' passwords are stored as salted slow hashes and never read back. Making and checking one takes a tenth of a
// second on purpose.
QString HashOperatorPassword(const QString& password);
bool IsOperatorPassword(const QString& password, const QString& stored);
