#pragma once

#include <QMap>

// What the help tells about one window, as Markdown.
struct HelpPage {
  QString title, text;
};

// All pages by topic, the number that a window asks for. They come from data/help, where "# 70 Operators" begins a
// page.
const QMap<int, HelpPage>& helpPages();
