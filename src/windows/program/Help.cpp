/*
 * Looks for a help window among the direct children of the top-level window and makes one only if
 * there is none, so later topics reuse it.
 */
#include "windows/program/Help.h"

#include <QShortcut>

#include "windows/dialogs/HelpWindow.h"

void showHelp(QWidget* from, int topic, const QString& details) {
  auto* help = from->window()->findChild<HelpWindow*>(QString(), Qt::FindDirectChildrenOnly);
  if (!help) help = new HelpWindow(from->window());
  help->showTopic(topic, details);
}

void offerHelp(QWidget* window, int topic) {
  QObject::connect(new QShortcut(Qt::Key_F1, window), &QShortcut::activated, window,
                   [window, topic] { showHelp(window, topic); });
}
