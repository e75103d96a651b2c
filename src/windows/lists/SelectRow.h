#pragma once

#include <QVariantList>

class RowTable;

// Makes the row with this key the current one of a list in key order. While that row is among those held, the list
// moves no further than it must.
void selectRow(RowTable& list, const QVariantList& key);
