#pragma once

#include <QObject>
#include <functional>

// Does a step once the key or click at hand is dealt with, but before the next one. Those wait in a row while the
// program is busy, and what is typed after a record's number would go to the record that was shown before.
void beforeNextInput(QObject* owner, const std::function<void()>& step);
