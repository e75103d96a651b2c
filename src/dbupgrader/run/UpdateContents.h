#pragma once

class TMyDatabase;
class UpdateContext;

// The end of every update, once the tables have today's structure: missing shipped rows, the groups that are due, the
// steps for old versions and the version itself. It is one transaction, which is undone if the run has any error.
void updateContents(UpdateContext& context, TMyDatabase& database);
