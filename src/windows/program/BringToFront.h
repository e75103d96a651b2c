#pragma once

class QWidget;

// Restores this window and puts it before those of all other programs, with the keyboard. GNOME and KDE refuse Qt's own
// activateWindow() while somebody works in another program.
void bringToFront(QWidget* window);
