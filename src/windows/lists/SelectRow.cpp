/*
 * Looks through the rows held first, and lets the table read others only when the key isn't there.
 */
#include "windows/lists/SelectRow.h"

#include "windows/lists/RowTable.h"

void selectRow(RowTable& list, const QVariantList& key) {
  const auto* pages = static_cast<const RowPages*>(list.model());
  for (int row = 0; row < pages->rowCount(); ++row)
    if (pages->key(row) == key) return list.setCurrentIndex(pages->index(row, 0));
  list.goTo(key);
}
