/*
 * Filters the events of the whole application and steps in when an ambiguous shortcut arrives
 * while the keyboard is inside the active window. It gathers the widgets there that answer to the
 * key, and if exactly one is left, it clicks that button, switches to that tab or focuses that
 * label's buddy. Otherwise Qt goes on as usual.
 */
#include "zeltlite/shell/AltKeys.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QShortcutEvent>
#include <QTabBar>

namespace {

// The first usable tab with this mnemonic, as Alt+U for "&Users", or -1.
int tabOf(const QTabBar& tabs, const QKeySequence& key) {
  for (int tab = 0; tab < tabs.count(); ++tab)
    if (tabs.isTabVisible(tab) && tabs.isTabEnabled(tab) && QKeySequence::mnemonic(tabs.tabText(tab)) == key)
      return tab;
  return -1;
}

// What is hidden or grey doesn't count, so pages that aren't shown may use the same letter.
bool answersTo(const QWidget* widget, const QKeySequence& key) {
  if (!widget->isVisible() || !widget->isEnabled()) return false;
  if (const auto* button = qobject_cast<const QAbstractButton*>(widget)) return button->shortcut() == key;
  if (const auto* tabs = qobject_cast<const QTabBar*>(widget)) return tabOf(*tabs, key) >= 0;
  const auto* label = qobject_cast<const QLabel*>(widget);
  return label && label->buddy() && QKeySequence::mnemonic(label->text()) == key;
}

}  // namespace

AltKeys::AltKeys(QMdiArea* windows) : QObject(windows), windows_(windows) {
  qApp->installEventFilter(this);
}

// Qt gives a key that several want to each of them in turn, and a button then only takes the focus.
bool AltKeys::eventFilter(QObject*, QEvent* event) {
  if (event->type() != QEvent::Shortcut) return false;
  const auto& shortcut = static_cast<const QShortcutEvent&>(*event);
  const QMdiSubWindow* active = windows_->activeSubWindow();
  if (!shortcut.isAmbiguous() || !active || !active->isAncestorOf(QApplication::focusWidget())) return false;
  QList<QWidget*> wanting = active->findChildren<QWidget*>();
  wanting.removeIf([&](const QWidget* widget) { return !answersTo(widget, shortcut.key()); });
  if (wanting.size() != 1) return false;
  if (auto* button = qobject_cast<QAbstractButton*>(wanting.first()))
    button->animateClick();
  else if (auto* tabs = qobject_cast<QTabBar*>(wanting.first()))
    tabs->setCurrentIndex(tabOf(*tabs, shortcut.key()));
  else
    static_cast<QLabel*>(wanting.first())->buddy()->setFocus(Qt::ShortcutFocusReason);
  // Consumed, so that the widget Qt is offering the key to doesn't react as well.
  return true;
}
