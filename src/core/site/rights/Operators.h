#pragma once

#include <optional>

#include "database/Row.h"

class TMyDatabase;

constexpr int kMasterOperator = 0;
inline const QString kMasterName = "PELAR MASTER";

// Names and passwords of operators are in capitals, and passwords count to their 20th character.
QString operatorPassword(const QString& typed);

// The operator of ALUSER who logs in with these; nothing when they are wrong, or when he has no menu rights at all.
std::optional<Row> FindOperator(TMyDatabase& database, const QString& name, const QString& password);
