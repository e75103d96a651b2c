#pragma once

#include "machine/DatabaseAlias.h"

class UpdateContext;

// The run for the multi-user kind: an embedded site moves to the server, and one that is there is checked and updated.
// The run has no connection open. Failures are error lines of the context.
void MigrateOrMaintain(UpdateContext& context, const DatabaseAlias& site);
