/*
 * Asks Firebird's monitoring tables which other programs are connected, and gives them as host and
 * program or as lines of text. The list is complete before endDeadPrograms is called, so it may
 * still name programs which that call ends.
 */
#include "database/server/Attachments.h"

#include "database/TMyDatabase.h"
#include "machine/ServerPlace.h"

// Where the engine runs inside the programs there is no remote side, and the server's process is the program.
std::vector<Attachment> otherAttachments(TMyDatabase& database) {
  if (!isMultiUser(database.alias())) return {};
  // OWN is the row of this connection. Another one counts when its host or its process differs. IS
  // DISTINCT FROM treats two missing hosts as equal, so local programs are told apart by their
  // process alone.
  const QString question = R"(
      SELECT DISTINCT COALESCE(A.MON$REMOTE_HOST, A.MON$REMOTE_ADDRESS, 'localhost') AS "HOST",
                      COALESCE(A.MON$REMOTE_PROCESS, 'unknown') AS "PROGRAM",
                      COALESCE(A.MON$REMOTE_PID, A.MON$SERVER_PID) AS "PROCESS"
      FROM MON$ATTACHMENTS A JOIN MON$ATTACHMENTS OWN ON OWN.MON$ATTACHMENT_ID = CURRENT_CONNECTION
      WHERE A.MON$SYSTEM_FLAG IS DISTINCT FROM 1
        AND (A.MON$REMOTE_HOST IS DISTINCT FROM OWN.MON$REMOTE_HOST OR
             COALESCE(A.MON$REMOTE_PID, A.MON$SERVER_PID) <> COALESCE(OWN.MON$REMOTE_PID, OWN.MON$SERVER_PID))
      ORDER BY 1, 2)";
  std::vector<Attachment> others;
  for (const Row& row : database.select("CONFIG", question))
    others.push_back({row.text("HOST").trimmed(), row.text("PROGRAM").trimmed().section('/', -1)});
  if (!others.empty()) database.endDeadPrograms();
  return others;
}

QStringList otherAttachmentTexts(TMyDatabase& database) {
  QStringList texts;
  for (const Attachment& other : otherAttachments(database)) texts += other.text();
  return texts;
}
