/*
 * Lets the engine upload the programming of a simulated building and compares the database with
 * what the building is known to hold, once for each of two panel models. The fixture connects
 * panel 3 on port 1; its helpers queue requests and wait until the queue is empty. The second test
 * goes the other way and changes a user in the database to see how the doors react.
 */
#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "core/records/UserAccess.h"
#include "core/users/StoreUser.h"
#include "core/work/transfers/Requests.h"
#include "panel/Demonstration.h"

namespace {

using testing::Contains;
using testing::ElementsAre;

class Demonstration : public testing::TestWithParam<PanelModel> {
 protected:
  // The record's NODETYPE has to fit the simulated model: 1 for V8 and 2 for the newer one.
  Demonstration() {
    engine.addUdpPort(1);
    engine.addPanel(3, 1, DialStyle::Udp, {{"NODETYPE", GetParam() == PanelModel::V8 ? 1 : 2}, {"KVZINSTALLED", true}});
    engine.communications.start(1);
  }

  bool isDone() {
    return comesTrue([this] { return engine.site.queue.count(1) == 0; });
  }
  bool upload(std::initializer_list<RecordType> types) {
    for (const RecordType type : types) TCommand(engine.site, type).UploadAll(3);
    return isDone();
  }

  // Members are destroyed in reverse order, so the engine goes before the building and the line
  // that it talks to.
  sim::UdpLine line;
  sim::Demonstration office{line.add({.address = 3, .model = GetParam()}), 0};
  RunningEngine engine;
};

// What an operator does first with a programmed panel: find out what it knows. Older panels name only areas and inputs.
TEST_P(Demonstration, IsUploadedWithItsNames) {
  // Number and name are joined by a space, so a device without a name shows as its number and a
  // trailing space, such as "21 ".
  const auto names = [&](const char* table) {
    std::vector<std::string> names;
    for (const Row& row : engine.database->rows(table, {1, 3}))
      names.push_back(row.text("DEVICENO").toStdString() + " " + row.text("DESCRIPTION").toStdString());
    return names;
  };
  ASSERT_TRUE(upload({RecordType::Dgp, RecordType::TextWord}));  // the expanders tell where doors are
  ASSERT_TRUE(upload({RecordType::Area, RecordType::Input, RecordType::Door, RecordType::ArmingStation}));
  ASSERT_TRUE(upload({RecordType::DoorGroup, RecordType::User, RecordType::Lift, RecordType::AutomationZone}));
  EXPECT_EQ(engine.database->rows("DOORGRPI", {1, 3, 1}).size(), 5u);
  EXPECT_THAT(names("LIFTS"), ElementsAre("21 "));
  ASSERT_TRUE(engine.database->exists("USERS", {1, 2}));
  EXPECT_EQ(engine.database->find("USERS", {1, 2})->text("LAST_NAME"), "Okafor");
  const bool isV8 = GetParam() == PanelModel::V8;
  // The area of an input stands in a different column for each model.
  EXPECT_EQ(engine.database->find("INPUTS", {1, 3, 4})->integer(isV8 ? "AREA" : "AREAV10"), 2);
  if (isV8) {
    // On the older model a name of several words comes back in quotes, and doors come back without
    // names.
    EXPECT_THAT(names("AREA"), ElementsAre("1 Offices", "2 'Server Room'", "3 Archive"));
    EXPECT_THAT(names("INPUTS"), Contains("4 'Server Room Door'"));
    EXPECT_THAT(names("DOOR"), ElementsAre("17 ", "18 ", "19 "));
  } else {
    EXPECT_THAT(names("AREA"), ElementsAre("1 Offices", "2 Server Room", "3 Archive"));
    EXPECT_THAT(names("INPUTS"), Contains("4 Server Room Door"));
    EXPECT_THAT(names("DOOR"), ElementsAre("17 Main Entrance", "18 Staff Entrance", "19 Server Room"));
    EXPECT_THAT(names("RAS"), ElementsAre("1 Reception Keypad", "2 Staff Keypad"));
    EXPECT_THAT(names("DOORGRP"), ElementsAre("1 All Doors"));
    EXPECT_THAT(names("AUTOMATIONZONE"), ElementsAre("1 Reception Lights"));
  }
  ASSERT_TRUE(upload({RecordType::SoftTimeZone}));
  EXPECT_THAT(engine.shell.said.filter("failed"), ElementsAre());
}

// Who tries the suite out takes somebody's card away, and looks what happens at the door.
TEST_P(Demonstration, LetsNobodyInWhoIsShutOut) {
  constexpr int kNotValid = 139, kGrantedIn = 147;
  ASSERT_TRUE(upload({RecordType::User}));
  EXPECT_EQ(office.answerAt(17, 2), kGrantedIn);
  EXPECT_TRUE(office.mayArm(3, 2));
  // Storing the user also queues work for the panel, so the door is asked only after the queue has
  // emptied.
  storeUser(engine.site, {.number = 2, .fields = {{"STATUS", statusText(UserStatus::Void)}}});
  ASSERT_TRUE(isDone());
  EXPECT_EQ(office.answerAt(17, 2), kNotValid);
  EXPECT_FALSE(office.mayArm(3, 2));
  // User 3 still gets in, which shows that the change touched only the one user.
  EXPECT_EQ(office.answerAt(17, 3), kGrantedIn);
}

INSTANTIATE_TEST_SUITE_P(Models, Demonstration, testing::Values(PanelModel::V8, PanelModel::Drovanteer10));

}  // namespace
