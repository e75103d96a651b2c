#pragma once

#include "database/Row.h"

// The lines below the header line, under the header's names in capitals. Fields may stand in double quotes; the text is
// UTF-8, or else Latin-1.
Rows rowsOfCsv(const QByteArray& content);
