#pragma once

#include <QString>

class Row;
class TMyDatabase;

// What to do when this event's input reports an alarm: the text file that the input's record names, in the folder
// InputHelp unless it says otherwise. Empty for other events and where there is no such file.
QString inputHelp(TMyDatabase& database, const Row& event);
