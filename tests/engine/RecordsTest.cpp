#include "RunningEngine.h"
#include "base/ByteWriter.h"
#include "core/Requests.h"

namespace {

// Records on their whole way: from the database into a panel and back.
class RecordsOnTheirWay : public testing::Test {
 protected:
  RecordsOnTheirWay() {
    engine_.addUdpPort(1);
    engine_.addPanel(3, 1, DialStyle::Udp);
    engine_.communications.start(1);
  }

  void store(const QString& table, int number, const Row& fields) {
    Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", number}};
    row.merge(fields);
    engine_.database->insert(table, row);
  }
  void carryOut() {
    ASSERT_TRUE(engine_.comesTrue([&] { return panel_.isLoggedIn() && engine_.site.queue.count(1) == 0; }))
        << engine_.site.queue.count(1) << " commands wait";
    EXPECT_TRUE(engine_.shell.said.filter("failed").isEmpty()) << engine_.shell.said.join('\n').toStdString();
  }
  // Sends all records of a type, takes them out of the database and reads them back.
  void sendAndReadBack(RecordType type, const QStringList& tables) {
    std::vector<Rows> before;
    for (const QString& table : tables) before.push_back(engine_.database->rows(table, {1, 3}));
    TCommand(engine_.site, type).DownloadAll(3);
    carryOut();
    for (const QString& table : tables) engine_.database->execute(table, "DELETE FROM \"" + table + '"', {});
    TCommand(engine_.site, type).UploadAll(3);
    carryOut();
    for (qsizetype i = 0; i < tables.size(); ++i) {
      const Rows after = engine_.database->rows(tables[i], {1, 3});
      ASSERT_EQ(after.size(), before[i].size()) << tables[i].toStdString();
      for (size_t row = 0; row < after.size(); ++row)
        for (const auto& [field, value] : before[i][row])
          if (field != "TAG" && !value.isNull() && after[row].value(field) != value)
            ADD_FAILURE() << tables[i].toStdString() << "." << field.toStdString() << " is "
                          << after[row].text(field).toStdString();
    }
  }

  RunningEngine engine_;
  sim::UdpLine line_{loopback(2)};
  sim::SimulatedPanel& panel_ = line_.add({.address = 3});
};

TEST_F(RecordsOnTheirWay, ComeBackAsTheyWere) {
  for (int input = 1; input <= 1008; input += input < 14 ? 1 : 199)
    store("INPUTS", input,
          {{"TYPEDESC", 3}, {"AREAV10", input % 99 + 1}, {"DESCRIPTION", QString("Door %1").arg(input)}});
  sendAndReadBack(RecordType::Input, {"INPUTS"});

  for (const int station : {1, 16, 65, 80})
    store("RAS", station, {{"AREAGROUP", 2}, {"DOOREVENTFLAG2", 7}, {"ACTIVETIME", 300}, {"DESCRIPTION", "Hall"}});
  sendAndReadBack(RecordType::ArmingStation, {"RAS"});

  for (const int expander : {1, 2}) store("DGP", expander, {{"DGPTYP", 1}, {"POLLDGP", true}});
  for (const int door : {17, 19, 20, 21, 24})
    store("DOOR", door, {{"ACCESSTIME", door}, {"REGIONIN", 5}, {"DESCRIPTION", "Gate"}});
  sendAndReadBack(RecordType::Door, {"DOOR"});

  for (const int group : {1, 7}) {
    store("DOORGRP", group, {{"DESCRIPTION", QString("Group %1").arg(group)}});
    for (const int door : {1, 20, 80}) store("DOORGRPI", group, {{"SUBDEVNO", door}, {"TIMEZONE", group}});
  }
  sendAndReadBack(RecordType::DoorGroup, {"DOORGRP", "DOORGRPI"});

  for (const int relay : {1, 300})
    store("RELAYMAP", relay, {{"MAPTOEVENTFLAGNO", 9}, {"TIMEZONE", 4}, {"DESCRIPTION", "Horn"}});
  sendAndReadBack(RecordType::RelayMap, {"RELAYMAP"});
}

// Three commands set the night light of a reader: read its record, write it back, see whether it took it.
TEST_F(RecordsOnTheirWay, ReaderIsReadAndWrittenBack) {
  constexpr quint8 kReader = 0x16, kKeypad = 4;
  store("RAS", 5, {});
  panel_.records().put(kReader, 0, QByteArray::fromHex("010203048506070809 0A0B"), kKeypad);
  for (const RequestType request :
       {RequestType::UploadReader, RequestType::DownloadReader, RequestType::UploadReaderFollowup})
    engine_.site.queue.AddCommand(
        {.request = request, .record = RecordType::ArmingStation, .panel = 3, .first = 5, .last = 5});
  carryOut();
  QByteArrayList told;
  for (const QByteArray& reply : engine_.shell.replies)
    if (reply[0] == char(RecordType::Reader)) told << reply.toHex(' ');
  EXPECT_EQ(told, QByteArrayList({"49 0b 01 02 03 04 85 06 07 08 09 0a 0b 03 00 05",
                                  "49 0b 01 02 03 04 05 06 07 08 09 0a 0b 03 00 05"}));
}

}  // namespace
