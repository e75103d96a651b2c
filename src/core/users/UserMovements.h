#pragma once

#include <QDateTime>
#include <QStringList>
#include <functional>
#include <optional>
#include <vector>

class TMyDatabase;

// Where users went according to the event log, as lines of text.

// SQL for the events that aren't the response to an alarm, which repeats its bytes, but at another time.
constexpr auto kIsNoResponse = R"("ALARMDETAILS" NOT LIKE 'Alarm Response (%')";

// SQL for the events of who has gone through a door into a region.
extern const QString kIsPassage;

enum class MovementReport { ByMovement, ByRegion, OnSite };

struct MovementSearch {
  MovementReport report = MovementReport::ByMovement;
  int system = 0;
  QDateTime from = {}, to = {};  // both belong to it
  int firstUser = 0;
  std::optional<int> lastUser = {};
  QString department = {};  // in place of the numbers

  bool isOfOneUser() const { return department.isEmpty() && !lastUser; }
};

// A user has gone through a door into a region. Region 0 is outside.
struct Passage {
  QDateTime time;
  int region = 0;
  QString details = {};
};
using Passages = std::vector<Passage>;

// Hands over one user after the other, with his lines.
void searchMovements(TMyDatabase& database, const MovementSearch& search, const std::function<void()>& stopIfCancelled,
                     const std::function<void(const QStringList& lines, Passages passages)>& each);
