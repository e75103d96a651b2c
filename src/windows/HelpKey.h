#pragma once

#include <QShortcut>
#include <QWidget>

#include "windows/Workspace.h"

// F1 shows the window's help page, and below it the details. Gives the window back.
inline QWidget* withHelp(Workspace& workspace, int topic, QWidget* window, const QString& details = {}) {
  auto* help = new QShortcut(QKeySequence::HelpContents, window);
  help->setContext(Qt::WidgetWithChildrenShortcut);
  QObject::connect(help, &QShortcut::activated, window,
                   [&workspace, topic, details] { workspace.showHelp(topic, details); });
  return window;
}
