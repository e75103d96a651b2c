/*
 * Writes one description to both records under the same key, in one transaction, so that their
 * names stay equal.
 */
#include "core/work/ExpanderDescription.h"

#include "database/TMyDatabase.h"

void describeExpanderAndController(TMyDatabase& database, const QVariantList& key, const QVariant& description) {
  Transaction transaction(database);
  for (const char* table : {"DGP", "CONTRLR"}) database.update(table, key, {{"DESCRIPTION", description}});
  transaction.commit();
}
