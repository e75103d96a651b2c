#include <benchmark/benchmark.h>

#include "core/users/StoreUser.h"
#include "core/users/UserGroups.h"
#include "database/engines/SqliteDialect.h"
#include "windows/TestWorkspace.h"
#include "windows/editor/TZeltForm.h"
#include "zeltlite/editors/Editors.h"

// The user editor and the journal take no longer on a full site than on a nearly empty one.

namespace {

struct Site : TestWorkspace {
  Site() {
    windows.add(accessEditors());
    database->insert("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"MODE", 1}, {"KVZINSTALLED", true}});
  }

  void addRows(const QString& table, const QString& fields, const QString& values, int count,
               const QVariantList& more = {}) {
    database->execute(table,
                      QString(R"(INSERT INTO "%1" ("SYSTEMNO", %2) WITH RECURSIVE "N"("I") AS
                                 (SELECT 1 UNION ALL SELECT "I" + 1 FROM "N" WHERE "I" < ?) SELECT 1, %3 FROM "N")")
                          .arg(table, fields, values),
                      QVariantList{count} + more);
  }
  void addUsers(int count) {
    addRows("USERS", R"("DEVICENO", "LAST_NAME", "STATUS", "GROUPS")", R"("I", 'Smith', '1', ?)", count,
            {UserGroups().bytes()});
    addRows("USERSCARDS", R"("DEVICENO", "RECTYPE", "DROVANTEERNO", "STATUS", "CARDID", "RAWCARDDATA", "PINCARDNO")",
            R"("I", 0, 1, 1, "I", '26.' || "I", 'pin ' || "I")", count);
  }
  TZeltForm& editor() { return *static_cast<TZeltForm*>(open("TE_UserFrm")); }

  void timeOpening(benchmark::State& state, const QString& key) {
    delete open(key)->parentWidget();  // the program's first window takes longer
    for (auto _ : state) {
      QWidget* window = open(key);
      state.PauseTiming();
      delete window->parentWidget();
      state.ResumeTiming();
    }
  }
};

void OpenUserEditor(benchmark::State& state) {
  Site site;
  site.addUsers(int(state.range()));
  site.timeOpening(state, "TE_UserFrm");
}

void NextUser(benchmark::State& state) {
  Site site;
  site.addUsers(int(state.range()));
  TZeltForm& editor = site.editor();
  for (auto _ : state) {
    editor.run(EditorCommand::First);
    editor.run(EditorCommand::Next);
  }
}

void SaveUserWithNewPin(benchmark::State& state) {
  Site site;
  site.addUsers(int(state.range()));
  TZeltForm& editor = site.editor();
  int pin = 1000;
  for (auto _ : state) {
    editor.pages().setValue("_PIN", QString::number(++pin));
    editor.run(EditorCommand::Save);
  }
}

// As a bulk save does it, of which this many came before. The size of a block decides what three indexes of the queue
// cost, so it is that of a site.
void saveUsers(benchmark::State& state, int panels, bool areInUse, int before = 0) {
  Site site;
  for (const char* statement :
       {"PRAGMA journal_mode = DELETE", "PRAGMA page_size = 32768", "VACUUM", "PRAGMA journal_mode = WAL"})
    SqliteDialect::ask(site.database->connection(), statement);
  site.addRows("DROVA", R"("DROVANTEERNO", "MODE")", R"("I" + 1, ?)", panels, {int(areInUse)});
  site.addUsers(before + int(state.max_iterations));
  int user = 0;
  const auto saveNext = [&] {
    storeUser(site.data, {.number = ++user, .fields = {{"DEPARTMENT", "Office"}}, .isOneOfMany = true});
  };
  while (user < before) saveNext();
  for (auto _ : state) saveNext();
}
void SaveUsersOfManyPanels(benchmark::State& state) {
  saveUsers(state, 1023, false);
}
void SaveUsersOfThreePanels(benchmark::State& state) {
  saveUsers(state, 3, false);
}
void SaveUsersBehindTwoHundred(benchmark::State& state) {
  saveUsers(state, 1023, true, 200);
}
void SaveFirstUsers(benchmark::State& state) {
  saveUsers(state, 1023, true);
}

void OpenUserJournal(benchmark::State& state) {
  Site site;
  site.addRows("USRJRNL", R"("DEVICENO", "CHANGEDATE", "OPERATORNAME", "LAST_NAME", "STATUS")",
               R"("I" / 20 + 1, '2026-03-09 07:05:' || ("I" % 20 + 10) || '.000', 'Ann', 'Smith', '1')",
               int(state.range()));
  site.timeOpening(state, "TE_CrdJnlFrm");
}

BENCHMARK(OpenUserEditor)->Name("UserEditorOfAllUsers")->Arg(65'535)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(OpenUserEditor)->Name("UserEditorOfTen")->Arg(10)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(NextUser)->Name("NextOfAllUsers")->Arg(65'535)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(NextUser)->Name("NextOfTenUsers")->Arg(10)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(SaveUserWithNewPin)->Name("SaveOneOfAllUsers")->Arg(65'535)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(SaveUserWithNewPin)->Name("SaveOneOfTenUsers")->Arg(10)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(SaveUsersOfManyPanels)->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK(SaveUsersOfThreePanels)->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK(SaveUsersBehindTwoHundred)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(SaveFirstUsers)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(OpenUserJournal)->Name("JournalOfAMillion")->Arg(1'000'000)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(OpenUserJournal)->Name("JournalOfFifty")->Arg(50)->Unit(benchmark::kMillisecond)->Iterations(30);

}  // namespace
