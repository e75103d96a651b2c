/*
 * Checks replies that need more than a plain exchange of fields: status messages, blocks, shared
 * numbers, made-up names, limits and special values. answer() feeds a reply to a codec and applies
 * its changes, after which a test looks at the rows and at the outcome's last device, status
 * replies, remarks and follow-ups. Outcomes of AckReceived(), NakReceived() and BuildCommand()
 * aren't applied by themselves, so tests pass them to StoredRows::apply(). Steps in a test often
 * build on the rows of earlier ones, so their order matters.
 */
#include <cstring>

#include "CodecTest.h"
#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "panel/codecs/PanelFrame.h"

namespace {

using enum RequestType;

// What the control windows are told, and the last device.
TEST(Replies, Status) {
  struct Case {
    Request request;
    const char* reply;
    const char* told;
    int last;
  };
  // Each message has a kind, the panel as 03 00, the device with its low byte first, and the
  // state. 0A 2C 01 05 06 starts at input 300, so 05 is its state and 06 that of 301. A lift gives
  // one message for each of its three states, with the state's place from 1 to 3 at the end.
  const Case cases[] = {
      {{k10, RecordType::Input, Status, 300, 301}, "0A 2C 01 05 06", "000300 2C01 05, 000300 2D01 06", 301},
      {{k10, RecordType::Area, Status, 1, 2}, "61 01 05 06", "010300 0100 05, 010300 0200 06", 2},
      {{k10, RecordType::ArmingStation, Status, 65, 66}, "63 41 01 02", "060300 4100 01, 060300 4200 02", 66},
      {{k10, RecordType::Door, Status, 18}, "69 12 01 00", "070300 1200 0100", 18},
      {{k10, RecordType::Lift, Status, 18},
       "6D 12 01 00 03",
       "110300 1200 0101, 110300 1200 0002, 110300 1200 0303",
       18},
      {{k10, RecordType::Dgp, Status, 1, 2}, "65 01 01 02 03 04 05 06", "020300 0100 010203, 020300 0200 040506", 2},
      {{k10, RecordType::Drovanteer, Status, 16}, "65 10 01 02 03", "230300 1000 010203", 16},
  };
  for (const Case& wanted : cases) {
    StoredRows rows;
    const CodecOutcome outcome = answer(wanted.request, wanted.reply, rows);
    QList<QByteArray> told;
    // fromHex() skips the spaces, so just the comma separates messages.
    for (const QByteArray& one : QByteArray(wanted.told).split(',')) told << QByteArray::fromHex(one);
    EXPECT_EQ(outcome.statusReplies, told) << wanted.reply << " told " << outcome.statusReplies.value(0).toHex().data();
    EXPECT_TRUE(outcome.understood);
    EXPECT_EQ(outcome.lastDevice, wanted.last) << wanted.reply;
  }
}

// Reports go on as they come.
TEST(Replies, PassedOn) {
  StoredRows rows;
  const auto told = [&](RecordType type, RequestType request, const QByteArray& reply) {
    QByteArrayList told;
    for (const QByteArray& one : answer({k10, type, request, 0}, reply, rows).statusReplies) told << one.toHex();
    return told.join(' ');
  };
  const QByteArray event = "65C4D673000C000100000000";
  // Behind the panel stands the number of bytes that follow: 00 56 31 are three, hence 03. A reply
  // without data is still told, with a length of 0.
  EXPECT_EQ(told(RecordType::DrovanteerVersion, RequestType::DrovanteerVersion, "24 00 56 31"), "3a030003005631");
  EXPECT_EQ(told(RecordType::DrovanteerVersion, RequestType::DrovanteerVersion, "24"), "3a030000");
  // Another command than the one asked for tells nothing.
  EXPECT_EQ(told(RecordType::DrovanteerVersion, RequestType::DrovanteerVersion, "25 00"), "");
  EXPECT_EQ(told(RecordType::Node, GetNodeType, "7A 10 00 03 01 00 07"), "");
  EXPECT_EQ(told(RecordType::AlarmBuffer, RequestType::AlarmBuffer, "44 01 02"), "3d0300020102");
  EXPECT_EQ(told(RecordType::AccessBufferRecord, RequestType::AccessBufferRecord, "47 05 01" + event),
            "4003000501" + event.toLower());

  // The records of a block are counted from its first.
  const Request records{k10, RecordType::AlarmBufferRecord, RequestType::AlarmBufferRecord, 0x105, 0x200};
  // Records are 0E, or 14, bytes long: two for a number and twelve for the event. The last device
  // is 0x105 + 3 - 1 = 0x107, although the third record itself says 0x10A, and the 07 at the end
  // is no record.
  const auto block = answer(records, "7D 45 0E 05 01" + event + "09 01" + event + "0A 01" + event + "07", rows);
  EXPECT_EQ(block.statusReplies.size(), 3);
  EXPECT_EQ(block.lastDevice, 0x107);
  // One byte is no whole record of 14, and a block without a single record throws.
  EXPECT_THROW(answer(records, "7D 45 0E 05 01 07", rows), std::runtime_error);
}

// The panel's clock is told as days since 30 December 1899.
TEST(Replies, Clock) {
  StoredRows rows;
  const quint32 stamp = EncodePanelTime1990(QDateTime(QDate(2026, 1, 1), QTime(12, 0)));
  const QByteArray bytes = ByteWriter().byte(0x18).number(stamp, 4).data();
  const CodecOutcome outcome = answer({k10, RecordType::Time}, bytes.toHex(), rows);
  const QByteArray told = outcome.statusReplies.value(0);
  ASSERT_EQ(told.size(), 11);
  EXPECT_EQ(told.left(3).toHex(), "1d0300");
  double days = 0;
  // The number starts at the fourth byte, where a double may not be aligned, so it is copied out
  // instead of read in place.
  memcpy(&days, told.data() + 3, sizeof days);
  // 1 January 2026 is day 46023, and noon adds one half.
  EXPECT_EQ(days, 46023.5);
}

// Inputs that an upload passes over don't exist in the panel.
TEST(Replies, MissingInputs) {
  StoredRows rows;
  for (const int input : {1, 2, 3, 5, 9, 300}) rows.store("INPUTS", device(input, {{"TYPEDESC", 8}}));
  const auto types = [&] {
    QString types;
    for (const Row& row : rows.rows("INPUTS", {})) types += row.text("TYPEDESC");
    return types;
  };
  const QByteArray one = "02 00 03 04 00 00 00 00 00 00 00 00 00 00 00 02 18 07 09";
  const Request upload{k10, RecordType::Input, Upload, 1, 1008};
  // The block holds inputs 2 and 5. Inputs 1 and 3 were passed over and get type 0, while 9 and
  // 300 lie behind the last one told and stay at 8: 0, 3, 0, 3, 8, 8.
  CodecOutcome outcome = answer(upload, "7D 30 13 " + one + " 05" + one.mid(2), rows);
  EXPECT_EQ(outcome.lastDevice, 5);
  EXPECT_EQ(types(), "030388");
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 13}, {"DESCRIPTION"}), "DESCRIPTION=Event Flag 13 Access Alarm");
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 7}, {"DESCRIPTION"}), "DESCRIPTION=Event 7");

  const Request rest{k10, RecordType::Input, Upload, 6, 300};
  // A command that failed says nothing about the inputs, so they stay. RC_NoData says that none
  // are left in the range, so 9 and 300 get type 0.
  rows.apply(codecFor(rest, rows)->NakReceived(RC_CommandFailed).changes);
  EXPECT_EQ(types(), "030388");
  rows.apply(codecFor(rest, rows)->NakReceived(RC_NoData).changes);
  EXPECT_EQ(types(), "030300");
  rows.store("INPUTS", device(9, {{"TYPEDESC", 8}}));
  // An acknowledgement in place of data means the same as RC_NoData. The range covers 295 numbers,
  // but the two changes match the two inputs stored in it.
  outcome = codecFor(rest, rows)->AckReceived();
  EXPECT_EQ(outcome.changes.size(), 2u) << "more would hold up other workplaces";
  rows.apply(outcome.changes);
  EXPECT_EQ(types(), "030300");

  // F1 03 is input 1009, one beyond the end of the request.
  EXPECT_THROW(answer(upload, "30 F1 03" + one.mid(5), rows), std::runtime_error);
}

TEST(Replies, InputsActOnAreasOrAlarmGroups) {
  StoredRows rows;
  rows.store("INPUTS", device(1, {{"AREAV10", 7}, {"AREAGROUPTYPE", 0}}));
  const QStringList fields = {"ALARMGROUP", "AREAV10", "AREAGROUPTYPE"};
  const Request input{k10, RecordType::Input};
  // The type decides what the next bytes mean. With type 9, 04 is alarm group 5 less one, and the
  // area fields keep their values; the download gives the same bytes again.
  answer(input, "30 01 00 09 04 00", rows);
  EXPECT_EQ(rows.show("INPUTS", {1, 3, 1}, fields), "ALARMGROUP=5 AREAV10=7 AREAGROUPTYPE=0");
  EXPECT_TRUE(sent({k10, RecordType::Input, Download}, rows).startsWith("30 16 01 00 09 04 00 "));
  // With type 3 the two bytes are an area: the number in the second one makes it area group 3, and
  // the alarm group becomes 0.
  answer(input, "30 01 00 03 00 03", rows);
  EXPECT_EQ(rows.show("INPUTS", {1, 3, 1}, fields), "ALARMGROUP=0 AREAV10=3 AREAGROUPTYPE=1");
}

TEST(Replies, InputWords) {
  StoredRows rows;
  rows.store("BASEWRD", {{"DEVICENO", 700}, {"DESCRIPTION", "Back Door"}});
  rows.store("BASEWRD", {{"DEVICENO", 3}, {"DESCRIPTION", "Hall"}});
  // Words have two bytes with the low one first: BC 02 is 700 and finds "Back Door", and 03 00 is
  // "Hall".
  answer({kOld10, RecordType::Input}, "30 01 00 03 00 00 00 BC 02 00 00 03 00 00 00 02 00 00 00 00", rows);
  EXPECT_EQ(rows.show("INPUTS", {1, 3, 1}, {"DESCRIPTION"}), "DESCRIPTION='Back Door' 2 Hall");
}

TEST(Replies, TimeZonesAndSoftOnesTakeOnlyTheirOwnDescriptions) {
  const char* names = "98 11 18 00 01 41 1A 00 01 42 2A 00 01 43";
  StoredRows rows;
  for (int zone : {24, 26, 42})
    for (const char* table : {"TIMEZONE", "SOFTTZ"}) rows.store(table, device(zone));
  // The reply names 24, 26 and 42 in both calls. Zones 26 to 41 are the soft ones, so the first
  // call takes 24 and 42 although its range covers 26 as well, and the second takes 26 alone.
  answer({k10, RecordType::TimeZone, UploadDescription, 1, 63}, names, rows);
  answer({k10, RecordType::SoftTimeZone, UploadDescription, 26, 41}, names, rows);
  for (int zone : {24, 26, 42}) {
    EXPECT_EQ(rows.find("TIMEZONE", {1, 3, zone})->isNothing("DESCRIPTION"), zone == 26) << zone;
    EXPECT_EQ(rows.find("SOFTTZ", {1, 3, zone})->isNothing("DESCRIPTION"), zone != 26) << zone;
  }
}

// One reply holds the descriptions and event flags of arming stations and doors alike.
TEST(Replies, StationsAndDoorsShareNumbers) {
  const auto numbers = [](const StoredRows& rows, const char* table) {
    QStringList numbers;
    for (const Row& row : rows.rows(table, {})) numbers << row.text("DEVICENO");
    return numbers.join(' ');
  };
  // Names 1, 16, 17, 64, 65, 80 and 81. Of these 17, 64 and 81 are doors and the others arming
  // stations, and each request takes its own kind.
  const QByteArray names = "98 28 01 00 01 41 10 00 01 41 11 00 01 41 40 00 01 41 41 00 01 41 50 00 01 41 51 00 01 41";
  // None is stored yet. With its name alone, the next change would empty it in the panel.
  StoredRows named;
  // Writes the ranges of the follow-ups out as single numbers, so the test doesn't depend on how
  // they are split.
  const auto fetched = [](const CodecOutcome& outcome) {
    QStringList numbers;
    for (const Command& next : outcome.followUps)
      for (int number = next.first; number <= next.last; ++number) numbers << QString::number(number);
    return numbers.join(' ');
  };
  const auto stations = answer({k10, RecordType::ArmingStation, UploadDescription, 1, 80}, names, named);
  // The last device counts what the reply holds, doors included, so that the next request goes on
  // behind it.
  EXPECT_EQ(stations.lastDevice, 81);
  EXPECT_EQ(fetched(stations), "1 16 65 80");
  EXPECT_EQ(fetched(answer({k10, RecordType::Door, UploadDescription, 17, 128}, names, named)), "17 64 81");
  EXPECT_EQ(numbers(named, "RAS") + numbers(named, "DOOR"), "");

  StoredRows triggered;  // but for door 18
  for (const int station : {16, 79, 80}) triggered.store("RAS", device(station));
  triggered.store("DOOR", device(17));
  // Records of 4 bytes: number, event flag and time. 10 05 2C 01 is station 16 with event 5 and
  // 300 for the time. Number 18 isn't stored and gets no row, since a trigger alone doesn't make a
  // door.
  const auto outcome = answer({k10, RecordType::Door, UploadDoorTrigger, 16, 80},
                              "7D 76 04 10 05 2C 01 11 06 00 00 12 06 00 00 4F 05 00 00 50 07 00 00", triggered);
  EXPECT_EQ(outcome.lastDevice, 80);
  EXPECT_EQ(numbers(triggered, "RAS"), "16 79 80");
  EXPECT_EQ(numbers(triggered, "DOOR"), "17");
  EXPECT_EQ(triggered.show("RAS", {1, 3, 16}, {"DOOREVENTFLAG2", "ACTIVETIME"}), "DOOREVENTFLAG2=5 ACTIVETIME=300");
  EXPECT_EQ(numbers(triggered, "EVNTDSC"), "5 6 7");
}

TEST(Replies, NextStationAfterTheFirstSixteen) {
  // Hex 28 is 40, a number among the doors from 17 to 64, so the last device becomes 64 and those
  // are not asked for one by one. 16 and 70 count as themselves.
  for (const auto& [station, last] : {std::pair("10", 16), {"28", 64}, {"46", 70}}) {
    StoredRows rows;
    const auto outcome = answer({k10, RecordType::ArmingStation, Upload, 1, 80}, QByteArray("32 ") + station, rows);
    EXPECT_EQ(outcome.lastDevice, last);
    EXPECT_EQ(outcome.followUps.size(), 2u);
  }
}

// Read from the keypad, changed by the panel, written back.
TEST(Replies, ReaderRecord) {
  StoredRows rows;
  rows.store("RAS", device(70));
  const auto read = [&](const char* reply) {
    return answer({k10, RecordType::ArmingStation, UploadReader, 70}, reply, rows).statusReplies.value(0);
  };
  const Request write{k10, RecordType::ArmingStation, DownloadReader, 70};
  // The message gives length and bytes of the record, then panel and station as 03 00 46. This
  // same message is later handed back as the fact reader.
  const QByteArray changed = read("16 01 02 03 04 85 06 07 08 09 0A 0B");
  EXPECT_EQ(changed.toHex(' ').toUpper(), "49 0B 01 02 03 04 85 06 07 08 09 0A 0B 03 00 46");
  // The 80 in the fifth byte, 85, marks a changed record. It is cleared on the way out, and three
  // zero bytes go before it: 4 + 3 + 7 bytes make the 0E, or 14, in the length.
  EXPECT_EQ(sent(write, rows, {.reader = changed}),
            "7E 14 15 7C 11 00 16 0E 01 02 03 04 00 00 00 05 06 07 08 09 0A 0B");
  // Without the mark there is nothing to write, and neither is there for station 65 when the
  // record came from 70.
  EXPECT_EQ(sent(write, rows, {.reader = read("16 01 02 03 04 05 06 07 08 09 0A 0B")}), "");
  EXPECT_EQ(sent({k10, RecordType::ArmingStation, DownloadReader, 65}, rows, {.reader = changed}), "");
}

TEST(Replies, DoorsHaveRegions) {
  StoredRows rows;
  QByteArray door = "28 05 00 00 00 FF FF FF 00 1C 00 00 00 07 00 FF";
  const auto outcome = answer({k10, RecordType::Door, Upload, 5, 5}, door, rows);
  // Region 07 gets a row with a made-up name, so that the door doesn't point to nothing. REGIONOUT
  // is empty and makes none, hence a single region.
  EXPECT_EQ(outcome.followUps.size(), 2u);
  EXPECT_EQ(rows.show("DOOR", {1, 3, 5}, {"REGIONIN", "REGIONOUT", "ALARM", "LOWSECURITY"}),
            "REGIONIN=7 REGIONOUT=- ALARM=3 LOWSECURITY=-");
  EXPECT_EQ(rows.rows("REGION", {}).size(), 1u);
  EXPECT_EQ(rows.show("REGION", {1, 3, 7}, {"DESCRIPTION"}), "DESCRIPTION=region 7");

  // A download does the same once the panel has acknowledged it: region 9 of the door gets its row
  // then.
  rows.store("DOOR", device(6, {{"REGIONOUT", 9}}));
  rows.apply(codecFor({k10, RecordType::Door, Download, 6}, rows)->AckReceived().changes);
  EXPECT_EQ(rows.show("REGION", {1, 3, 9}, {"DESCRIPTION"}), "DESCRIPTION=region 9");
}

// The last fields of a lift may be missing, and are then empty; some values leave a field as it is.
TEST(Replies, ShortLift) {
  StoredRows rows;
  const QStringList fields = {"LIFTOVERRIDEGRP", "SECURITYINPUT", "STARTFLOOR", "LIFT_CAR", "LANDING1", "TOTALFLOORS"};
  const Request upload{k10, RecordType::Lift, Upload, 17};
  answer(upload, "29 11 04 05 06 07 00 0B FF FF 01 02 03 04 05 06 07 08 09 0A 0B", rows);
  EXPECT_EQ(rows.show("LIFTS", {1, 3, 17}, fields),
            "LIFTOVERRIDEGRP=4 SECURITYINPUT=6 STARTFLOOR=1 LIFT_CAR=2 LANDING1=3 TOTALFLOORS=11");
  // FF leaves the override group at 4, and 00 leaves the security input at 6. The reply ends after
  // the lift car, so LANDING1 and TOTALFLOORS are emptied rather than kept.
  answer(upload, "29 11 FF 05 00 07 00 0B FF FF 01 02", rows);
  EXPECT_EQ(rows.show("LIFTS", {1, 3, 17}, fields),
            "LIFTOVERRIDEGRP=4 SECURITYINPUT=6 STARTFLOOR=1 LIFT_CAR=2 LANDING1=- TOTALFLOORS=-");
}

// Expander 16 is the panel itself; a controller is called as its expander.
TEST(Replies, ExpanderNames) {
  StoredRows rows;
  rows.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DESCRIPTION", "Mill"}});
  for (const char* table : {"DGP", "CONTRLR"}) rows.store(table, device(2));
  const auto outcome =
      answer({k10, RecordType::Dgp, UploadDescription, 1, 16}, "98 33 02 00 02 4F 6B 03 00 01 41 10 00 02 4E 6F", rows);
  EXPECT_EQ(outcome.lastDevice, 16);
  EXPECT_EQ(rows.show("DROVA", {1, 3}, {"DESCRIPTION"}), "DESCRIPTION=No");
  EXPECT_EQ(rows.show("DGP", {1, 3, 2}, {"DESCRIPTION"}), "DESCRIPTION=Ok");
  EXPECT_EQ(rows.show("CONTRLR", {1, 3, 2}, {"DESCRIPTION"}), "DESCRIPTION=Ok");
  EXPECT_EQ(rows.show("CONTRLR", {1, 3, 3}), "missing");
  EXPECT_EQ(rows.show("DGP", {1, 3, 16}), "missing");
}

TEST(Replies, GroupItems) {
  const auto items = [](const StoredRows& rows, const char* table, int group) {
    QStringList items;
    for (const Row& row : rows.rows(table, {1, 3, group})) items << row.text("SUBDEVNO") + ":" + row.text("TIMEZONE");
    return items.join(' ');
  };
  StoredRows rows;
  rows.store("RAS", device(5));
  for (const int door : {20, 21, 90}) rows.store("DOOR", device(door));
  // These items stand for an older state: 21 is no longer in the reply, 22 gets another time zone,
  // and 90 belongs to the high half of the doors.
  for (const int door : {21, 22, 90}) rows.store("DOORGRPI", device(2, {{"SUBDEVNO", door}, {"TIMEZONE", 9}}));

  // 22 isn't stored here, and its time zone 21 is no door; 90 belongs to the other half.
  const auto outcome = answer({k10, RecordType::DoorGroupLow, Upload, 1, 8}, "7D 13 07 02 16 15 05 01 14 03", rows);
  EXPECT_EQ(outcome.lastDevice, 2);
  EXPECT_EQ(items(rows, "DOORGRPI", 2), "5:1 20:3 22:21 90:9");
  // The reply has no pairs, so the high half of group 2 is empty and 90 goes. The low half stays
  // and is asked for next.
  const auto high = answer({k10, RecordType::DoorGroupHigh, Upload, 1, 8}, "71 02", rows);
  EXPECT_EQ(items(rows, "DOORGRPI", 2), "5:1 20:3 22:21");
  ASSERT_EQ(high.followUps.size(), 1u);
  EXPECT_EQ(high.followUps[0].record, RecordType::DoorGroupLow);

  answer({k10, RecordType::FloorGroup, Upload, 3}, "15 03 01 02 09 05", rows);
  EXPECT_EQ(items(rows, "FLRGRPI", 3), "1:2 9:5");
  EXPECT_EQ(rows.show("FLOOR", {1, 3, 9}, {"DESCRIPTION"}), "DESCRIPTION=floor 9");

  // A group that the panel no longer has goes with its items.
  for (const int group : {3, 4}) rows.store("FLOORGRP", device(group, {{"TAG", true}}));
  rows.apply(codecFor({k10, RecordType::FloorGroup, UploadComplete}, rows)->BuildCommand().changes);
  EXPECT_EQ(rows.show("FLOORGRP", {1, 3, 3}), "missing");
  EXPECT_EQ(items(rows, "FLRGRPI", 3), "");
  EXPECT_EQ(rows.show("FLOORGRP", {1, 3, 4}), "") << "no panel has an empty group";
}

TEST(Replies, TimeZones) {
  StoredRows rows;
  const Request upload{k10, RecordType::TimeZone, Upload, 1, 1};
  rows.store("TIMEZONE", device(1, {{"STARTTIME2", QTime(6, 30)}}));
  // 18 00 is 24:00 and becomes the last second of the day. 18 1E would be 24:30, which is no time,
  // so the stored 06:30 stays. In the days, 01 01 is 1 plus the next byte's lowest bit as 128,
  // together 129.
  answer(upload, "11 01 18 00 18 00 01 01 18 1E 08 00 3E 00", rows);
  EXPECT_EQ(rows.show("TIMEZONE", {1, 3, 1}, {"STARTTIME1", "ENDTIME1", "DAYS1", "STARTTIME2", "ENDTIME2", "DAYS2"}),
            "STARTTIME1=23:59:59.000 ENDTIME1=23:59:59.000 DAYS1=129 STARTTIME2=06:30:00.000 ENDTIME2=08:00:00.000 "
            "DAYS2=62");

  // The zone "Service" always exists, and soft zones stay when an upload is complete.
  rows.store("SOFTTZ", device(30, {{"TAG", true}}));
  rows.apply(codecFor({k10, RecordType::SoftTimeZone, UploadComplete}, rows)->BuildCommand().changes);
  EXPECT_EQ(rows.show("SOFTTZ", {1, 3, 25}, {"DESCRIPTION"}), "DESCRIPTION=Service");
  EXPECT_EQ(rows.show("SOFTTZ", {1, 3, 30}), "");
}

TEST(Replies, AlarmGroupOptionsOfTheArea) {
  StoredRows rows;
  const Row group =
      device(12, {{"AREAV10", 3}, {"AREAGROUPTYPE", 0}, {"AREAFLAGS", 15}, {"ALRMGRPFLAGS", 0}, {"ALTALARMGRP", 1}});
  rows.store("ALRMGRP", group);
  // ALRMGRPFLAGS is 0, yet 0C 00 48 goes out: the four bits of AREAFLAGS, 15, are sent as bits 2,
  // 3, 19 and 22 of the flags.
  EXPECT_EQ(sent({k10, RecordType::AlarmGroup, Download, 12}, rows),
            "34 0F 0C 00 00 03 00 0C 00 48 00 00 00 00 00 00 00 +44:12-12");
  answer({k10, RecordType::AlarmGroup, Upload, 12}, "34 0C 00 00 03 00 0C 00 48", rows);
  EXPECT_EQ(rows.show("ALRMGRP", {1, 3, 12}, {"AREAFLAGS", "ALRMGRPFLAGS"}),
            QString("AREAFLAGS=15 ALRMGRPFLAGS=%1").arg(1 << 2 | 1 << 3 | 1 << 19 | 1 << 22));
  // The same flags with an area group, 00 02, leave AREAFLAGS at 0, because the bits count for the
  // area just when a single one is named.
  answer({k10, RecordType::AlarmGroup, Upload, 12}, "34 0C 00 00 00 02 0C 00 48", rows);
  EXPECT_EQ(rows.show("ALRMGRP", {1, 3, 12}, {"AREAFLAGS", "AREAV10", "AREAGROUPTYPE"}),
            "AREAFLAGS=0 AREAV10=2 AREAGROUPTYPE=1");
}

TEST(Replies, SecurityPassword) {
  StoredRows rows;
  const Request upload{k10, RecordType::SecurityPassword};
  answer(upload, "4A 21 43 00 00 00 04", rows);
  EXPECT_EQ(rows.rows("DROVA", {}).size(), 0u) << "a reply makes no panel";
  rows.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"TAG", true}});
  // Digits are stored with the lower half of a byte first and their count last: 21 43 with 04 is
  // 1234.
  answer(upload, "4A 21 43 00 00 00 04", rows);
  EXPECT_EQ(rows.show("DROVA", {1, 3}, {"SECPASSWD", "TAG"}), "SECPASSWD=1234 TAG=false");

  const Request download{k10, RecordType::SecurityPassword, Download};
  // The last byte tells the control window whether the panel took the password, 01 for yes and 00
  // for no.
  EXPECT_EQ(codecFor(download, rows)->AckReceived().statusReplies.value(0).toHex(), "1f030001");
  EXPECT_EQ(codecFor(download, rows)->NakReceived(3).statusReplies.value(0).toHex(), "1f030000");
  EXPECT_TRUE(codecFor(download, rows)->AckReceived().changes.empty()) << "the stored one was sent";
  EXPECT_TRUE(codecFor({k10, RecordType::SecurityPassword, UploadComplete}, rows)->BuildCommand().changes.empty());
}

// Shunts are asked for one by one, whatever a reply holds; a panel's single record never comes in a block.
TEST(Replies, WhatTheyCover) {
  StoredRows rows;
  // The block holds two records of 8 bytes, and both are stored, but the last device is 1.
  const auto shunts = answer({kV8, RecordType::InputShunt, Upload, 1, 4},
                             "7D 3E 08 01 00 00 00 00 00 00 00 02 00 00 00 00 00 00 00", rows);
  EXPECT_EQ(shunts.lastDevice, 1);
  EXPECT_EQ(rows.rows("INPTSHNT", {}).size(), 2u);
  EXPECT_FALSE(answer({k10, RecordType::Vault}, "7D 41 02 01 00", rows).understood);
  EXPECT_THROW(answer({k10, RecordType::BatteryTest}, "48 07 18 00 3C", rows), std::runtime_error);
  EXPECT_TRUE(rows.rows("BATTST", {}).empty());
}

TEST(Replies, ControllersAreCountedFromTheFirst) {
  StoredRows rows;
  // A record is 1 + 39 + 1 = 41 bytes long, 0x29, and doesn't say whose it is. The first belongs
  // to the controller asked for, 5, and the next to 6.
  const QByteArray record = "07" + QByteArray(78, '0') + "09";
  const auto outcome = answer({k10, RecordType::DoorController, Upload, 5}, "7D 27 29" + record + record, rows);
  EXPECT_EQ(outcome.lastDevice, 5);
  for (const int controller : {5, 6})
    EXPECT_EQ(rows.show("CONTRLR", {1, 3, controller}, {"RELAYCONTROLLER", "STARTINGAREANO"}),
              "RELAYCONTROLLER=7 STARTINGAREANO=9");
  // A finished upload removes no controller.
  EXPECT_TRUE(codecFor({k10, RecordType::DoorController, UploadComplete}, rows)->BuildCommand().changes.empty());
}

// Operands of a controller's macros are told as a kind and a number within it.
TEST(Replies, MacroOperands) {
  StoredRows rows;
  // Ranges of operand numbers by kind. A kind is told by its place in this list, from 0, not by
  // its ID: the one with ID 5 becomes 1.
  rows.store("DRMCLSTI", {{"ID", 1}, {"MINVALUE", 1}, {"MAXVALUE", 16}, {"RANGEUSESCTRL", true}});
  rows.store("DRMCLSTI", {{"ID", 5}, {"MINVALUE", 200}, {"MAXVALUE", 299}, {"RANGEUSESCTRL", false}});
  rows.store("DRMCLSTI", {{"ID", 9}, {"MINVALUE", 1}, {"MAXVALUE", 1}});
  rows.store("CONTRLRM", device(3, {{"SUBDEVICENO", 2}, {"RULE3_EVNTRLY", 7}, {"RULE4_EVNTRLY", 8}}));
  // The master is controller 3, so the row's key is system, panel, controller and macro 2. Number
  // 10 falls in the range of kind 0 and 201 in that of kind 1; rules 3 and 4 keep their stored 7
  // and 8.
  const auto outcome = answer({k10, RecordType::ControllerMacro, Upload, 1, 48, 3},
                              "4C 02 89 00 00 00 08 00 02 00 06 00 09 00 00 00", rows);
  EXPECT_EQ(outcome.lastDevice, 2);
  EXPECT_EQ(rows.show("CONTRLRM", {1, 3, 3, 2},
                      {"FUNCTIONTYP", "RULE5_NOT", "RULE1_EVNTRLY", "RULE1_NUMBER", "RULE2_EVNTRLY", "RULE2_NUMBER",
                       "RULE3_EVNTRLY", "RULE4_EVNTRLY"}),
            "FUNCTIONTYP=9 RULE5_NOT=true RULE1_EVNTRLY=0 RULE1_NUMBER=10 RULE2_EVNTRLY=1 RULE2_NUMBER=201 "
            "RULE3_EVNTRLY=7 RULE4_EVNTRLY=8");
}

// Only operands that are event flags get names.
TEST(Replies, MacroEvents) {
  StoredRows rows;
  answer({kV8, RecordType::MacroLogic, Upload, 7}, "4B 07 5B 0A 0C 00 0D 28 29 2A 2B", rows);
  EXPECT_EQ(rows.show("MCRLOGIC", {1, 3, 7}, {"FUNCTIONTYP", "RULE5_EVNTRLY", "RULE5_NOT"}),
            "FUNCTIONTYP=11 RULE5_EVNTRLY=1 RULE5_NOT=false");
  // The macro has four operands, but the single event flag among them, 41, is the one row made.
  ASSERT_EQ(rows.rows("EVNTDSC", {}).size(), 1u);
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 0x29}, {"DESCRIPTION"}), "DESCRIPTION=Event 41");

  // Zeros are no event flags, so 2D, which is 45, adds one row.
  answer({k10, RecordType::EventFlags}, "50 00 00 2D", rows);
  EXPECT_EQ(rows.rows("EVNTDSC", {}).size(), 2u);
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 45}, {"DESCRIPTION"}), "DESCRIPTION=Event 45");

  // A real name replaces the made-up "Event 45", and the row counts as confirmed.
  const auto names = answer({k10, RecordType::EventFlagName, UploadDescription, 3, 50},
                            "98 99 03 00 01 41 2D 00 04 46 69 72 65", rows);
  EXPECT_EQ(names.lastDevice, 45);
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 45}, {"DESCRIPTION", "TAG"}), "DESCRIPTION=Fire TAG=false");
}

TEST(Replies, ImpossibleDates) {
  StoredRows rows;
  const Request holidays{k10, RecordType::Holiday, Upload, 1, 24};
  // Holiday 3 starts on 31 February. It is stored with 1 January 1900 instead, and the error names
  // it by system, panel and number. Holiday 4 has the years 95 and 90, which are read as 1995 and
  // 2090, so that it ends after its start.
  const auto outcome = answer(holidays, "7D 12 09 03 1F 02 18 00 00 00 01 00 04 05 06 5F 07 06 5A 02 80", rows);
  EXPECT_EQ(outcome.error, "invalid start date in 1.3.3; ");
  EXPECT_EQ(rows.show("HOLIDAY", {1, 3, 3}, {"HOLIDAYDATE"}), "HOLIDAYDATE=1900-01-01");
  EXPECT_EQ(rows.show("HOLIDAY", {1, 3, 4}, {"HOLIDAYDATE", "DATEEND", "RECURRING"}),
            "HOLIDAYDATE=1995-06-05 DATEEND=2090-06-07 RECURRING=true");

  const Request service{k10, RecordType::NextService};
  const auto shown = [&] { return rows.show("SYSOPT", {1, 3}, {"SERVICEDATE", "DESCRIPTION"}); };
  answer(service, "49 05 06 1F 4F 6B", rows);
  EXPECT_EQ(shown(), "SERVICEDATE=2031-06-05 DESCRIPTION=Ok");
  // A day that the month doesn't have gives a remark and leaves the stored date, but the text
  // behind it is taken.
  EXPECT_EQ(answer(service, "49 1F 02 1F 41", rows).remarks, QStringList("'31/2' is not a valid date"));
  EXPECT_EQ(shown(), "SERVICEDATE=2031-06-05 DESCRIPTION=A");
  // A day of 0 changes neither date nor text, and the same holds for a reply that ends before the
  // year.
  answer(service, "49 00 06 1F 42", rows);
  answer(service, "49 01 01", rows);
  EXPECT_EQ(shown(), "SERVICEDATE=2031-06-05 DESCRIPTION=A");
}

TEST(Replies, ASmallRecordThatMakesTheRowOfSystemOptionsGivesItTheDefaults) {
  for (const auto& [type, bytes] : {std::pair(RecordType::AutoReset, "39 05 06"),
                                    {RecordType::CustomRas, "43 4F 6B"},
                                    {RecordType::NextService, "49 05 06 1F 4F 6B"}}) {
    StoredRows rows;
    answer({kV8, type}, bytes, rows);
    EXPECT_EQ(rows.show("SYSOPT", {1, 3}, {"FLAGS", "FILMLOW"}), "FLAGS=552 FILMLOW=800") << bytes;
    // The row now has its own FLAGS. The second reply fills just its own fields and doesn't bring
    // the default 552 back.
    rows.store("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"FLAGS", 1}});
    answer({kV8, type}, bytes, rows);
    EXPECT_EQ(rows.show("SYSOPT", {1, 3}, {"FLAGS"}), "FLAGS=1") << bytes;
  }
}

// Later downloads don't ask about them again.
TEST(Replies, FilledInSettingsThatThePanelHasTakenAreItsOwn) {
  StoredRows rows;
  rows.store("SYSOPT", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}});
  rows.store("COMMPATH", device(2));
  // Acts as if the panel had acknowledged a download of the stored row, and shows whether the row
  // counts as confirmed afterwards.
  const auto tagAfter = [&](RecordType type, const QString& table, const QVariantList& key) {
    rows.apply(codecFor({k10, type, Download, 2}, rows)->AckReceived().changes);
    return rows.show(table, key, {"TAG"});
  };
  // Has to come before the download of the whole options, which sets TAG to false in this same
  // row.
  EXPECT_EQ(tagAfter(RecordType::AutoReset, "SYSOPT", {1, 3}), "TAG=-") << "only a part of the row was sent";
  EXPECT_EQ(tagAfter(RecordType::SystemOptions, "SYSOPT", {1, 3}), "TAG=false");
  EXPECT_EQ(tagAfter(RecordType::CommPath, "COMMPATH", {1, 3, 2}), "TAG=false");
}

TEST(Replies, PanelLink) {
  StoredRows rows;
  const Request relays{kV8, RecordType::PanelLinkRelayMap, Upload, 5, 16};
  // A reply names the first relay and then one event for each: 5 gets 10, 6 gets 11 and 7 gets 12.
  EXPECT_EQ(answer(relays, "1C 05 0A 0B 0C", rows).lastDevice, 7);
  // In a block the record length gives the number of events: 3 less the relay's own byte is two,
  // so 08 covers relays 8 and 9, and 0A covers 10 and 11.
  EXPECT_EQ(answer(relays, "7D 1C 03 08 0D 0E 0A 0F 10", rows).lastDevice, 11);
  QStringList events;
  for (const Row& relay : rows.rows("PLRLYMAP", {})) events << relay.text("DEVICENO") + ':' + relay.text("EVENTNO");
  EXPECT_EQ(events.join(' '), "5:10 6:11 7:12 8:13 9:14 10:15 11:16");
  EXPECT_THROW(answer(relays, "7D 1C 00 08", rows), std::runtime_error);

  // A lamp without an area, and a priority of 0, leave their fields as they are.
  rows.store("RASLEDS", device(2, {{"PANEL1", 3}, {"AREA1", 4}}));
  // The lamps come as pairs of panel and area. 07 00 has no area, so even its panel is ignored; 08
  // 09 fills the second pair.
  answer({kV8, RecordType::RasLeds, Upload, 2}, "4E 02 07 00 08 09", rows);
  EXPECT_EQ(rows.show("RASLEDS", {1, 3, 2}, {"PANEL1", "AREA1", "PANEL2", "AREA2"}),
            "PANEL1=3 AREA1=4 PANEL2=8 AREA2=9");
  rows.store("PANELLNK", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"RPTPRIORITY3", 9}, {"COMMONAREA", 5}});
  const QByteArray link = "1A 00 00 00 00 00 00 00 01" + QByteArray(94, '0');
  EXPECT_TRUE(answer({kV8, RecordType::PanelLink}, link, rows).understood);
  // Two hex digits less are one byte less, and the record is then not understood as a whole.
  EXPECT_FALSE(answer({kV8, RecordType::PanelLink}, link.chopped(2), rows).understood);
  EXPECT_EQ(rows.show("PANELLNK", {1, 3}, {"RPTPRIORITY3", "RPTPRIORITY4", "COMMONAREA"}),
            "RPTPRIORITY3=9 RPTPRIORITY4=0 COMMONAREA=-");
}

// A stored key stays; a panel without a record gets an empty one.
TEST(Replies, IpConfiguration) {
  StoredRows rows;
  const QByteArray reply = "80" + QByteArray(64, '0') + "00 80" + QByteArray(42, '7');
  const auto shown = [&] { return rows.show("IPCFG", {1, 3}, {"ETHERNET_TIMEOUT", "MINS"}); };
  const auto key = [&] { return rows.find("IPCFG", {1, 3})->bytes("ENCRYPTION_KEY"); };
  answer({kV8, RecordType::IpConfiguration}, reply, rows);
  EXPECT_EQ(shown(), "ETHERNET_TIMEOUT=0 MINS=false");
  EXPECT_EQ(key(), QByteArray(16, '\0'));
  rows.store("IPCFG", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"ENCRYPTION_KEY", QByteArray("sixteen bytes ..")}});
  // Replaces a copy, so that reply stays as it was. With its space, "00 80" occurs once, and 1E
  // there is a timeout of 30.
  answer({kV8, RecordType::IpConfiguration}, QByteArray(reply).replace("00 80", "1E 80"), rows);
  EXPECT_EQ(shown(), "ETHERNET_TIMEOUT=30 MINS=true");
  EXPECT_EQ(key(), "sixteen bytes ..");
}

TEST(Replies, AreaGroups) {
  StoredRows rows;
  for (const int area : {2, 9, 100}) rows.store("AREAGROUPAREAS", device(3, {{"AREANO", area}, {"ARM", true}}));
  // 13 bytes with one bit for each area: 01 01 are areas 1 and 9, and FC in the last byte starts
  // at area 99.
  const QByteArray members = "01 01" + QByteArray(20, '0') + "FC", none(26, '0');
  const auto shown = [&] {
    QStringList areas;
    for (const Row& area : rows.rows("AREAGROUPAREAS", {1, 3, 3}))
      areas << area.text("AREANO") + (area.boolean("ARM") ? "+" : "-");
    return areas.join(' ');
  };
  const Request groups{k10, RecordType::AreaGroup, Upload, 1, 255};
  // The first set of bits says who belongs to the group, the next who is armed: area 1 alone. Area
  // 2 goes, 9 loses its ARM, and 99 joins. Bits above 99 are ignored, so the stored 100 stays.
  EXPECT_EQ(answer(groups, "70 03" + members + "01" + none, rows).lastDevice, 3);
  EXPECT_EQ(shown(), "1+ 9- 99- 100+") << "higher areas are the suite's alone";
  EXPECT_EQ(answer(groups, "70 03" + none + none + none + none + none, rows).lastDevice, 3);
  EXPECT_EQ(shown(), "100+");
  EXPECT_EQ(rows.show("AREAGROUP", {1, 3, 3}, {"TAG"}), "TAG=false");
}

TEST(Replies, AutomationZones) {
  StoredRows rows;
  const Request status{k10, RecordType::AutomationZone, Status, 1, 100};
  // The block has zones 5 and 6, but 6 is all zeros: it isn't told and doesn't count as the last
  // device. The outcome is therefore the same as that of the single reply.
  for (const char* reply : {"0C 05 1E 00 FF 00 03", "7D 0C 06 05 1E 00 FF 00 03 06 00 00 00 00 00"}) {
    const auto outcome = answer(status, reply, rows);
    ASSERT_EQ(outcome.statusReplies.size(), 1);
    EXPECT_EQ(outcome.statusReplies[0].toHex(), "47030005001e00ff0003");
    EXPECT_EQ(outcome.lastDevice, 5);
  }
  EXPECT_THROW(answer(status, "7D 0C 06", rows), std::runtime_error);
}

TEST(Replies, CommDevices) {
  StoredRows rows;
  const Request upload{k10, RecordType::CommDevice, Upload, 2, 4};
  const auto type = [&](int device) { return rows.show("COMMDEVICE", {1, 3, device}, {"EXPANDERTYPE", "TAG"}); };

  // A count of 5 and the digits 21 43 05 with the lower half first make 12345. Then come the texts
  // with their lengths, "net", an empty one and "ab", and the authentication.
  const QByteArray sim = "05 21 43 05 03 6E 65 74 00 02 61 62 01";
  const auto first = answer(upload, "37 02 06 01" + sim, rows);
  ASSERT_EQ(first.followUps.size(), 1u);
  // A last device below the first, 2 to 1, asks for the second card of device 2. codecFor() passes
  // such a range on, since it replaces just a negative last.
  EXPECT_EQ(std::pair(first.followUps[0].first, first.followUps[0].last), std::pair(2, 1));
  EXPECT_TRUE(answer({k10, RecordType::CommDevice, Upload, 2, 1}, "37 02 06 02" + sim, rows).followUps.empty());
  EXPECT_EQ(type(2), "EXPANDERTYPE=4 TAG=false");
  // The second card has the same fields with a "2" behind their names.
  for (const char* card : {"", "2"}) {
    QStringList fields;
    for (const char* field : {"SIM_PIN", "SIM_APN", "SIM_APN_USERNAME", "SIM_APN_PASSWORD", "SIM_APN_AUTHENTICATION"})
      fields << QString(field) + card;
    QStringList values;
    for (const QString& field : fields) values << rows.find("COMMDEVICE", {1, 3, 2})->text(field);
    EXPECT_EQ(values.join(' '), "12345 net  ab 1") << card;
  }

  EXPECT_TRUE(answer({k10, RecordType::CommDevice, Upload, 2, 1}, "37 02 06 01" + sim, rows).followUps.empty())
      << "a panel that has one card only would be asked for the second without end";

  // The last slot takes no mobile module; device 0 is none.
  EXPECT_EQ(answer(upload, "37 04 06 01" + sim, rows).remarks.size(), 1);
  EXPECT_EQ(type(4), "EXPANDERTYPE=0 TAG=true");
  EXPECT_TRUE(answer(upload, "37 00 03", rows).changes.empty());

  // What is no longer reported is empty, and keeps its settings.
  rows.store("COMMDEVICE", device(3, {{"EXPANDERTYPE", 2}, {"BAUDRATE", 5}, {"TAG", true}}));
  rows.apply(codecFor({k10, RecordType::CommDevice, UploadComplete}, rows)->BuildCommand().changes);
  EXPECT_EQ(rows.show("COMMDEVICE", {1, 3, 3}, {"EXPANDERTYPE", "BAUDRATE"}), "EXPANDERTYPE=0 BAUDRATE=5");
  EXPECT_EQ(type(2), "EXPANDERTYPE=4 TAG=false");
}

// A panel gets "?" for a letter that it can't hold, and sends that back.
TEST(Replies, TextsThatThePanelHasOnlyInPartStay) {
  const QString town = "Łódź";
  // "?ód?" in Latin-1: the panel holds ó as F3, but neither Ł nor ź.
  const QByteArray asHeld = "3F F3 64 3F";
  // Fills the text with zero bytes to the field's fixed length; a byte takes two digits, and four
  // bytes are already there.
  const auto padded = [&](int bytes) { return asHeld + QByteArray(2 * (bytes - 4), '0'); };
  const struct {
    Request request;
    QString table, field;
    QByteArray reply;
  } cases[] = {
      {{k10, RecordType::RelayMap}, "RELAYMAP", "DESCRIPTION", "98 3B 02 00 04" + asHeld},
      {{kOld10, RecordType::TextWord}, "TXTWRD", "DESCRIPTION", "38 02 00" + padded(16)},
      {{k10, RecordType::CommPath}, "COMMPATH", "USERNAME", "40 05 02" + padded(46)},
      {{k10, RecordType::CommDevice}, "COMMDEVICE", "WIFINETWORKNAME", "37 02 05" + QByteArray(56, '0') + padded(96)},
      {{k10, RecordType::CommDevice}, "COMMDEVICE", "SIM_APN", "37 02 06 01 00 04" + asHeld},
  };
  for (const auto& [request, table, field, reply] : cases)
    for (const QString& before : {town, QString("Other")}) {
      // When the stored text would look like the reply in the panel, it is the fuller one and
      // stays. "Other" would not, so the reply replaces it, question marks included.
      StoredRows rows;
      rows.store(table, device(2, {{field, before}}));
      answer(request, reply, rows);
      EXPECT_EQ(rows.find(table, {1, 3, 2})->text(field), before == town ? town : QString("?ód?")) << reply.data();
    }
}

TEST(Replies, KeysOfCommPaths) {
  StoredRows rows;
  const Request upload{k10, RecordType::CommPath, Upload, 3, 3};
  const auto shown = [&] {
    const Row path = rows.find("COMMPATH", {1, 3, 3}).value();
    return QString("%1 %2 %3")
        .arg(path.bytes("ENCRYPTION_KEY").size())
        .arg(path.text("KEYLENGTH"), path.text("ENCRYPTIONTYPE"));
  };
  // 32 digits are a key of 16 bytes, which is KEYLENGTH 0; the 64 digits below are 32 bytes and
  // KEYLENGTH 1. The byte behind the key is the type.
  answer(upload, "40 03 03" + QByteArray(32, '1') + "07", rows);
  EXPECT_EQ(shown(), "16 0 7");
  answer(upload, "40 03 03" + QByteArray(64, '1') + "08", rows);
  EXPECT_EQ(shown(), "32 1 8");
  // 25 bytes fit neither length, so key, length and type stay as they were.
  answer(upload, "40 03 03" + QByteArray(50, '2'), rows);
  EXPECT_EQ(shown(), "32 1 8");
}

}  // namespace
