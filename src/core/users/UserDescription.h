#pragma once

#include <QString>

// The name by which panels show a user: the last name with the first one's initial behind it, "SmithJ", filled up with
// blanks to 16 characters. One name alone stands as it is.
QString BuildUserDescription(const QString& lastName, const QString& firstName);
