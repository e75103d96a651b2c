/*
 * Times queueing commands, reading a row by its key and appending an event through the program's
 * own classes. Each of these has a bare counterpart that does the work with raw Qt queries, so the
 * difference between the two is the cost of the layer. Paging through the event table and asking
 * for a panel's model have no counterpart. The SQLite cases share the Site fixture, while those on
 * a server open their own connection.
 */
#include <benchmark/benchmark.h>

#include <QSqlError>
#include <QSqlQuery>

#include "ManyRows.h"
#include "core/site/TDataModule1.h"
#include "database/TFlushTable.h"
#include "database/engines/FirebirdDialect.h"
#include "support/TestDatabase.h"
#include "support/TestServer.h"
#include "support/ToldShell.h"

// The database layer and its heaviest users, beside prepared, forward-only statements with the same columns and
// transactions.

namespace {

struct Site {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 module{*database, shell};

  // Forward-only spares Qt from caching rows that have been read. A statement that can't be
  // prepared ends the program, so callers may bind and run the query without checking it.
  QSqlQuery prepared(const QString& sql) {
    QSqlQuery query(database->connection());
    query.setForwardOnly(true);
    if (!query.prepare(sql)) qFatal("%s", qPrintable(sql));
    return query;
  }
  void bare(const char* statement) { QSqlQuery(database->connection()).exec(statement); }
};

constexpr int kCommands = 100'000;

void QueueCommands(benchmark::State& state) {
  Site site;
  std::vector<Command> commands(kCommands);
  // Spreads the commands over panels 1 to 50: command 57 goes to panel 1 + 7 = 8.
  for (int i = 0; i < kCommands; ++i) commands[size_t(i)] = {.panel = 1 + i % 50, .first = i, .last = i};
  for (auto _ : state) {
    site.module.queue.AddCommands(commands);
    state.PauseTiming();
    // With the clock stopped, so that every iteration adds to an empty queue.
    site.module.queue.removeAll(1);
    state.ResumeTiming();
  }
}
BENCHMARK(QueueCommands)->Unit(benchmark::kMillisecond);

void QueueCommandsBare(benchmark::State& state) {
  Site site;
  QSqlQuery query = site.prepared(
      R"(INSERT INTO "CMDQUE" ("SYSTEMNO", "COMMANDID", "DESCRIPTION", "DEVTYPE", "REQTYPE", "DROVANO", "MASTERDEVNO",
         "DEVSTRTNO", "DEVFNSHNO", "DATASTR") VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?))");
  for (auto _ : state) {
    // One transaction for all the inserts; without it SQLite would commit each of the 100,000 rows
    // separately.
    site.bare("BEGIN IMMEDIATE");
    for (int i = 0; i < kCommands; ++i) {
      // The ids run from 140,000 to 239,999 within an iteration. The DELETE below lets the next
      // iteration use them again.
      const QVariant values[] = {1, 140'000 + i, "Upload Input ", 0, 0, 1 + i % 50, 0, i, i, QVariant()};
      for (int field = 0; field < 10; ++field) query.bindValue(field, values[field]);
      query.exec();
    }
    site.bare("COMMIT");
    state.PauseTiming();
    site.bare(R"(DELETE FROM "CMDQUE")");
    state.ResumeTiming();
  }
}
BENCHMARK(QueueCommandsBare)->Unit(benchmark::kMillisecond);

constexpr int kInputs = 5'000;

void addInputs(TMyDatabase& database) {
  Transaction transaction(database);
  for (int input = 1; input <= kInputs; ++input)
    database.insert("INPUTS", {{"SYSTEMNO", 1},
                               {"DROVANTEERNO", 1},
                               {"DEVICENO", input},
                               {"DESCRIPTION", "Back door, ground floor"},
                               {"TAG", false},
                               {"TYPEDESC", 3}});
  transaction.commit();
}

void RowByKey(benchmark::State& state) {
  Site site;
  addInputs(*site.database);
  int input = 0;
  // The keys jump about instead of going in order: 38, 75, 112 and so on, and after 4996 comes 33.
  // As 37 and 5000 share no factor, all 5000 inputs are read before one comes again, and the
  // result stays within 1 to 5000.
  for (auto _ : state) benchmark::DoNotOptimize(site.database->find("INPUTS", {1, 1, 1 + ++input * 37 % kInputs}));
}
BENCHMARK(RowByKey);

void RowByKeyBare(benchmark::State& state) {
  Site site;
  addInputs(*site.database);
  QStringList names;
  // Names every column of the table in the order of the schema, so the loop below can read the
  // values by position.
  for (const FieldSchema& field : Schema::instance().table("INPUTS").fields) names += '"' + field.name + '"';
  QSqlQuery query = site.prepared("SELECT " + names.join(", ") +
                                  R"( FROM "INPUTS" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ? AND "DEVICENO" = ?)");
  int input = 0;
  for (auto _ : state) {
    query.bindValue(0, 1);
    query.bindValue(1, 1);
    query.bindValue(2, 1 + ++input * 37 % kInputs);
    query.exec();
    // Reading each value makes the bare query pay for unpacking the row as well as for finding it.
    while (query.next())
      for (int field = 0; field < names.size(); ++field) benchmark::DoNotOptimize(query.value(field));
    query.finish();
  }
}
BENCHMARK(RowByKeyBare);

// Holds no system, date or number; the bare versions below supply these three themselves.
const Row kEvent{{"DROVANTEERNO", 1}, {"ALARMDETAILS", "Door forced: back door"}, {"DATA1", 1}, {"DATA2", 2}};

void AppendEvent(benchmark::State& state) {
  Site site;
  for (auto _ : state) site.module.events.append(kEvent);
}
BENCHMARK(AppendEvent);

void AppendEventBare(benchmark::State& state) {
  Site site;
  // Event numbers are negative and count down, so the newest event has the smallest one and comes
  // first in ascending order.
  QSqlQuery newest = site.prepared(
      R"(SELECT "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "ALARMNUMBER" LIMIT 1)");
  QSqlQuery insert = site.prepared(
      R"(INSERT INTO "ALARM" ("DROVANTEERNO", "ALARMDETAILS", "DATA1", "DATA2", "SYSTEMNO", "ALARMDATE", "ALARMNUMBER")
         VALUES (?, ?, ?, ?, ?, ?, ?))");
  for (auto _ : state) {
    // Takes SQLite's write lock before the newest number is read. No other writer can then store
    // the same number between the SELECT and the INSERT.
    site.bare("BEGIN IMMEDIATE");
    newest.bindValue(0, 1);
    newest.exec();
    // An empty log starts at -1; after -1 comes -2.
    const int number = newest.next() ? newest.value(0).toInt() - 1 : -1;
    // Resets the SELECT, so that it is no longer open when the transaction commits.
    newest.finish();
    const QVariant values[] = {
        1, "Door forced: back door", 1, 2, 1, QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss.zzz"), number};
    for (int field = 0; field < 7; ++field) insert.bindValue(field, values[field]);
    insert.exec();
    site.bare("COMMIT");
  }
}
BENCHMARK(AppendEventBare);

// On a server beside the program.
void AppendEventOnAServer(benchmark::State& state) {
  // Declared first, so that the server outlives the connection to it.
  const TestServer server;
  TMyDatabase database(server.alias());
  ToldShell shell;
  TDataModule1 site(database, shell);
  for (auto _ : state) site.events.append(kEvent);
}
// Real time, because waiting for the server uses hardly any processor time of this program.
BENCHMARK(AppendEventOnAServer)->Unit(benchmark::kMillisecond)->Iterations(1000)->UseRealTime();

void AppendEventOnAServerBare(benchmark::State& state) {
  const TestServer server;
  {
    QSqlDatabase connection = QSqlDatabase::addDatabase("QIBASE", "bare");
    FirebirdDialect().open(connection, server.alias());
    // Binds the values by position and returns the first column of the first row of a SELECT.
    // Other statements, and a SELECT without rows, give an invalid QVariant.
    const auto run = [&](const QString& sql, const QVariantList& values = {}) {
      QSqlQuery query(connection);
      query.prepare(sql);
      for (const QVariant& value : values) query.addBindValue(value);
      if (!query.exec()) state.SkipWithError(qPrintable(query.lastError().text()));
      return query.isSelect() && query.next() ? query.value(0) : QVariant();
    };
    for (auto _ : state) {
      connection.transaction();
      // Firebird keeps the changed row locked until the commit, so writers that all begin with
      // this update take turns. It does here what BEGIN IMMEDIATE does on SQLite.
      run(R"(UPDATE "WRITERS" SET "TURN" = "TURN" + 1)");
      // On an empty table the invalid QVariant becomes 0, and the first event gets the number 0 -
      // 1 = -1.
      const int number = run(R"(SELECT "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ?
                                ORDER BY "SYSTEMNO", "ALARMNUMBER" ROWS 1)",
                             {1})
                             .toInt();
      run(R"(INSERT INTO "ALARM" ("DROVANTEERNO", "ALARMDETAILS", "DATA1", "DATA2", "SYSTEMNO", "ALARMDATE",
             "ALARMNUMBER") VALUES (?, ?, ?, ?, ?, ?, ?))",
          {1, "Door forced: back door", 1, 2, 1, QDateTime::currentDateTime(), number - 1});
      connection.commit();
    }
  }
  // The block above has ended, so its connection object and queries are gone. Qt warns when a
  // connection is removed while something still uses it.
  QSqlDatabase::removeDatabase("bare");
}
BENCHMARK(AppendEventOnAServerBare)->Unit(benchmark::kMillisecond)->Iterations(1000)->UseRealTime();

// A page of the event list, by date. The events of a thousand or a million rows.
struct Events {
  explicit Events(int count) {
    addRows(*site.database, "ALARM", R"("ALARMNUMBER", "ALARMDATE", "ALARMDETAILS")",
            R"(-1 - "I", DATETIME(1700000001 + "I", 'unixepoch') || '.000', 'Door forced')", count);
    // Holds the table to system 1, the first field of its index, which leaves the rows in order of
    // date.
    table.setRange({1});
  }
  Site site;
  TFlushTable table{*site.database, "ALARM", {"SYSTEMNO", "ALARMDATE"}};
};

constexpr int kPage = 40;

void firstPage(benchmark::State& state, int count) {
  Events events(count);
  for (auto _ : state) benchmark::DoNotOptimize(events.table.following(kPage));
}

// The position is sought before the loop, so the seek is not part of the time.
void nextPage(benchmark::State& state, int count) {
  Events events(count);
  events.table.findNearest({1, QDateTime::fromSecsSinceEpoch(1'700'000'000 + count / 2)});
  for (auto _ : state) benchmark::DoNotOptimize(events.table.following(kPage));
}

void lastPage(benchmark::State& state, int count) {
  Events events(count);
  for (auto _ : state) benchmark::DoNotOptimize(events.table.preceding(kPage));
}

// Each kind of page is read from a million rows and from a thousand, so a cost that grows with the
// log shows as a gap between the two.
BENCHMARK_CAPTURE(firstPage, OfAMillion, 1'000'000);
BENCHMARK_CAPTURE(firstPage, OfAThousand, 1'000);
BENCHMARK_CAPTURE(nextPage, OfAMillion, 1'000'000);
BENCHMARK_CAPTURE(nextPage, OfAThousand, 1'000);
BENCHMARK_CAPTURE(lastPage, OfAMillion, 1'000'000);
BENCHMARK_CAPTURE(lastPage, OfAThousand, 1'000);

void PanelModelAsked(benchmark::State& state) {
  Site site;
  for (auto _ : state) benchmark::DoNotOptimize(site.module.GetNodeType(1));
}
BENCHMARK(PanelModelAsked);

}  // namespace
