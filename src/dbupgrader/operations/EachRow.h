#pragma once

#include <functional>

#include "database/Row.h"

class TMyDatabase;
class UpdateContext;
struct TableSchema;

// Goes through the rows that have a text in this field, a page at a time, and stores the fields that `changes` gives
// for that text.
void changeEachRow(UpdateContext& context, TMyDatabase& database, const TableSchema& table, const QString& field,
                   const std::function<Row(const QString& text)>& changes);
