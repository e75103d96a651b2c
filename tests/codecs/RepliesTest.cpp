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
    for (const QByteArray& one : QByteArray(wanted.told).split(',')) told << QByteArray::fromHex(one);
    EXPECT_EQ(outcome.statusReplies, told) << wanted.reply << " told " << outcome.statusReplies.value(0).toHex().data();
    EXPECT_TRUE(outcome.understood);
    EXPECT_EQ(outcome.lastDevice, wanted.last) << wanted.reply;
  }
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
  memcpy(&days, told.data() + 3, sizeof days);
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
  CodecOutcome outcome = answer(upload, "7D 30 13 " + one + " 05" + one.mid(2), rows);
  EXPECT_EQ(outcome.lastDevice, 5);
  EXPECT_EQ(types(), "030388");
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 13}, {"DESCRIPTION"}), "DESCRIPTION=Event Flag 13 Access Alarm");
  EXPECT_EQ(rows.show("EVNTDSC", {1, 3, 7}, {"DESCRIPTION"}), "DESCRIPTION=Event 7");

  const Request rest{k10, RecordType::Input, Upload, 6, 300};
  rows.apply(codecFor(rest, rows)->refused(RC_CommandFailed).changes);
  EXPECT_EQ(types(), "030388");
  rows.apply(codecFor(rest, rows)->refused(RC_NoData).changes);
  EXPECT_EQ(types(), "030300");
  rows.store("INPUTS", device(9, {{"TYPEDESC", 8}}));
  rows.apply(codecFor(rest, rows)->acknowledged().changes);
  EXPECT_EQ(types(), "030300");

  EXPECT_THROW(answer(upload, "30 F1 03" + one.mid(5), rows), std::runtime_error);
}

TEST(Replies, InputsActOnAreasOrAlarmGroups) {
  StoredRows rows;
  rows.store("INPUTS", device(1, {{"AREAV10", 7}, {"AREAGROUPTYPE", 0}}));
  const QStringList fields = {"ALARMGROUP", "AREAV10", "AREAGROUPTYPE"};
  const Request input{k10, RecordType::Input};
  answer(input, "30 01 00 09 04 00", rows);
  EXPECT_EQ(rows.show("INPUTS", {1, 3, 1}, fields), "ALARMGROUP=5 AREAV10=7 AREAGROUPTYPE=0");
  EXPECT_TRUE(sent({k10, RecordType::Input, Download}, rows).startsWith("30 16 01 00 09 04 00 "));
  answer(input, "30 01 00 03 00 03", rows);
  EXPECT_EQ(rows.show("INPUTS", {1, 3, 1}, fields), "ALARMGROUP=0 AREAV10=3 AREAGROUPTYPE=1");
}

TEST(Replies, InputWords) {
  StoredRows rows;
  rows.store("BASEWRD", {{"DEVICENO", 700}, {"DESCRIPTION", "Back Door"}});
  rows.store("BASEWRD", {{"DEVICENO", 3}, {"DESCRIPTION", "Hall"}});
  answer({kOld10, RecordType::Input}, "30 01 00 03 00 00 00 BC 02 00 00 03 00 00 00 02 00 00 00 00", rows);
  EXPECT_EQ(rows.show("INPUTS", {1, 3, 1}, {"DESCRIPTION"}), "DESCRIPTION='Back Door' 2 Hall");
}

// One reply holds the descriptions and event flags of arming stations and doors alike.
TEST(Replies, StationsAndDoorsShareNumbers) {
  const auto numbers = [](const StoredRows& rows, const char* table) {
    QStringList numbers;
    for (const Row& row : rows.rows(table, {})) numbers << row.text("DEVICENO");
    return numbers.join(' ');
  };
  const QByteArray names = "98 28 01 00 01 41 10 00 01 41 11 00 01 41 40 00 01 41 41 00 01 41 50 00 01 41 51 00 01 41";
  StoredRows named;
  EXPECT_EQ(answer({k10, RecordType::ArmingStation, UploadDescription, 1, 80}, names, named).lastDevice, 81);
  EXPECT_EQ(numbers(named, "RAS"), "1 16 65 80");
  answer({k10, RecordType::Door, UploadDescription, 17, 128}, names, named);
  EXPECT_EQ(numbers(named, "DOOR"), "17 64 81");

  StoredRows triggered;
  const auto outcome = answer({k10, RecordType::Door, UploadDoorTrigger, 16, 80},
                              "7D 76 04 10 05 2C 01 11 06 00 00 4F 05 00 00 50 07 00 00", triggered);
  EXPECT_EQ(outcome.lastDevice, 80);
  EXPECT_EQ(numbers(triggered, "RAS"), "16 79 80");
  EXPECT_EQ(numbers(triggered, "DOOR"), "17");
  EXPECT_EQ(triggered.show("RAS", {1, 3, 16}, {"DOOREVENTFLAG2", "ACTIVETIME"}), "DOOREVENTFLAG2=5 ACTIVETIME=300");
  EXPECT_EQ(numbers(triggered, "EVNTDSC"), "5 6 7");
}

TEST(Replies, NextStationAfterTheFirstSixteen) {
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
  const QByteArray changed = read("16 01 02 03 04 85 06 07 08 09 0A 0B");
  EXPECT_EQ(changed.toHex(' ').toUpper(), "49 0B 01 02 03 04 85 06 07 08 09 0A 0B 03 00 46");
  EXPECT_EQ(sent(write, rows, {.reader = changed}),
            "7E 14 15 7C 11 00 16 0E 01 02 03 04 00 00 00 05 06 07 08 09 0A 0B");
  EXPECT_EQ(sent(write, rows, {.reader = read("16 01 02 03 04 05 06 07 08 09 0A 0B")}), "");
  EXPECT_EQ(sent({k10, RecordType::ArmingStation, DownloadReader, 65}, rows, {.reader = changed}), "");
}

TEST(Replies, DoorsHaveRegions) {
  StoredRows rows;
  QByteArray door = "28 05 00 00 00 FF FF FF 00 1C 00 00 00 07 00 FF";
  const auto outcome = answer({k10, RecordType::Door, Upload, 5, 5}, door, rows);
  EXPECT_EQ(outcome.followUps.size(), 2u);
  EXPECT_EQ(rows.show("DOOR", {1, 3, 5}, {"REGIONIN", "REGIONOUT", "ALARM", "LOWSECURITY"}),
            "REGIONIN=7 REGIONOUT=- ALARM=3 LOWSECURITY=-");
  EXPECT_EQ(rows.rows("REGION", {}).size(), 1u);
  EXPECT_EQ(rows.show("REGION", {1, 3, 7}, {"DESCRIPTION"}), "DESCRIPTION=region 7");

  rows.store("DOOR", device(6, {{"REGIONOUT", 9}}));
  rows.apply(codecFor({k10, RecordType::Door, Download, 6}, rows)->acknowledged().changes);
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
  answer(upload, "29 11 FF 05 00 07 00 0B FF FF 01 02", rows);
  EXPECT_EQ(rows.show("LIFTS", {1, 3, 17}, fields),
            "LIFTOVERRIDEGRP=4 SECURITYINPUT=6 STARTFLOOR=1 LIFT_CAR=2 LANDING1=- TOTALFLOORS=-");
}

// Expander 16 is the panel itself; a controller is called as its expander.
TEST(Replies, ExpanderNames) {
  StoredRows rows;
  rows.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DESCRIPTION", "Mill"}});
  rows.store("CONTRLR", device(2));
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
  for (const int door : {21, 22, 90}) rows.store("DOORGRPI", device(2, {{"SUBDEVNO", door}, {"TIMEZONE", 9}}));

  // 22 doesn't exist any more; 90 belongs to the other half.
  const auto outcome = answer({k10, RecordType::DoorGroupLow, Upload, 1, 8}, "7D 13 07 02 05 01 14 03 16 04", rows);
  EXPECT_EQ(outcome.lastDevice, 2);
  EXPECT_EQ(items(rows, "DOORGRPI", 2), "5:1 20:3 90:9");
  const auto high = answer({k10, RecordType::DoorGroupHigh, Upload, 1, 8}, "71 02", rows);
  EXPECT_EQ(items(rows, "DOORGRPI", 2), "5:1 20:3");
  ASSERT_EQ(high.followUps.size(), 1u);
  EXPECT_EQ(high.followUps[0].record, RecordType::DoorGroupLow);

  answer({k10, RecordType::FloorGroup, Upload, 3}, "15 03 01 02 09 05", rows);
  EXPECT_EQ(items(rows, "FLRGRPI", 3), "1:2 9:5");
  EXPECT_EQ(rows.show("FLOOR", {1, 3, 9}, {"DESCRIPTION"}), "DESCRIPTION=floor 9");

  // A group that the panel no longer has goes with its items.
  rows.store("FLOORGRP", device(3, {{"TAG", true}}));
  rows.apply(codecFor({k10, RecordType::FloorGroup, UploadComplete}, rows)->build().changes);
  EXPECT_EQ(rows.show("FLOORGRP", {1, 3, 3}), "missing");
  EXPECT_EQ(items(rows, "FLRGRPI", 3), "");
}

TEST(Replies, TimeZones) {
  StoredRows rows;
  const Request upload{k10, RecordType::TimeZone, Upload, 1, 1};
  rows.store("TIMEZONE", device(1, {{"STARTTIME2", QTime(6, 30)}}));
  answer(upload, "11 01 18 00 18 00 01 01 18 1E 08 00 3E 00", rows);
  EXPECT_EQ(rows.show("TIMEZONE", {1, 3, 1}, {"STARTTIME1", "ENDTIME1", "DAYS1", "STARTTIME2", "ENDTIME2", "DAYS2"}),
            "STARTTIME1=23:59:59.000 ENDTIME1=23:59:59.000 DAYS1=129 STARTTIME2=06:30:00.000 ENDTIME2=08:00:00.000 "
            "DAYS2=62");

  // The zone "Service" always exists, and soft zones stay when an upload is complete.
  rows.store("SOFTTZ", device(30, {{"TAG", true}}));
  rows.apply(codecFor({k10, RecordType::SoftTimeZone, UploadComplete}, rows)->build().changes);
  EXPECT_EQ(rows.show("SOFTTZ", {1, 3, 25}, {"DESCRIPTION"}), "DESCRIPTION=Service");
  EXPECT_EQ(rows.show("SOFTTZ", {1, 3, 30}), "");
}

TEST(Replies, AlarmGroupOptionsOfTheArea) {
  StoredRows rows;
  const Row group =
      device(12, {{"AREAV10", 3}, {"AREAGROUPTYPE", 0}, {"AREAFLAGS", 15}, {"ALRMGRPFLAGS", 0}, {"ALTALARMGRP", 1}});
  rows.store("ALRMGRP", group);
  EXPECT_EQ(sent({k10, RecordType::AlarmGroup, Download, 12}, rows),
            "34 0F 0C 00 00 03 00 0C 00 48 00 00 00 00 00 00 00 +44:12-12");
  answer({k10, RecordType::AlarmGroup, Upload, 12}, "34 0C 00 00 03 00 0C 00 48", rows);
  EXPECT_EQ(rows.show("ALRMGRP", {1, 3, 12}, {"AREAFLAGS", "ALRMGRPFLAGS"}),
            QString("AREAFLAGS=15 ALRMGRPFLAGS=%1").arg(1 << 2 | 1 << 3 | 1 << 19 | 1 << 22));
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
  answer(upload, "4A 21 43 00 00 00 04", rows);
  EXPECT_EQ(rows.show("DROVA", {1, 3}, {"SECPASSWD", "TAG"}), "SECPASSWD=1234 TAG=false");

  const Request download{k10, RecordType::SecurityPassword, Download};
  EXPECT_EQ(codecFor(download, rows)->acknowledged().statusReplies.value(0).toHex(), "1f030001");
  EXPECT_EQ(codecFor(download, rows)->refused(3).statusReplies.value(0).toHex(), "1f030000");
  EXPECT_TRUE(codecFor({k10, RecordType::SecurityPassword, UploadComplete}, rows)->build().changes.empty());
}

// Shunts are asked for one by one, whatever a reply holds; a panel's single record never comes in a block.
TEST(Replies, WhatTheyCover) {
  StoredRows rows;
  const auto shunts = answer({kV8, RecordType::InputShunt, Upload, 1, 4},
                             "7D 3E 08 01 00 00 00 00 00 00 00 02 00 00 00 00 00 00 00", rows);
  EXPECT_EQ(shunts.lastDevice, 1);
  EXPECT_EQ(rows.rows("INPTSHNT", {}).size(), 2u);
  EXPECT_FALSE(answer({k10, RecordType::Vault}, "7D 41 02 01 00", rows).understood);
  EXPECT_THROW(answer({k10, RecordType::BatteryTest}, "48 07 18 00 3C", rows), std::runtime_error);
  EXPECT_TRUE(rows.rows("BATTST", {}).empty());
}

}  // namespace
