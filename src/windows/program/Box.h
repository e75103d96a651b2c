#pragma once

#include <QMessageBox>
#include <functional>

// A box for the operator that nobody waits for: the answer comes through the callback. Closed unanswered it is Cancel,
// No, or the only button. Boxes come one after the other, and news that already waits to be read isn't told again.
// Those of a disabled window wait until it is enabled. A box may come up while somebody types, so Enter never agrees.
void showBox(QWidget* parent, QMessageBox::Icon icon, const QString& text,
             QMessageBox::StandardButtons buttons = QMessageBox::Ok,
             std::function<void(QMessageBox::StandardButton)> answered = {});

// To be called when a window has been enabled.
void openNextBox();

// All of them, unanswered.
void closeBoxes();
