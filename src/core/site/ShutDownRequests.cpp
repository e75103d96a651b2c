/*
 * Carries a request to end from one program to the main programs on a named computer, as a mark
 * whose subject is that computer's name. The receiver notes at construction which program set a
 * request that is already there, then looks again at each changedElsewhere. The first request from
 * a different program starts the notice and is announced; later ones are ignored.
 */
#include "core/site/ShutDownRequests.h"

#include <QTimer>

#include "database/TMyDatabase.h"

namespace {

const QString kKind = "shut down";

// Asker and receiver must arrive at the same key, so both go through here: "Office-PC" and
// "OFFICE-PC" give "office-pc".
QString subjectOf(const QString& computer) {
  constexpr int kLongest = 100;
  return computer.toLower().left(kLongest);
}

}  // namespace

// Each request is set in the name of another program, which tells it from the one before.
void requestShutDown(TMyDatabase& database, const QString& computer, const QString& operatorName) {
  Marks(database).set(kKind, subjectOf(computer), operatorName);
}

ShutDownRequests::ShutDownRequests(TMyDatabase& database, std::chrono::milliseconds notice)
    : marks_(database), notice_(notice) {
  if (const auto earlier = request()) earlier_ = earlier->program;
  connect(&database, &TMyDatabase::changedElsewhere, this, &ShutDownRequests::look);
}

std::optional<Mark> ShutDownRequests::request() {
  return marks_.find(kKind, subjectOf(marks_.workplace().computer));
}

void ShutDownRequests::look() try {
  const auto asked = isAsked_ ? std::nullopt : request();
  if (!asked || asked->program == earlier_) return;
  // Set before the signal goes out, so that a change arriving while a receiver handles it can't
  // announce twice.
  isAsked_ = true;
  QTimer::singleShot(notice_, this, &ShutDownRequests::due);
  // Rounded up to whole seconds: a notice of 1500 ms is told as 2.
  emit announced(QString("%1 on %2 has asked for this workplace to be shut down for maintenance.\n\nMorva will end in "
                         "%3 seconds. Please save your work now.")
                     .arg(asked->data, asked->workplace.computer)
                     .arg(std::chrono::ceil<std::chrono::seconds>(notice_).count()));
} catch (const DatabaseError&) {
  // The request stays, and is found with the next change.
}
