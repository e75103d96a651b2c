#include <benchmark/benchmark.h>

#include <QDateTime>
#include <QSqlError>

#include "core/Requests.h"
#include "core/TDataModule1.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"

namespace {

constexpr int kCommands = 100'000;

struct Site {
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
  QSqlDatabase& connection = database->connection();

  QSqlQuery prepare(const QString& sql) {
    QSqlQuery query(connection);
    query.setForwardOnly(true);
    if (!query.prepare(sql)) qFatal("%s", qPrintable(query.lastError().text()));
    return query;
  }
  void run(const QString& sql) { QSqlQuery(connection).exec(sql); }
};

void QueueACommandBatch(benchmark::State& state) {
  Site at;
  std::vector<Command> commands;
  for (int i = 0; i < kCommands; ++i)
    commands.push_back({.request = RequestType::Download, .record = RecordType::User, .panel = 1 + i % 50, .first = i});
  for (auto _ : state) {
    at.site.queue.AddCommands(commands);
    state.PauseTiming();
    at.site.queue.removeAll(1);
    state.ResumeTiming();
  }
}

void QueueACommandBatchBare(benchmark::State& state) {
  Site at;
  QSqlQuery insert = at.prepare(R"(INSERT INTO "CMDQUE" ("SYSTEMNO", "COMMANDID", "DESCRIPTION", "DEVTYPE", "REQTYPE",
      "DROVANO", "MASTERDEVNO", "DEVSTRTNO", "DEVFNSHNO", "DATASTR") VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?))");
  for (auto _ : state) {
    at.run("BEGIN IMMEDIATE");
    for (int i = 0; i < kCommands; ++i) {
      const QVariant values[] = {1, 140'000 + i, "DownLoad Users ", 10, 1, 1 + i % 50, 0, i, 0, ""};
      for (int field = 0; field < 10; ++field) insert.bindValue(field, values[field]);
      insert.exec();
    }
    at.run("COMMIT");
    state.PauseTiming();
    at.site.queue.removeAll(1);
    state.ResumeTiming();
  }
}

Row panelEvent() {
  return {
      {"DROVANTEERNO", 3},    {"DATA1", 4},           {"DATA2", 0},  {"DATA3", 0},   {"DATA4", 12},
      {"DATA5", 0},           {"DATA6", 0},           {"DATA7", 0},  {"DATA8", 0},   {"ALARMDETAILS", "Input 12 alarm"},
      {"DROVANAME", "Lobby"}, {"USERNAME", "NOBODY"}, {"DEVNO", 12}, {"DEVTYPE", 0}, {"COLOR", 0},
      {"INTERNAL", 0}};
}

void StoreAnEvent(benchmark::State& state) {
  Site at;
  for (auto _ : state) at.site.events.append(panelEvent());
}

void StoreAnEventBare(benchmark::State& state) {
  Site at;
  Row event = panelEvent();
  event.merge({{"SYSTEMNO", 1}, {"ALARMDATE", ""}, {"ALARMNUMBER", 0}});
  QStringList names;
  for (const auto& field : event) names += '"' + field.first + '"';
  QSqlQuery newest = at.prepare(
      R"(SELECT "ALARMNUMBER" FROM "ALARM" WHERE "SYSTEMNO" = ? ORDER BY "SYSTEMNO", "ALARMNUMBER" LIMIT 1)");
  QSqlQuery insert = at.prepare("INSERT INTO \"ALARM\" (" + names.join(", ") + ") VALUES (" +
                                QStringList(names.size(), "?").join(", ") + ")");
  QSqlQuery begin = at.prepare("BEGIN IMMEDIATE");
  QSqlQuery commit = at.prepare("COMMIT");
  for (auto _ : state) {
    begin.exec();
    newest.bindValue(0, 1);
    newest.exec();
    const int number = newest.next() ? newest.value(0).toInt() - 1 : -1;
    newest.finish();
    event.set("ALARMNUMBER", number);
    event.set("ALARMDATE", QDateTime::currentDateTime().toString("yyyy-MM-dd HH:mm:ss.zzz"));
    int place = 0;
    for (const auto& field : event) insert.bindValue(place++, field.second);
    insert.exec();
    insert.finish();
    commit.exec();
  }
}

// Each of them expires one day, so each panel gets a timed command for each.
void DownloadAllUsers(benchmark::State& state) {
  Site at;
  {
    Transaction transaction(*at.database);
    for (int panel = 1; panel <= 10; ++panel)
      at.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"MODE", 1}});
    for (int user = 1; user <= 2000; ++user)
      at.database->insert("USERS", {{"SYSTEMNO", 1},
                                    {"DEVICENO", user},
                                    {"GROUPS", QByteArray(3072, 1)},
                                    {"END_DATE", QDate::currentDate().addDays(99)}});
    transaction.commit();
  }
  for (auto _ : state) {
    TCommand(at.site, RecordType::User).DownloadAll(0);
    state.PauseTiming();
    at.site.queue.removeAll(1);
    state.ResumeTiming();
  }
}

// No SQL at all.
void AskForAPanelModel(benchmark::State& state) {
  Site at;
  at.database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"NODETYPE", 1}});
  for (auto _ : state) benchmark::DoNotOptimize(at.site.isV8(1));
}

void LookForWorkInAnEmptyQueue(benchmark::State& state) {
  Site at;
  const std::vector<int> panels{1, 2, 3};
  const QDateTime now = QDateTime::currentDateTime();
  for (auto _ : state) benchmark::DoNotOptimize(at.site.queue.next(1, panels, now));
}

BENCHMARK(QueueACommandBatch)->Unit(benchmark::kMillisecond);
BENCHMARK(QueueACommandBatchBare)->Unit(benchmark::kMillisecond);
BENCHMARK(StoreAnEvent)->Unit(benchmark::kMicrosecond);
BENCHMARK(StoreAnEventBare)->Unit(benchmark::kMicrosecond);
BENCHMARK(DownloadAllUsers)->Unit(benchmark::kMillisecond);
BENCHMARK(AskForAPanelModel);
BENCHMARK(LookForWorkInAnEmptyQueue);

}  // namespace
