#pragma once

#include <QObject>
#include <functional>

// Does a step once the key or press at hand is dealt with, but before the next one, and before the mouse button is let
// go. Those wait in a row while the program is busy, and what is typed or ticked after a record's number would go to
// the record that was shown before. A tap on a touchpad presses and lets go at once.
void beforeNextInput(QObject* owner, const std::function<void()>& step);
