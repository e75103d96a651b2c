#pragma once

#include "panel/codecs/Codec.h"

class TMyDatabase;
struct TDataModule1;

// What a panel answers to an upload, held against what is stored here.

// Whether it lacks records that are stored here. They may be gone, or it is the answer to an earlier question.
bool leavesOutRecords(TMyDatabase& database, const QueuedCommand& command, const CodecOutcome& outcome);

// A record that was changed here during its upload is still to be sent, and the panel answered with the value before.
// Of that answer only the confirmation counts.
void keepWhatIsNewer(TDataModule1& site, const QueuedCommand& command, std::vector<RecordChange>& changes);

// What was saved or sent since the upload of all began isn't confirmed by its answer. Notes whether there are other
// users.
void noteWhatIsFound(TMyDatabase& database, const QueuedCommand& command, std::vector<RecordChange>& changes);
