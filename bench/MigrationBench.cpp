/*
 * Times the move of 100,000 events from an embedded database to a Firebird server, once by the
 * whole migration and once by a plain prepared insert to compare it with. A further pair of runs
 * times how the missing cards of users are built on a server. The runs have a single iteration,
 * because the work changes the database that it starts from.
 */
#include <benchmark/benchmark.h>

#include <QSqlError>

#include "ManyRows.h"
#include "Memory.h"
#include "core/users/UserFunctions.h"
#include "database/DatabaseVersion.h"
#include "database/engines/FirebirdDialect.h"
#include "dbupgrader/ScriptedOperator.h"
#include "dbupgrader/migration/Migration.h"
#include "dbupgrader/run/UpdateContext.h"
#include "machine/DatabaseAliases.h"
#include "machine/TRegistryKey.h"
#include "support/TestServer.h"

namespace {

constexpr int kEvents = 100'000;

struct SiteBesideAServer {
  // The target is initialised from the server and therefore has to be declared after it.
  TestDatabase site{DatabaseAlias::Engine::SQLite};
  TestServer server;
  const DatabaseAlias target = server.aliasOf("Morva.gdb");

  SiteBesideAServer() {
    site->insert("ALRMSYS", {{"SYSTEMNO", 1}});
    // The numbers go down from -1 to -100000 while the dates go up by 30 seconds. The panels
    // repeat after 50 events: I = 49 belongs to panel 50, I = 50 to panel 1 again.
    addRows(
        *site, "ALARM", R"("ALARMNUMBER", "DROVANTEERNO", "ALARMDATE", "DATA1", "DATA2", "DROVANAME", "DEVNO",
                "DEVTYPE", "COLOR", "ALARMDETAILS", "DEVNAME", "USERNAME", "INTERNAL")",
        R"(-1 - "I", 1 + "I" % 50, STRFTIME('%Y-%m-%d %H:%M:%f', 1590000000 + 30 * "I", 'unixepoch'), 130, "I" % 256,
               'Harbour office', 3, 4, 0, 'Access granted at door 3 (Back door) to user ' || ("I" % 5000), 'Back door',
               'ANN MILLER', 0)",
        kEvents);
  }
};

// Samples the heap at each step that is a multiple of 1000, so a peak between two samples goes
// unseen. The first reading must be declared before the maximum, which starts from it.
struct MemoryWatcher : ScriptedOperator {
  void showProgress(Gauge, qint64 done, qint64) override {
    if (done % 1000 == 0) most = std::max(most, heapMegabytes());
  }
  const double before = heapMegabytes();
  double most = before;
};

// All of it: the working copy, the archive, the new database, the copy and the comparison.
void MigrateEvents(benchmark::State& state) {
  SiteBesideAServer place;
  // The migration is given the alias alone, so this connection is closed first.
  place.site.close();
  const QTemporaryDir folder;
  // Set before the values below are written, and unset at the end, because the environment belongs
  // to the whole process and the folder is gone after this run.
  qputenv("MORVA_SETTINGS", folder.filePath("settings.json").toUtf8());
  TRegistryKey().Write("DatabasePath", folder.path());
  TRegistryKey().Write("ServerName", QString("127.0.0.1/%1").arg(place.target.port));
  TRegistryKey().Write("ServerDatabasePath", place.server.folder());
  MemoryWatcher watcher;
  UpdateContext context(watcher, folder.path());
  // With equal versions there is no version step to be made between them.
  context.currentVersion = context.updates.target = neededDatabaseVersion();
  for (auto _ : state) migrate(context, place.site.alias());
  if (context.hasErrors()) state.SkipWithError(qPrintable(context.errorList().last()));
  state.counters["more MB"] = watcher.most - watcher.before;
  qunsetenv("MORVA_SETTINGS");
}

// The database is made, and the events go into it from memory by one prepared statement.
void MigrateEventsBare(benchmark::State& state) {
  SiteBesideAServer place;
  // Read before the clock runs, so that reading the source doesn't count.
  const Rows events = place.site->rows("ALARM");
  // The first row gives the columns for all. Values are bound by position, so the other rows need
  // the same fields in the same order.
  QStringList fields;
  for (const auto& [name, value] : events.front()) fields += name;
  for (auto _ : state) {
    FirebirdDialect::create(place.target);
    QSqlDatabase connection = QSqlDatabase::addDatabase("QIBASE", "bare");
    FirebirdDialect().open(connection, place.target);
    // One transaction around the inserts, as a commit for each row would dominate the time.
    connection.transaction();
    QSqlQuery insert(connection);
    insert.prepare(QString(R"(INSERT INTO "ALARM" (%1) VALUES (%2))")
                       .arg(Dialect::quoted(fields), QStringList(fields.size(), "?").join(", ")));
    for (const Row& event : events) {
      for (int i = 0; const auto& [name, value] : event) insert.bindValue(i++, value);
      if (!insert.exec()) return state.SkipWithError(qPrintable(insert.lastError().text()));
    }
    connection.commit();
  }
  // Qt wants a connection removed after its last copy and query are gone, which is why this stands
  // behind the loop whose body owns them.
  QSqlDatabase::removeDatabase("bare");
}

// Of systems on a server whose users all have a group on the first panel. It has a memory module, so each card is
// looked for among those of the others.
void addMissingCards(benchmark::State& state, int systems, int users, int panels) {
  const TestServer server;
  TMyDatabase database(server.alias());
  // The loop runs inside the server, so 16,000 users take one statement instead of 16,000 round
  // trips.
  const QString addUsers = R"(EXECUTE BLOCK AS DECLARE N INTEGER = 0; BEGIN WHILE (N < %1) DO BEGIN N = N + 1;
                              INSERT INTO "USERS" ("SYSTEMNO", "DEVICENO", "GROUPS") VALUES (%2, :N, x'000001'); END END)";
  Transaction transaction(database);
  for (int system = 1; system <= systems; ++system) {
    database.execute("USERS", addUsers.arg(users).arg(system));
    database.insert("SYSOPT", {{"SYSTEMNO", system}, {"DROVANTEERNO", 1}, {"SITECODEA", "25"}});
    for (int panel = 1; panel <= panels; ++panel)
      database.insert("DROVA",
                      {{"SYSTEMNO", system}, {"DROVANTEERNO", panel}, {"KVZINSTALLED", true}, {"KVZFORMAT", "26WIEG"}});
  }
  transaction.commit();
  for (auto _ : state)
    for (int system = 1; system <= systems; ++system) AddMissingUserCards(database, system, [](int, int) {});
  // A spot check on the last user of the last system: if he has no card, or one without data, the
  // measured time would be that of work not done.
  const Rows cards = database.rows("USERSCARDS", {systems, users});
  if (cards.empty() || cards.front().isNothing("RAWCARDDATA")) state.SkipWithError("No card was built");
}

}  // namespace

BENCHMARK(MigrateEvents)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK(MigrateEventsBare)->Unit(benchmark::kMillisecond)->Iterations(1)->UseRealTime();
BENCHMARK_CAPTURE(addMissingCards, OfALargeSystem, 1, 16'000, 1024)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->UseRealTime();
// Again 16,000 users in all, 8 times 2000, so the two runs differ in how these are spread over
// systems and in the number of panels.
BENCHMARK_CAPTURE(addMissingCards, OfEightSmallOnes, 8, 2000, 3)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->UseRealTime();
