#pragma once

#include <QString>

// Removes a working file that nobody has open, and gives its room back little by little. A disk that is told of a free
// gigabyte at once does nothing else meanwhile, and an alarm that is being stored there waits.
void removeInPieces(const QString& file);
