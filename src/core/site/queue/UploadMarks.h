#pragma once

#include <QSet>
#include <array>

#include "core/records/RecordTypes.h"

class TMyDatabase;
struct QueuedCommand;

// An upload of all records has to find out which stored ones the panel no longer has. So they are marked first, in
// their field TAG; every record that a reply stores loses its mark; and the command "ULComplete", which waits until no
// upload of the type is left, ends with what is still marked. Users have no panel number: theirs is one upload of all
// panels.

// Marks the records from this number on; with a master only its sub-records.
void MarkPendingChanges(TMyDatabase& database, int system, RecordType type, int panel, int from, int master = 0);

// Whether an upload of all has brought any record, but those that every panel has. One that was just put in the place
// of another has no more, and what it lacks isn't gone.
bool isAnyConfirmed(TMyDatabase& database, const QueuedCommand& completion);

// The marked numbers from the upload's first to this one; with a master those of its sub-records. At most as many as
// tell whether a panel's answer leaves some out.
QList<int> markedRecords(TMyDatabase& database, const QueuedCommand& upload, int last);

// What is saved or sent while such an upload runs loses its mark and isn't confirmed: it isn't gone, and that the panel
// has it says nothing of what it had.
void takeOutOfUpload(TMyDatabase& database, const QueuedCommand& sent);
QSet<int> takenOutOfUpload(TMyDatabase& database, const QueuedCommand& upload, const QStringList& among);

// To mark all users takes seconds, so it can be done ahead of their upload, in pieces: from this number on. Returns
// where the next piece begins, or 0. What is left then is up to MarkPendingChanges.
int markUsersAhead(TMyDatabase& database, int system, int from);

// The data of a completion that is to take nothing for gone, and nothing for known.
inline const QString kGivenUpUpload = "Given up";
// That of users whose panel has told of any.
inline const QString kUsersFound = "Users found";
void noteUsersFound(TMyDatabase& database, int system, int panel);
QString userCompletions(int system);                               // the others of users, as a condition on CMDQUE
QSet<int> panelsAskedForUsers(TMyDatabase& database, int system);  // by uploads that aren't complete

// An upload failed or was given up: nobody knows what the panel has, so nothing may be taken for gone.
void ClearPendingChanges(TMyDatabase& database, int system, RecordType type, int panel);

inline constexpr std::array kUploads{RequestType::Upload, RequestType::UploadDescription,
                                     RequestType::UploadCommPathUser};
bool isUpload(RequestType request);
bool belongsToUpload(RequestType request);  // given up, these leave open what the panel has

// Before the same records are marked for another upload, which then ends both. The engine may be at another workplace
// and not know of it yet: it would take all of them for gone.
void leaveEndToNextUpload(TMyDatabase& database, int system, RecordType type, int panel);

// Gives an upload up: the records that it hasn't confirmed stay.
void abandonUpload(TMyDatabase& database, int system, RecordType type, int panel);
// Before a panel goes with its commands: an upload of users that still waits for it can't be completed by the others.
void abandonUploadOfUsers(TMyDatabase& database, int system, int panel);

// The types whose uploads the completion of this one waits for: both halves of the door groups are read separately.
QList<RecordType> uploadedWith(RecordType type);
