/*
 * Checks what record types have in common: a row and its bytes match in both directions, damaged
 * replies change nothing more, and finished uploads clear away what wasn't confirmed. Most cases
 * run through expectBothWays() or answer(), with StoredRows holding the result between steps.
 * Several tests go on with the rows of the step before, so their order is part of what they check.
 */
#include "CodecTest.h"

namespace {

using enum RequestType;

TEST(Records, BothWays) {
  // In the first case 2C 01 is 300, low byte first, 04 is event flag 5 less one, and 47 is time
  // zone 7 with 40 for inverted. In the second, FF stands for no event, and six bits hold the time
  // zone: 65 is sent as 1, with 80 for inactive. The vault of a V8 gets its areas as 16 bits, 01
  // 80 for 0x8001.
  expectBothWays({
      {k10,
       RecordType::RelayMap,
       "3B 04 2C 01 04 47",
       {{"DEVICENO", 300},
        {"MAPTOEVENTFLAGNO", 5},
        {"TIMEZONE", 7},
        {"RELAYINVERTED", true},
        {"INACTIVEDURINGTZ", false}}},
      {kV8,
       RecordType::RelayMap,
       "3B 03 0C FF 81",
       {{"DEVICENO", 12}, {"MAPTOEVENTFLAGNO", 0}, {"TIMEZONE", 65}, {"INACTIVEDURINGTZ", true}},
       {{"TIMEZONE", 1}}},
      {k10, RecordType::Vault, "41 02 00 04", {{"AREAV10", 4}, {"AREAGROUPTYPE", 1}, {"AREAS", 9}}, {{"AREAS", 0}}},
      {kV8, RecordType::Vault, "41 02 01 80", {{"AREAS", 0x8001}}},
      {kOld10, RecordType::AreaLink, "3D 03 05 03 00", {{"DEVICENO", 5}, {"AREAV10", 3}, {"AREAGROUPTYPE", 0}}},
  });
}

TEST(Records, EveryFieldBothWays) {
  const std::vector<RecordCase> cases = recordCases();
  // Keeps the test from passing on a file that gave few records or none.
  EXPECT_GT(cases.size(), 80u);
  expectBothWays(cases);
}

// Walks through the table of record types, so a new type that can be requested but has no codec
// fails here under its name.
TEST(Records, EveryTypeThatIsAskedFor) {
  const StoredRows rows;
  for (const RecordTypeInfo& info : recordTypes())
    EXPECT_TRUE(info.requests == RequestKind::None || makeCodec({{.record = info.type}}, {}, rows)) << info.name;
}

// Of the types whose records no layout describes as a whole: what is cut off or too long adds nothing to what the whole
// reply has said, and takes nothing away.
TEST(Records, DamagedReplies) {
  const QByteArray sim = "05 21 43 05 03 6E 65 74 02 61 62 02 63 64 01", bits = "FF 01" + QByteArray(22, '0');
  const struct {
    Request request;
    QByteArray reply;
  } replies[] = {
      {{k10, RecordType::DoorGroupLow}, "7D 13 05 02 14 01 15 03"},
      {{k10, RecordType::FloorGroup}, "7D 15 05 02 14 01 15 03"},
      {{k10, RecordType::AreaGroup}, "70 03" + bits + bits + bits + bits + bits},
      {{kV8, RecordType::PanelLinkRelayMap}, "7D 1C 04 05 0A 0B 0C"},
      {{k10, RecordType::AutomationZone}, "7D 75 12 05" + QByteArray(34, '1')},
      {{k10, RecordType::CommDevice}, "37 01 02" + QByteArray(66, '4')},
      {{k10, RecordType::CommDevice}, "37 03 05" + QByteArray(248, '4')},
      {{k10, RecordType::CommDevice}, "37 02 06 01" + sim},
      {{k10, RecordType::CommDevice}, "37 02 06 02" + sim},
      {{k10, RecordType::CommPath}, "40 00 07" + QByteArray(108, '1')},
      {{k10, RecordType::CommPath}, "40 01 07" + QByteArray(68, '1')},
      {{k10, RecordType::CommPath}, "40 02 07" + QByteArray(18, '1')},
      {{k10, RecordType::CommPath}, "40 03 07" + QByteArray(34, '1')},
      {{k10, RecordType::CommPath}, "40 05 07" + QByteArray(92, '4')},
      {{k10, RecordType::User}, "7D 17 0C C9 00 05 00 02 03 21 43 00 00 00 04"},
      {{kV8, RecordType::User}, "7D 1D 13 C9 00 05 00 02 03 21 43 00 00 00 04 01 02 03 04 05 06 1A"},
  };
  for (const auto& [request, reply] : replies) {
    StoredRows rows;
    // 14 and 15 in the replies of door groups are doors 20 and 21, which have to be stored for the
    // group's items to count as doors.
    for (const int door : {20, 21}) rows.store("DOOR", device(door));
    EXPECT_TRUE(answer(request, reply, rows).understood) << reply.data();
    // The whole reply comes first, so the rows already say what it says; after that, a part of it
    // may add or remove nothing.
    const StoredRows before = rows;
    const QByteArray bytes = QByteArray::fromHex(reply);
    // Starts at 1 because answer() needs the command byte. The last round is the whole reply with
    // one byte too many.
    for (qsizetype length = 1; length <= bytes.size(); ++length) {
      try {
        answer(request, (length < bytes.size() ? bytes.first(length) : bytes + '\x7F').toHex(), rows);
      } catch (const std::runtime_error&) {
      }
      EXPECT_TRUE(rows == before) << reply.data() << " cut to " << length;
      // Puts the rows back, so that each length is judged by itself.
      rows = before;
    }
  }
}

// Shared by all types with these replies: relays and areas stand for them.
TEST(Records, Replies) {
  StoredRows rows;
  const Request relays{k10, RecordType::RelayMap, Upload, 1, 300};

  // Two records of 4 bytes follow and a stray 55, which is too short for a third. 04 is event flag
  // 5, which gets a row with a made-up name, and FF is none.
  auto outcome = answer(relays, "7D 3B 04 01 00 04 07 02 00 FF 00 55", rows);
  EXPECT_TRUE(outcome.understood);
  EXPECT_EQ(outcome.lastDevice, 2);
  ASSERT_EQ(outcome.followUps.size(), 1u);
  EXPECT_EQ(outcome.followUps[0].first, 1);
  EXPECT_EQ(outcome.followUps[0].last, 2);
  EXPECT_EQ(rows.show("RELAYMAP", {1, 3, 2}, {"MAPTOEVENTFLAGNO", "TAG"}), "MAPTOEVENTFLAGNO=0 TAG=false");
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 5}, {"DESCRIPTION"}), "DESCRIPTION=Event 5");

  // The states start at relay 0010, which is 16, so three of them reach 18. Each is told with
  // panel 3 and its own number.
  outcome = answer(relays, "67 10 00 01 00 01", rows);
  EXPECT_EQ(outcome.lastDevice, 18);
  EXPECT_EQ(outcome.statusReplies,
            QList<QByteArray>({QByteArray::fromHex("160300100001"), QByteArray::fromHex("160300110000"),
                               QByteArray::fromHex("160300120001")}));

  // A longer stored text, of which the panel holds the beginning, stays.
  const QString longer = "The relay beside the north gate, lower row";
  rows.store("RELAYMAP",
             {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 2}, {"DESCRIPTION", longer}, {"TAG", true}});
  // 1E announces 30 characters, the beginning of the stored text. Relay 7 behind it announces 9
  // but has one, so it isn't stored and 2 stays the last device.
  const QByteArray first30 = longer.left(30).toLatin1().toHex();
  outcome = answer(relays, "98 3B 01 00 02 4F 6B 05 00 00 02 00 1E" + first30 + "07 00 09 41", rows);
  EXPECT_EQ(outcome.lastDevice, 2);
  EXPECT_EQ(rows.show("RELAYMAP", {1, 3, 1}, {"DESCRIPTION"}), "DESCRIPTION=Ok");
  EXPECT_EQ(rows.show("RELAYMAP", {1, 3, 2}, {"DESCRIPTION", "TAG"}), "DESCRIPTION=" + longer + " TAG=false");
  EXPECT_EQ(rows.rows("RELAYMAP", {1, 3}).size(), 2u);

  // Replies to something else, or with no whole record, are merely not understood. A block whose
  // record length is 0 or absent, or a status without a number, throws.
  for (const char* other : {"31 01", "98 31 01 00 02 4F 6B", "67 10 00", "7D 3B 04", "7D 31 04 01 00 04 07"})
    EXPECT_FALSE(answer(relays, other, rows).understood) << other;
  for (const char* damaged : {"7D 3B 00 01 00 04 07", "7D 3B", "67 10"})
    EXPECT_THROW(answer(relays, damaged, rows), std::runtime_error) << damaged;
}

// What an upload didn't confirm goes, of this panel alone.
TEST(Records, UploadComplete) {
  StoredRows rows;
  // In both panels area 1 is confirmed and area 2 still has its TAG. The finished upload removes
  // area 2 of panel 3 and sends nothing to the panel.
  for (const int panel : {3, 4})
    for (const bool tagged : {false, true})
      rows.store("AREA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 1 + tagged}, {"TAG", tagged}});
  const CodecRequest complete = codecFor({k10, RecordType::Area, UploadComplete}, rows)->BuildCommand();
  EXPECT_TRUE(complete.payload.isEmpty());
  rows.apply(complete.changes);
  EXPECT_EQ(rows.rows("AREA", {1, 3}).size(), 1u);
  EXPECT_EQ(rows.rows("AREA", {1, 4}).size(), 2u);

  rows.store("EVNTDSC", device(5, {{"TAG", true}}));
  // Event names go just when the panel's row says that names were downloaded. The false case has
  // to come first, since the true one removes the row.
  for (const bool hasNames : {false, true}) {
    rows.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DOWNLOADEDNAMES", hasNames}});
    rows.apply(codecFor({k10, RecordType::EventFlagName, UploadComplete}, rows)->BuildCommand().changes);
    EXPECT_EQ(rows.rows("EVNTDSC", {1, 3}).empty(), hasNames);
  }
}

// Older panels have no descriptions: text words make them up.
TEST(Records, TextWords) {
  StoredRows rows;
  rows.store("BASEWRD", {{"DEVICENO", 12}, {"DESCRIPTION", "Lobby"}});
  rows.store("TXTWRD", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", 600}, {"DESCRIPTION", "Main Door"}});
  const QStringList fields = {"TEXTWORD", "DESCRIPTION"};
  const auto reply = [&](PanelModel model, const char* record) {
    answer({model, RecordType::Area}, record, rows);
    return rows.show("AREA", {1, 3, 1}, fields);
  };
  // Each reply changes the area that the last one left. 0C 00 is word 12 of the common list, the
  // V8's 0 leaves it as it is, and 58 02 is word 600 of the panel. The newer panel clears the word
  // but leaves the description.
  EXPECT_EQ(reply(kOld10, "31 01 0C 00"), "TEXTWORD=12 DESCRIPTION=Lobby");
  EXPECT_EQ(reply(kV8, "31 01 00 00"), "TEXTWORD=12 DESCRIPTION=Lobby");
  EXPECT_EQ(reply(kOld10, "31 01 58 02"), "TEXTWORD=600 DESCRIPTION='Main Door'");
  EXPECT_EQ(reply(k10, "31 01 0C 00"), "TEXTWORD=- DESCRIPTION='Main Door'");
}

}  // namespace
