#pragma once

#include "database/Row.h"

// The lines below the header line, under the header's names in capitals. Fields may stand in double quotes; the text is
// UTF-8, or else in Windows' code page.
Rows rowsOfCsv(const QByteArray& content);
