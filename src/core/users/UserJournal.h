#pragma once

#include "database/Row.h"

class TMyDatabase;
struct Session;

// Adds a user's state, a whole row of USERS, to USRJRNL under the session's operator and the present time. Pictures are
// large: one goes in only when it is new.
void writeJournal(TMyDatabase& database, const Session& session, const Row& user, bool hasNewPicture);
