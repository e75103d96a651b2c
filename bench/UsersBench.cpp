/*
 * Times opening the user editor, stepping to the next user, saving users and opening the user
 * journal on sites of different sizes. Each benchmark builds its own Site, a test workspace with
 * one DROVA row, fills its tables in bulk and then enters the timed loop. The sizes come from the
 * benchmark's argument or, for saveUsers, from captured parameters. The registrations at the end
 * pair a heavy case with a light one, under the names that bench/main.cpp compares.
 */
#include <benchmark/benchmark.h>

#include "ManyRows.h"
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

  void addUsers(int count) {
    addRows(*database, "USERS", R"("DEVICENO", "LAST_NAME", "STATUS", "GROUPS")", R"(1 + "I", 'Smith', '1', ?)", count,
            {UserGroups().bytes()});
    // Each user gets one card of the same number: an "I" of 4 gives user 5 the card 5 with '26.5'
    // and 'pin 5'.
    addRows(*database, "USERSCARDS",
            R"("DEVICENO", "RECTYPE", "DROVANTEERNO", "STATUS", "CARDID", "RAWCARDDATA", "PINCARDNO")",
            R"(1 + "I", 0, 1, 1, 1 + "I", '26.' || (1 + "I"), 'pin ' || (1 + "I"))", count);
  }
  TZeltForm& editor() { return *static_cast<TZeltForm*>(open("TE_UserFrm")); }

  void timeOpening(benchmark::State& state, const QString& key) {
    delete open(key)->parentWidget();  // the program's first window takes longer
    for (auto _ : state) {
      QWidget* window = open(key);
      state.PauseTiming();
      // Only opening is timed. Deleting the parent takes the window with it, as Qt parents own
      // their children.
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
    // Going back to the first user lets every iteration make the same step. With Next alone, ten
    // users would be used up after nine of the fifty iterations. The time covers both commands.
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
    // Each save has to bring a changed value: the first iteration enters 1001, the fiftieth 1050.
    editor.pages().setValue("_PIN", QString::number(++pin));
    editor.run(EditorCommand::Save);
  }
}

// As a bulk save does it, of which this many came before. The commands of each go into blocks all over the queue's
// indexes, so these have the size that a site's have.
void saveUsers(benchmark::State& state, int panels, bool areInUse, int before = 0) {
  Site site;
  // The order matters: SQLite can't change the page size of a database in WAL mode, and a new size
  // takes effect only with the VACUUM. So the journal mode leaves WAL first and returns to it
  // last.
  for (const char* statement :
       {"PRAGMA journal_mode = DELETE", "PRAGMA page_size = 32768", "VACUUM", "PRAGMA journal_mode = WAL"})
    SqliteDialect::ask(site.database->connection(), statement);
  // "I" + 2 keeps clear of panel 1, which Site has already inserted.
  addRows(*site.database, "DROVA", R"("DROVANTEERNO", "MODE")", R"("I" + 2, ?)", panels, {int(areInUse)});
  // There are just as many users as saves, since saveNext takes a new one each time. With 200
  // before and 30 iterations that makes 230, of which the timed loop saves 201 to 230.
  site.addUsers(before + int(state.max_iterations));
  int user = 0;
  const auto saveNext = [&] {
    storeUser(site.data, {.number = ++user, .fields = {{"DEPARTMENT", "Office"}}, .isOneOfMany = true});
  };
  while (user < before) saveNext();
  for (auto _ : state) saveNext();
}

void OpenUserJournal(benchmark::State& state) {
  Site site;
  // Twenty entries go to each user, and adding 10 keeps the seconds at two digits: an "I" of 45
  // gives user 3 at 07:05:15.
  addRows(*site.database, "USRJRNL", R"("DEVICENO", "CHANGEDATE", "OPERATORNAME", "LAST_NAME", "STATUS")",
          R"("I" / 20 + 1, '2026-03-09 07:05:' || ("I" % 20 + 10) || '.000', 'Ann', 'Smith', '1')", int(state.range()));
  site.timeOpening(state, "TE_CrdJnlFrm");
}

BENCHMARK(OpenUserEditor)->Name("UserEditorOfAllUsers")->Arg(65'535)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(OpenUserEditor)->Name("UserEditorOfTen")->Arg(10)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(NextUser)->Name("NextOfAllUsers")->Arg(65'535)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(NextUser)->Name("NextOfTenUsers")->Arg(10)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(SaveUserWithNewPin)->Name("SaveOneOfAllUsers")->Arg(65'535)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK(SaveUserWithNewPin)->Name("SaveOneOfTenUsers")->Arg(10)->Unit(benchmark::kMillisecond)->Iterations(50);
BENCHMARK_CAPTURE(saveUsers, OfManyPanels, 1023, false)->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK_CAPTURE(saveUsers, OfThreePanels, 3, false)->Unit(benchmark::kMillisecond)->Iterations(500);
BENCHMARK_CAPTURE(saveUsers, BehindTwoHundred, 1023, true, 200)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK_CAPTURE(saveUsers, TheFirst, 1023, true)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(OpenUserJournal)->Name("JournalOfAMillion")->Arg(1'000'000)->Unit(benchmark::kMillisecond)->Iterations(30);
BENCHMARK(OpenUserJournal)->Name("JournalOfFifty")->Arg(50)->Unit(benchmark::kMillisecond)->Iterations(30);

}  // namespace
