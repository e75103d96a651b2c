#pragma once

#include <functional>
#include <optional>

#include "reports/pages/Page.h"

class QIODevice;

// Gives page after page, and then nothing.
using NextPage = std::function<std::optional<Page>()>;

// The caller asks the device whether all was written.
void writePdf(QIODevice& device, const NextPage& next, const QString& title);
void writeText(QIODevice& device, const NextPage& next);
void writeRtf(QIODevice& device, const NextPage& next);
void writeWmf(QIODevice& device, const Page& page);

// For the formats that know only lines: texts, lamps and pictures from top to bottom, in a line from left to right.
using MarkLine = std::vector<const PageMark*>;
std::vector<MarkLine> linesOf(const Page& page);
QString lampLetter(const PageMark& lamp);
