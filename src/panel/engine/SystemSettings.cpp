#include "panel/engine/SystemSettings.h"

#include "database/TMyDatabase.h"

SystemSettings loadSystemSettings(TMyDatabase& database, int system, const Timings& timings) {
  const Row row = database.find("ALRMSYS", {system}).value_or(Row());
  const auto seconds = [&](const char* field, int whenNothing) {
    return timings.second * row.integer(field, whenNothing);
  };
  return {
      .pollRate = std::chrono::milliseconds(std::max(1, row.integer("POLLRATE", 750))),
      .commandTimeOut = seconds("COMMANDTIMEOUT", 5),
      .networkPause = seconds("TCPTIMEOUT", 5),
      .panelTimeOut = seconds("DIRECTPOLLTIMEOUT", 20),
      .ignoreEvents = row.boolean("IGNOREEVENTS"),
      .zeroAddress = row.boolean("ZEROADDRESS"),
      .rings = row.integer("NUMRINGS"),
      .calls = row.integer("NUMCALLS"),
      .redialAttempts = row.integer("REDIALATTEMPTSLIMIT"),
      .defeatAnsweringMachine = row.boolean("ANSMACDEFEAT"),
  };
}
