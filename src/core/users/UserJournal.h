#pragma once

#include "database/Row.h"

struct TDataModule1;

// Adds a user's state, a whole row of USERS, to USRJRNL under the present operator and time. Pictures are large: one
// goes in only when it is new.
void writeJournal(TDataModule1& site, const Row& user, bool hasNewPicture);
