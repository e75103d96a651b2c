#pragma once

class QWidget;

// Qt makes every disabled control pale. Here only what doesn't apply is; what is merely locked stays readable.
void setLocked(QWidget* control, bool locked);

// For a part of a control that may be locked: one that doesn't apply is pale all the same.
void setApplies(QWidget* part, bool applies);

// Looks as if it didn't apply, but can be used.
void setGrey(QWidget* part);
