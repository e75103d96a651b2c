#pragma once

#include "dbupgrader/run/UpdateContext.h"

inline void MigrateOrMaintain(UpdateContext& context, const DatabaseAlias&) {
  context.errorLine("This program can't update a multi-user database yet.");
}
