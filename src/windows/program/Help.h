#pragma once

#include <QString>

class QWidget;

// The help page of a topic, in the one help window that belongs to the window of this widget. The details, as Markdown,
// follow the page.
void showHelp(QWidget* from, int topic, const QString& details = {});

// F1 in this window shows the topic.
void offerHelp(QWidget* window, int topic);
