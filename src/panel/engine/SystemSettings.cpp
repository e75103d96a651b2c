/*
 * Turns a system's record into the settings of its communications, with a default for times that
 * the record leaves out.
 */
#include "panel/engine/SystemSettings.h"

#include "database/TMyDatabase.h"

// A time of 0 would leave no time for an answer.
static int GetSystemSetting(const Row& system, const char* field, int whenNothing) {
  // A stored 0 or a negative number becomes 1 as well, not the default.
  return std::max(1, system.integer(field, whenNothing));
}

SystemSettings loadSystemSettings(TMyDatabase& database, int system, const Timings& timings) {
  constexpr int kPollsOfHeartbeat = 500;  // panels are set up to expect one in that time
  const Row row = database.find("ALRMSYS", {system}).value_or(Row());
  const auto seconds = [&](const char* field, int whenNothing) {
    return timings.second * GetSystemSetting(row, field, whenNothing);
  };
  // In plain milliseconds, while the other times are counted in timings.second.
  const std::chrono::milliseconds pollRate(GetSystemSetting(row, "POLLRATE", 750));
  const std::chrono::milliseconds panelTimeOut = seconds("DIRECTPOLLTIMEOUT", 20);
  // The heartbeat is the shorter of two times: 750 ms * 500 is 375 s, so a time-out of 20 s wins,
  // but a poll rate of 20 ms gives 10 s.
  return {
      .pollRate = pollRate,
      .commandTimeOut = seconds("COMMANDTIMEOUT", 5),
      .networkPause = seconds("TCPTIMEOUT", 5),
      .panelTimeOut = panelTimeOut,
      .heartbeat = std::min(panelTimeOut, pollRate * kPollsOfHeartbeat),
      .ignoreEvents = row.boolean("IGNOREEVENTS"),
      .zeroAddress = row.boolean("ZEROADDRESS"),
      .rings = row.integer("NUMRINGS"),
      .calls = row.integer("NUMCALLS"),
      .redialAttempts = row.integer("REDIALATTEMPTSLIMIT"),
      .betweenCalls = seconds("REDIALTIMEOUT", 14),
      .defeatAnsweringMachine = row.boolean("ANSMACDEFEAT"),
  };
}
