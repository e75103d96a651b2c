/*
 * Times copying, importing, exporting and deleting a whole system while events are being stored,
 * on an embedded database and on a server. Plain inserts of the same rows give a measure for the
 * copy, and two further runs show what many empty panels add to the copying of users. Each run
 * builds its own site, commits it and hands the job an alias, so the job depends on nothing but
 * stored rows. The runs are registered by code at start-up, because their names and arguments are
 * combined from the engine and the kind of job.
 */
#include <benchmark/benchmark.h>

#include <QRandomGenerator>

#include "BesideEvents.h"
#include "core/systems/PlaceSource.h"
#include "database/engines/Dialect.h"
#include "support/TestServer.h"

namespace {

using Engine = DatabaseAlias::Engine;

// System 2, beside the live one: panels with all their inputs, and users with a card on each, every tenth with a photo.
struct SiteWithUsers {
  explicit SiteWithUsers(Engine engine) {
    const DatabaseAlias alias = engine == Engine::SQLite ? embedded.emplace(engine).alias() : server.emplace().alias();
    Transaction transaction(database.emplace(alias));
    // Upserted, so that a system which is there already is no error.
    for (int system : {1, 2}) database->upsert("ALRMSYS", {{"SYSTEMNO", system}});
    // The embedded site has 12 * 1008 = 12,096 inputs and 3000 * 12 = 36,000 cards, the one on the
    // server 2016 and 2000. Times of the two engines are therefore not comparable.
    const int panels = engine == Engine::SQLite ? 12 : 2;
    for (int panel = 1; panel <= panels; ++panel) addPanel(panel);
    for (int user = 1; user <= (engine == Engine::SQLite ? 3000 : 1000); ++user) addUser(user, panels);
    transaction.commit();
  }

  // The row is taken by value, so the system number goes into a copy.
  void add(const QString& table, Row row) { database->insert(table, row.set("SYSTEMNO", 2)); }

  void addPanel(int panel) {
    add("DROVA", {{"DROVANTEERNO", panel}, {"KVZINSTALLED", true}});
    for (int input = 1; input <= 1008; ++input)
      add("INPUTS", {{"DROVANTEERNO", panel}, {"DEVICENO", input}, {"AREA", 1}, {"DESCRIPTION", "Back door"}});
  }

  void addUser(int user, int panels) {
    // Users 10, 20 and so on get 100,000 bytes, the others none. The user's number is the seed, so
    // each run has the same photos, and random bytes can hardly be compressed when they are
    // archived.
    QByteArray photo(user % 10 == 0 ? 100'000 : 0, 0);
    QRandomGenerator(user).fillRange(reinterpret_cast<quint32*>(photo.data()), photo.size() / 4);
    add("USERS", {{"DEVICENO", user}, {"DESCRIPTION", "Ann"}, {"GROUPS", QByteArray(3072, 1)}, {"PICTURE", photo}});
    for (int panel = 1; panel <= panels; ++panel)
      add("USERSCARDS", {{"DEVICENO", user},
                         {"RECTYPE", 0},
                         {"DROVANTEERNO", panel},
                         {"CARDID", panel},
                         {"SITECODE", "25"},
                         {"RAWCARDDATA", QString::number(user)}});
  }

  // One description serves the different kinds: the source is system 2 and the new one 3. An
  // import names the archive with its extension, an export without.
  TJob job(JobKind kind) const {
    return {.kind = kind,
            .SystemNo = 2,
            .SourceSystemNo = 2,
            .NewSystemNo = 3,
            .Folder = folder.path(),
            .ArchiveName = kind == JobKind::Import ? "exp.zip" : "exp"};
  }

  // Members are destroyed from the last to the first, so the connection closes before the server
  // or the embedded database goes.
  std::optional<TestDatabase> embedded;
  std::optional<TestServer> server;
  std::optional<TMyDatabase> database;
  QTemporaryDir folder;
};

void runBesideEvents(benchmark::State& state, JobKind kind, Engine engine) {
  SiteWithUsers site(engine);
  // An import needs an archive, so an export writes it to the same folder first, outside the
  // measured time.
  if (kind == JobKind::Import) runJob(site.job(JobKind::Export), site.database->alias());
  timeBesideEvents(state, *site.database, site.job(kind));
}

// The same rows, from memory, by prepared statements in one transaction.
void insertBare(benchmark::State& state, Engine engine) {
  SiteWithUsers site(engine);
  TMyDatabase& database = *site.database;
  // For each table one statement and the values of its rows. The map is sorted by name, so the
  // inserts run in that order and not in that of copiedTables.
  std::map<QString, std::pair<QString, std::vector<QVariantList>>> tables;
  for (const TableSchema* table : copiedTables(database))
    for (Row& row : database.rows(table->name, {2})) {
      auto& [sql, rows] = tables[table->name];
      QStringList names;
      rows.emplace_back();
      // Names and values are collected in one pass, which keeps them in step. The new number 3
      // stops the copies from clashing with the rows they come from.
      for (const auto& [name, value] : row.set("SYSTEMNO", 3)) {
        names += name;
        rows.back() += value;
      }
      // Written anew for each row, and the last one stays: the rows of a table must have the same
      // columns.
      sql = QString(R"(INSERT INTO "%1" (%2) VALUES (%3))")
                .arg(table->name, Dialect::quoted(names), QStringList(names.size(), "?").join(", "));
    }
  for (auto _ : state) {
    Transaction transaction(database);
    for (const auto& [table, inserts] : tables)
      for (const QVariantList& values : inserts.second) database.execute(table, inserts.first, values);
    transaction.commit();
  }
}

// Each user has his card on the first panel. The others are empty, and cost their own rows alone.
void copyUsers(benchmark::State& state, int panels) {
  TestDatabase site;
  Transaction transaction(*site);
  site->upsert("ALRMSYS", {{"SYSTEMNO", 2}});
  // Just the panel's own row, without inputs or cards.
  for (int panel = 1; panel <= panels; ++panel) site->insert("DROVA", {{"SYSTEMNO", 2}, {"DROVANTEERNO", panel}});
  for (int user = 1; user <= 10'000; ++user) {
    site->insert("USERS", {{"SYSTEMNO", 2}, {"DEVICENO", user}, {"GROUPS", QByteArray(3, 1).leftJustified(3072, 0)}});
    site->insert("USERSCARDS", {{"SYSTEMNO", 2},
                                {"DEVICENO", user},
                                {"RECTYPE", 0},
                                {"DROVANTEERNO", 1},
                                {"SITECODE", "25"},
                                {"CARDNO", QString::number(user)},
                                {"PINCARDNO", "1"}});
  }
  // The job gets the alias and not this connection, so the rows have to be committed before it
  // starts.
  transaction.commit();
  const TJob job{.kind = JobKind::Copy, .SystemNo = 2, .SourceSystemNo = 2, .NewSystemNo = 3};
  for (auto _ : state)
    if (const JobResult result = runJob(job, site.alias()); result.status != JobStatus::Ok)
      state.SkipWithError(qPrintable(result.error));
}

// Initialising this constant registers the runs before main begins. The value itself means
// nothing; the lambda returns something so that there is a constant to initialise.
const auto registered = [] {
  const auto add = [](const std::string& name, auto work, auto... values) {
    // One iteration, since a second copy or import would meet system 3 already there, and a second
    // deletion would find nothing.
    benchmark::RegisterBenchmark(name.c_str(), work, values...)
        ->Unit(benchmark::kMillisecond)
        ->Iterations(1)
        ->UseRealTime();
  };
  for (const Engine engine : {Engine::SQLite, Engine::Firebird}) {
    const std::string where = engine == Engine::SQLite ? "" : "OnAServer";
    add("InsertASystemBare" + where, insertBare, engine);
    add("CopyASystem" + where, runBesideEvents, JobKind::Copy, engine);
    add("ImportASystem" + where, runBesideEvents, JobKind::Import, engine);
    add("ExportASystem" + where, runBesideEvents, JobKind::Export, engine);
    add("DeleteASystem" + where, runBesideEvents, JobKind::Delete, engine);
  }
  // The same 10,000 users and cards in both runs, so the difference is the cost of the 1021
  // additional panels.
  add("CopyUsersOfManyPanels", copyUsers, 1024);
  add("CopyUsersOfThreePanels", copyUsers, 3);
  return true;
}();

}  // namespace
