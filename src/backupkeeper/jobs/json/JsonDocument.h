#pragma once

#include <QStringList>
#include <functional>

class Snapshot;

// The configuration of a system, or of one panel, as a JSON document for other products. The suite never reads it.
struct JsonDocument {
  int system = 0;
  int panel = 0;                                       // 0: the whole system
  std::function<void(QByteArrayView)> write;           // gets the text piece by piece
  std::function<void(int done, int panels)> progress;  // either may end the work by throwing
};

// Returns what the document has no word for, each text once.
QStringList WriteJsonDocument(Snapshot& database, const JsonDocument& document);
