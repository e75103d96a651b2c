#pragma once

#include <functional>

#include "windows/editor/FieldSpec.h"
#include "windows/widgets/bound/BoundControl.h"

class TMyDatabase;
class TVEdit;
struct TableSchema;

// Opens the list that the edit's number is chosen from.
using PickWanted = std::function<void(TVEdit& edit, const SearchListInfo& list)>;

// The control that a field's declaration asks for.
struct MadeControl {
  QWidget* widget = nullptr;
  BoundControl* control = nullptr;  // none for a label
};
MadeControl createControl(const FieldSpec& spec, const TableSchema& table, TMyDatabase& database,
                          const PickWanted& pick);

// The rows of a lookup table: a number and its text.
ListItems itemsOf(TMyDatabase& database, const QString& table);

// A control's value, as the table has it.
QVariant typed(const TableSchema& table, const QString& column, const QVariant& value);
