#pragma once

#include <QStringList>
#include <vector>

class TMyDatabase;

// A program that is connected to the multi-user database.
struct Attachment {
  QString host;     // as its computer calls itself
  QString program;  // without its folder

  QString text() const { return host + " - " + program; }
};

// Each once, however many connections it has, by host and program. This program and the server's own workers are none,
// and an SQLite database knows of none. Inside a transaction the answer stays the first one. Main programs whose
// computer has lost its power or its line are in the first answer, and gone ten seconds later.
std::vector<Attachment> otherAttachments(TMyDatabase& database);
QStringList otherAttachmentTexts(TMyDatabase& database);
