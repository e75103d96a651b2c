/*
 * Checks in which order Turns gives four panels the line: once in a round, more often to one with
 * events left, and less often to silent ones. Nothing is sent; the tests set the panels' flags by
 * hand and only ask who is next.
 */
#include "panel/engine/Turns.h"

#include <gmock/gmock.h>

#include "support/Waiting.h"

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

struct TurnsOfFour : testing::Test {
  TurnsOfFour() {
    for (int number = 1; number <= 4; ++number) {
      turns.add(std::make_unique<TDrova>(Row{{"DROVANTEERNO", number}}, "5819273642"));
      panel(number).isLoggedIn = panel(number).hasToldAll = true;
    }
  }
  TDrova& panel(int number) { return *turns.panels()[size_t(number - 1)]; }
  int next() {
    const TDrova* next = turns.next([](const TDrova&) { return true; });
    // Panel numbers begin at 1, so 0 can stand for nobody.
    return next ? next->number : 0;
  }
  std::vector<int> next(
      int turnsToTake, const std::function<void()>& before = [] {}) {
    std::vector<int> served;
    while (turnsToTake-- > 0) {
      before();
      served.push_back(next());
    }
    return served;
  }

  Turns turns;
};

TEST_F(TurnsOfFour, EachHasOneInARound) {
  EXPECT_THAT(next(5), ElementsAre(1, 2, 3, 4, 0));
  turns.beginRound();
  EXPECT_THAT(next(2), ElementsAre(1, 2));
  turns.beginRound();  // before the last one is through
  // Panels 3 and 4 still had a turn from the round before, so they go ahead of 1 and 2.
  EXPECT_THAT(next(5), ElementsAre(3, 4, 1, 2, 0));
}

// However fast the rounds follow each other, it brings its events as fast as people come.
TEST_F(TurnsOfFour, EverySecondIsForAPanelWithMoreToTell) {
  const auto tells = [this] {
    panel(2).hasToldAll = false;
    panel(2).due = QDeadlineTimer(0);
  };
  EXPECT_THAT(next(4, tells), ElementsAre(2, 1, 2, 3));
  const auto served = next(40, [&] {
    turns.beginRound();
    tells();
  });
  // Panel 2 takes about 20 of the 40 turns. The other 20 are shared by three panels, so 5 for each
  // leaves some room.
  for (const int other : {1, 3, 4}) EXPECT_GE(std::ranges::count(served, other), 5) << other;
  EXPECT_GE(std::ranges::count(served, 2), 20);
}

// However many are silent, they take half of the line's time at most.
TEST_F(TurnsOfFour, AfterATryOfASilentPanelTheOthersHaveTheLineForAsLong) {
  for (const int silent : {3, 4}) panel(silent).isLoggedIn = false;
  EXPECT_THAT(next(3), ElementsAre(1, 2, 3));
  turns.wasSilent(100ms);
  for (int round = 0; round < 3; ++round) {
    turns.beginRound();
    EXPECT_THAT(next(3), ElementsAre(1, 2, 0));
  }
  // Once the silent time is made up for, the next try goes to 4, not to 3 again.
  EXPECT_TRUE(comesTrue([this] { return next() == 4; }));

  for (const int gone : {1, 2}) panel(gone).isLoggedIn = false;
  turns.wasSilent(100ms);  // nobody else needs the line
  turns.beginRound();
  EXPECT_EQ(next(), 3);
}

}  // namespace
