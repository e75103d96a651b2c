#pragma once

#include "database/longwork/LongJob.h"

struct Session;

// Gives all users of a department in the session's system another one, each with an entry in his journal. No panel
// knows departments. It goes in steps, since a row is written with its photo; what is done stays when it is broken off.
void moveUsers(LongJob::Worker& worker, const Session& session, const QString& from, const QString& to,
               const std::function<bool()>& isGivenUp);
