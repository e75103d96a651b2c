#pragma once

#include "dbupgrader/embedded/Verification.h"

// Gives every table of an embedded database the structure of the schema. Tables that the schema doesn't know stay.
void UpdateSingleUserStructure(UpdateContext& context, TMyDatabase& database, const Findings& findings);

// Makes a table anew with the rows that it ships with, in the place of whatever bears its name.
void CopyTemplateTable(TMyDatabase& database, const TableSchema& table);

// Makes a table anew with the rows of a stored one, which goes. A row that doesn't fit is an error, and undoes it all.
void CopyRecordsByField(UpdateContext& context, TMyDatabase& database, const TableSchema& table,
                        const QString& storedName);
