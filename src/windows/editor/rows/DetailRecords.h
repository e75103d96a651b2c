#pragma once

#include "windows/editor/EditorSpec.h"

class TMyDatabase;

// The rows that belong to a record, as the value that DetailRows shows.
QVariant loadDetail(TMyDatabase& database, const FieldSpec& detail, const QVariantList& key);

// Writes what differs between two such values, so that a change elsewhere in other rows or fields stays.
void storeDetail(TMyDatabase& database, const FieldSpec& detail, const QVariantList& key, const QVariant& before,
                 const QVariant& after);

// Whether any field of a row was changed in the control and, since it was loaded, in the database to something else.
bool isChangedTwice(const QVariant& shown, const QVariant& typed, const QVariant& loaded, const QVariant& stored);

// Rows of other tables that go with the record of this key. It tells the numbers of the records that they belonged to.
std::vector<int> removeDependents(TMyDatabase& database, const Dependent& dependent, const QVariantList& key);
