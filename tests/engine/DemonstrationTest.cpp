#include <gmock/gmock.h>

#include "RunningEngine.h"
#include "core/Requests.h"
#include "panel/Demonstration.h"

namespace {

using testing::ElementsAre;

// What an operator does first with a programmed panel: find out what it knows.
TEST(Demonstration, IsUploadedWithItsNames) {
  RunningEngine engine;
  engine.addUdpPort(1);
  engine.addPanel(3, 1, DialStyle::Udp);
  sim::UdpLine line(loopback(2));
  const sim::Demonstration office(line.add({.address = 3}), 0);
  engine.communications.start(1);

  const auto upload = [&](std::initializer_list<RecordType> types) {
    for (const RecordType type : types) TCommand(engine.site, type).UploadAll(3);
    return engine.comesTrue([&] { return engine.site.queue.count(1) == 0; });
  };
  const auto names = [&](const char* table) {
    std::vector<std::string> names;
    for (const Row& row : engine.database->rows(table, {1, 3}))
      names.push_back(row.text("DEVICENO").toStdString() + " " + row.text("DESCRIPTION").toStdString());
    return names;
  };
  ASSERT_TRUE(upload({RecordType::Dgp}));  // which tells where doors are
  ASSERT_TRUE(
      upload({RecordType::Area, RecordType::Input, RecordType::Door, RecordType::ArmingStation, RecordType::RelayMap}));
  EXPECT_THAT(names("DGP"), ElementsAre("1 Door Controller"));
  EXPECT_THAT(names("AREA"), ElementsAre("1 Offices", "2 Server Room", "3 Archive"));
  EXPECT_THAT(names("DOOR"), ElementsAre("17 Main Entrance", "18 Staff Entrance", "19 Server Room"));
  EXPECT_THAT(names("RAS"), ElementsAre("1 Reception Keypad", "2 Staff Keypad"));
  EXPECT_THAT(names("RELAYMAP"), ElementsAre("1 Siren", "2 Strobe", "3 Car Park Light"));
  EXPECT_EQ(names("INPUTS").size(), 7U);
  EXPECT_THAT(engine.shell.said.filter("failed"), ElementsAre());
}

}  // namespace
