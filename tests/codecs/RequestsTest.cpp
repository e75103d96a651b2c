#include "CodecTest.h"
#include "core/records/UnseenRecords.h"

namespace {

using enum RequestType;

TEST(Requests, GoAsPanelsExpectThem) {
  struct Case {
    Request request;
    const char* wire;
  };
  const Case cases[] = {
      {{k10, RecordType::Area, Upload, 1, 99}, "25 03 31 01 63"},
      {{k10, RecordType::Area, Upload, 1, 300}, "range"},
      {{k10, RecordType::Area, Status, 1, 16}, "60 02 01 10"},
      {{k10, RecordType::Area, Delete, 4}, "31 01 04 +45:4-4"},
      {{kOld10, RecordType::Area, Delete, 4}, "31 01 04"},
      {{k10, RecordType::Area, Arm, 5}, "02 02 06 05"},
      {{k10, RecordType::Area, Disarm, 5}, "02 02 05 05"},
      {{k10, RecordType::Area, Download, 5}, ""},
      {{k10, RecordType::Area, UploadDescription, 1, 99}, "25 06 98 31 01 00 63 00"},
      {{k10, RecordType::Area, DownloadDescription, 5}, ""},
      {{k10, RecordType::Area, DeleteDescription, 2}, "98 03 31 02 00"},
      {{k10, RecordType::Area, Open, 2}, ""},

      {{k10, RecordType::Input, Upload, 1, 2000}, "25 05 30 01 00 D0 07"},
      {{k10, RecordType::Input, Status, 1, 300}, "09 04 01 00 2C 01"},
      {{kV8, RecordType::Input, Delete, 256}, "30 02 00 01"},
      {{k10, RecordType::Input, Isolate, 9}, "02 03 03 09 00"},
      {{k10, RecordType::Input, Deisolate, 9}, "02 03 04 09 00"},
      {{k10, RecordType::Input, Reset, 9}, "02 03 01 09 00"},
      {{k10, RecordType::Input, ResetAcknowledge, 9}, "02 03 02 09 00"},

      {{k10, RecordType::ArmingStation, Status, 65, 80}, "62 02 41 50"},
      {{k10, RecordType::ArmingStation, Delete, 2}, "32 01 02 +45:2-2 +49:2-2"},
      {{k10, RecordType::ArmingStation, Isolate, 2}, "07 02 04 02"},
      {{k10, RecordType::ArmingStation, Deisolate, 2}, "07 02 05 02"},
      {{k10, RecordType::ArmingStation, Open, 2}, "04 02 04 02"},
      {{k10, RecordType::ArmingStation, UploadDescription, 1, 80}, "25 06 98 28 01 00 50 00"},
      {{k10, RecordType::ArmingStation, UploadDoorTrigger, 1, 80}, "25 03 76 01 50"},
      {{k10, RecordType::ArmingStation, DeleteDoorTrigger, 7}, "76 01 07"},
      {{k10, RecordType::ArmingStation, UploadReader, 70}, "7E 07 15 7C 04 00 25 01 16"},
      {{k10, RecordType::ArmingStation, UploadReaderFollowup, 16}, "7E 07 0F 7C 04 00 25 01 16"},
      {{k10, RecordType::ArmingStation, DownloadReader, 16}, ""},

      {{kV8, RecordType::InputShunt, Upload, 1, 4}, "25 03 3E 01 04"},
      {{k10, RecordType::AutoAccessSecure, Delete, 4}, "3C 01 04"},

      {{kV8, RecordType::SoftTimeZone, Upload, 26, 41}, "25 02 3F 01"},
      {{k10, RecordType::SoftTimeZone, Upload, 26, 41}, "25 03 3F 1A 29"},
      {{kV8, RecordType::SoftTimeZone, Upload, 24, 41}, "range"},
      {{k10, RecordType::SoftTimeZone, Delete, 0}, "3F 01 00 +45:26-41"},
      {{k10, RecordType::SoftTimeZone, Delete, 30}, "3F 01 1E +45:30-30"},
      {{kV8, RecordType::SoftTimeZone, Delete, 30}, "3F 01 05"},
      {{k10, RecordType::SoftTimeZone, UploadDescription, 26, 41}, "25 06 98 11 1A 00 29 00"},

      {{k10, RecordType::UserCategory, Upload, 1, 8}, "+43:1-8"},
      {{k10, RecordType::UserCategory, Download, 2}, "+44:2-2"},
      {{k10, RecordType::UserCategory, Delete, 2}, "+45:2-2"},
      {{k10, RecordType::UserCategory, Status, 2}, ""},
      {{k10, RecordType::UserCategory, UploadDescription, 1, 8}, "25 06 98 3A 01 00 08 00"},
      {{kV8, RecordType::UserCategory, Upload, 1, 8}, "25 03 3A 01 08"},
      {{kV8, RecordType::UserCategory, Delete, 256}, "range"},

      {{k10, RecordType::Vault, Upload}, "25 01 41"},
      {{k10, RecordType::Vault, Delete}, "41 00"},

      {{k10, RecordType::Door, Upload, 17, 20}, "7E 09 80 7C 06 00 25 03 28 11 14"},
      {{k10, RecordType::Door, Status, 5}, "68 01 05"},
      {{kV8, RecordType::Door, Status, 24}, "7E 07 22 7C 04 00 68 01 18"},
      {{k10, RecordType::Door, Delete, 3}, "28 01 03 +45:3-3 +49:3-3"},
      {{kOld10, RecordType::Door, Delete, 20}, "7E 07 80 7C 04 00 28 01 14"},
      {{k10, RecordType::Door, Delete, 0}, ""},
      {{k10, RecordType::Door, Timed, 18, 30}, "04 03 03 12 1E"},
      {{k10, RecordType::Door, Lock, 18}, "04 02 01 12"},
      {{k10, RecordType::Door, Unlock, 18}, "04 02 02 12"},
      {{k10, RecordType::Door, Open, 18}, "04 02 04 12"},
      {{k10, RecordType::Door, Enable, 18}, "04 02 06 12"},
      {{k10, RecordType::Door, Disable, 18}, "04 02 05 12"},

      {{k10, RecordType::Lift, Upload, 17, 20}, "7E 09 80 7C 06 00 25 03 29 11 14"},
      {{kV8, RecordType::Lift, Upload, 17, 20}, "7E 09 21 7C 06 00 25 03 29 11 14"},
      {{k10, RecordType::Lift, Status, 17, 20}, "7E 08 80 7C 05 00 6C 01 11 14"},
      {{k10, RecordType::Lift, Status, 16, 20}, "range"},
      {{k10, RecordType::Lift, Delete, 22, 22, 2}, "7E 07 81 7C 04 00 29 01 16"},
      {{k10, RecordType::Lift, Access, 5, 5, 18}, "05 03 01 12 05"},
      {{k10, RecordType::Lift, Secure, 5, 5, 18}, "05 03 02 12 05"},

      {{k10, RecordType::Dgp, Upload, 1, 32}, "25 03 33 01 20 +43:16-16"},
      {{k10, RecordType::Dgp, Upload, 1, 31}, "25 03 33 01 1F"},
      {{k10, RecordType::Dgp, Delete, 4}, "33 01 04 +45:4-4 +50:16-16"},
      {{kOld10, RecordType::Dgp, Delete, 4}, "33 01 04"},
      {{k10, RecordType::Dgp, BatteryTest, 2, 10}, "07 03 03 02 0A"},
      {{k10, RecordType::Dgp, Status, 1, 15}, "64 02 01 0F"},

      {{k10, RecordType::DoorGroup, Upload, 1, 32}, "+13/0:1-32 +66/0:1-32 +4:0-0"},
      {{kV8, RecordType::DoorGroup, Upload, 1, 32}, "+13/0:1-32 +4:0-0"},
      {{k10, RecordType::DoorGroup, Delete, 2}, "+13/3:2-2 +66/3:2-2 +13/45:2-2"},
      {{k10, RecordType::DoorGroup, Download, 2}, ""},
      {{k10, RecordType::DoorGroupHigh, Upload, 1, 32}, "25 03 71 01 20"},
      {{k10, RecordType::DoorGroupLow, Delete, 2}, "13 01 02"},
      {{k10, RecordType::DoorGroupLow, UploadDescription, 1, 2}, "25 06 98 13 01 00 02 00"},
      {{k10, RecordType::FloorGroup, Delete, 2}, "15 01 02 +45:2-2"},

      {{k10, RecordType::TimeZone, Delete, 5}, "11 01 05 +45:5-5 +45:5-5"},
      {{k10, RecordType::TimeZone, Delete, 0}, "11 01 00 +45:0-0 +45:1-24 +45:42-63"},
      {{kV8, RecordType::TimeZone, Delete, 5}, "11 01 05"},

      {{k10, RecordType::AlarmGroup, Upload, 1, 10}, ""},
      {{kV8, RecordType::AlarmGroup, Upload, 1, 20}, "range"},
      {{kV8, RecordType::AlarmGroup, Upload, 11, 20}, "25 03 34 01 0A"},
      {{k10, RecordType::AlarmGroup, Delete, 7}, ""},
      {{kV8, RecordType::AlarmGroup, Delete, 0}, "34 01 00"},

      {{kV8, RecordType::RelayMap, Upload, 1, 300}, "range"},
      {{k10, RecordType::RelayMap, Upload, 1, 300}, "25 05 3B 01 00 2C 01"},
      {{kV8, RecordType::RelayMap, Status, 1, 16}, "66 04 01 00 10 00"},
      {{kV8, RecordType::RelayMap, Set, 12}, "03 02 02 0C"},
      {{k10, RecordType::RelayMap, Reset, 12}, "03 03 01 0C 00"},
      {{k10, RecordType::RelayMap, Timed, 12, 30}, "03 04 03 0C 00 1E"},
      {{kV8, RecordType::RelayMap, Delete, 256}, "range"},

      {{k10, RecordType::Drovanteer, Status, 16}, "64 02 10 10"},
      {{k10, RecordType::Drovanteer, Isolate, 16}, "07 02 01 10"},
      {{k10, RecordType::Drovanteer, BatteryTest, 16, 5}, "07 03 03 10 05"},
      {{k10, RecordType::Drovanteer, Upload, 1}, ""},
      {{k10, RecordType::Drovanteer, Delete, 1}, ""},

      {{k10, RecordType::SecurityPassword, Upload}, "25 01 4A"},
      {{k10, RecordType::SecurityPassword, Delete}, "4A 00"},
      {{k10, RecordType::Time, Upload}, "25 01 18"},
      {{k10, RecordType::Time, Download, 0x1234, 0x5678}, ""},

      {{k10, RecordType::Timers, Upload}, "25 01 35"},
      {{k10, RecordType::Timers, Delete}, "35 00"},
      {{k10, RecordType::AlarmPrinter, Delete}, ""},
      {{k10, RecordType::BatteryTest, Delete}, ""},

      {{kV8, RecordType::TextWord, Upload, 900, 999}, "25 03 38 01 64"},
      {{kV8, RecordType::TextWord, Upload, 899, 999}, "25 03 38 00 64"},
      {{kV8, RecordType::TextWord, Upload, 898, 999}, ""},
      {{kOld10, RecordType::TextWord, Upload, 600, 999}, "25 05 38 58 02 E7 03"},
      {{k10, RecordType::TextWord, Upload, 600, 999}, ""},
      {{kV8, RecordType::TextWord, Delete, 650}, ""},
      {{kOld10, RecordType::TextWord, Delete, 650}, "38 02 8A 02"},
      {{kV8, RecordType::TextWord, Delete, 0}, "38 01 00"},

      {{kV8, RecordType::PanelLink, Upload, 1}, "25 02 1A 01"},
      {{kV8, RecordType::PanelLinkEventMap, Upload, 1, 16}, "25 03 1B 01 10"},
      {{kV8, RecordType::PanelLinkEventMap, Upload, 1, 256}, "range"},
      {{kV8, RecordType::PanelLinkEventMap, Delete, 4}, "1B 01 04"},
      {{kV8, RecordType::RasLeds, Delete, 256}, "range"},
      {{kV8, RecordType::PanelLinkRelayMap, Upload, 5, 8}, "25 03 1C 05 08"},
      {{kV8, RecordType::PanelLinkRelayMap, Delete, 5}, "1C 01 05"},

      {{kV8, RecordType::ClockCorrection, Upload, 1}, "25 03 19 01 01"},
      {{kV8, RecordType::ClockCorrection, Delete}, "19 06 00 00 00 00 00 00"},
      {{kV8, RecordType::SecurityPasswordAttempts, Upload}, "25 01 4F"},
      {{kV8, RecordType::SecurityPasswordAttempts, Delete}, "4F 01 FF"},
      {{kV8, RecordType::IpConfiguration, Upload}, "25 01 80"},

      {{k10, RecordType::SystemOptions, Upload}, "25 01 36"},
      {{k10, RecordType::SystemOptions, Delete}, "36 00"},
      {{k10, RecordType::SystemOptions, Download}, ""},
      {{k10, RecordType::AutoReset, Upload}, "25 01 39"},
      {{k10, RecordType::AutoReset, Delete}, ""},
      {{k10, RecordType::CustomRas, Upload}, "25 01 43"},
      {{k10, RecordType::NextService, Upload}, "25 01 49"},
      {{kV8, RecordType::Comms, Upload}, "25 01 37"},
      {{kV8, RecordType::Comms, Delete}, "37 00"},

      {{k10, RecordType::Holiday, Upload, 1, 24}, "25 03 12 01 18"},
      {{k10, RecordType::Holiday, Delete, 3}, "12 01 03 +45:3-3"},
      {{kV8, RecordType::Holiday, Delete, 3}, "12 01 03"},
      {{k10, RecordType::MacroLogic, Upload, 1, 48}, "25 03 4B 01 30"},
      {{kOld10, RecordType::MacroLogic, Delete, 3}, "4B 01 03"},
      {{k10, RecordType::MacroLogic, UploadDescription, 1, 48}, "25 06 98 4B 01 00 30 00"},

      {{k10, RecordType::EventFlags, Upload}, "25 01 50"},
      {{k10, RecordType::EventFlagName, Upload, 1, 50}, "+43:1-50"},
      {{kOld10, RecordType::EventFlagName, Upload, 1, 50}, ""},
      {{k10, RecordType::EventFlagName, UploadDescription, 1, 50}, "25 06 98 99 01 00 32 00"},
      {{k10, RecordType::EventFlagName, Delete, 3}, "+45:3-3"},

      {{k10, RecordType::AreaGroup, Upload, 1, 255}, "25 03 70 01 FF"},
      {{k10, RecordType::AreaGroup, Delete, 3}, "70 01 03 +45:3-3"},
      {{kV8, RecordType::AreaGroup, Upload, 1, 255}, ""},
      {{k10, RecordType::AutomationZone, Upload, 1, 100}, "25 03 75 01 64"},
      {{k10, RecordType::AutomationZone, Status, 1, 100}, "0B 02 01 64"},
      {{k10, RecordType::AutomationZone, Delete, 256}, "range"},
      {{k10, RecordType::AutomationZone, UploadDescription, 1, 9}, "25 06 98 75 01 00 09 00"},
      {{k10, RecordType::AutomationZone, AutomationZoneControl, 4, 4, 0, "3,50,10"}, "0D 06 04 03 7F 00 0A 00"},
      {{k10, RecordType::AutomationZone, AutomationZoneControl, 4, 4, 0, "1,100,"}, "0D 06 04 01 FF 00 00 00"},
      {{k10, RecordType::AutomationZone, AutomationZoneControl, 4, 4, 0, "1,100,70000"}, "0D 06 04 01 FF 00 00 00"},
      {{k10, RecordType::AutomationZone, AutomationZoneControl, 4}, "0D 06 04 00 00 00 00 00"},
      {{k10, RecordType::AutomationZone, AutomationZoneControl, 4, 4, 0, "1,101,"}, "range"},
      {{k10, RecordType::AutomationZone, AutomationZoneControl, 4, 4, 0, "1,100"}, "range"},

      {{k10, RecordType::CommDevice, Upload, 2, 4}, "25 02 37 02"},
      {{k10, RecordType::CommDevice, Upload, 2, 1}, "25 03 37 02 02"},
      {{k10, RecordType::CommDevice, Delete, 3}, "37 01 03"},
      {{k10, RecordType::CommPath, Upload, 3, 2}, "25 04 40 02 03 03"},
      {{k10, RecordType::CommPath, Delete, 3, 3}, "40 02 00 03"},
      {{k10, RecordType::CommPath, UploadCommPathUser, 3, 5}, ""},

      {{k10, RecordType::User, Upload, 1, 1000}, "25 05 1D 01 00 E8 03"},
      {{k10, RecordType::User, Upload, 1, 65536}, "range"},
      {{k10, RecordType::User, Delete, 300}, "1D 02 2C 01"},
      {{k10, RecordType::User, DownloadComplete}, "1D 01 01"},
      {{k10, RecordType::User, Download, 1}, ""},
      {{k10, RecordType::User, VoidUser, 1}, ""},

      {{k10, RecordType::Node, GetNodeType, 0}, "7A 00"},
      {{k10, RecordType::Node, Upload}, ""},
      {{k10, RecordType::DrovanteerVersion, DrovanteerVersion, 0}, "23 00"},
      {{k10, RecordType::AlarmBuffer, RequestType::AlarmBuffer}, "25 01 44"},
      {{k10, RecordType::AccessBuffer, RequestType::AccessBuffer}, "25 01 46"},
      {{k10, RecordType::AlarmBufferRecord, RequestType::AlarmBufferRecord, 1, 300}, "25 05 45 01 00 2C 01"},
      {{k10, RecordType::AccessBufferRecord, RequestType::AccessBufferRecord, 1, 300}, "25 05 47 01 00 2C 01"},

      {{k10, RecordType::ConnectionControl, OpenConnection, 0}, "01 01 01"},
      {{k10, RecordType::ConnectionControl, HangupConnection, 7}, "01 01 04"},
      {{k10, RecordType::ConnectionControl, DrovanteerVersion}, ""},
      {{k10, RecordType::ConnectionControl, Upload}, ""},
  };
  for (const Case& wanted : cases)
    EXPECT_EQ(sent(wanted.request), wanted.wire) << "record type " << int(wanted.request.record);
}

// What the layouts' own cases don't show: routes, follow-ups, values at their limits.
TEST(Requests, Downloads) {
  StoredRows rows;
  rows.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DESCRIPTION", "Mill"}, {"SECPASSWD", "1234"}});
  const auto download = [&](PanelModel model, RecordType type, int number, const PanelFacts& facts = {}) {
    return sent({model, type, Download, number}, rows, facts);
  };

  for (const int door : {5, 17}) rows.store("DOOR", device(door, {{"DOORINPUTNO", 0}, {"ALARMGRP", 1}}));
  EXPECT_TRUE(download(k10, RecordType::Door, 5).startsWith("28 30 05 00 00 00 FF FF FF "));
  EXPECT_TRUE(download(k10, RecordType::Door, 5).endsWith(" +44:5-5 +48:5-5"));
  EXPECT_TRUE(download(k10, RecordType::Door, 17).startsWith("7E 36 80 7C 33 00 28 30 11 "));
  EXPECT_TRUE(download(kV8, RecordType::Door, 17).startsWith("7E 2B 21 7C 28 00 28 25 11 "));
  rows.store("DOOR", device(5, {{"ALARMGRP", 0}}));
  EXPECT_EQ(download(k10, RecordType::Door, 5), "range");

  rows.store("LIFTS", device(21, {{"STARTFLOOR", 0}, {"LASTFLOOR", 12}}));
  EXPECT_TRUE(
      download(k10, RecordType::Lift, 21).startsWith("7E 1A 81 7C 17 00 29 14 15 00 00 00 00 FF 0B FF FF FF FF "));

  rows.store("DGP", device(16, {{"DGPTYP", 1}}));
  EXPECT_EQ(download(k10, RecordType::Dgp, 16), "98 08 33 10 00 04 4D 69 6C 6C");
  EXPECT_EQ(download(kOld10, RecordType::Dgp, 16), "33 02 10 01");
  EXPECT_EQ(sent({k10, RecordType::Dgp, DownloadPanelDescription, 16}, rows), "98 08 33 10 00 04 4D 69 6C 6C");

  rows.store("AREA", device(2, {{"DESCRIPTION", QString(40, 'x')}}));
  EXPECT_TRUE(sent({k10, RecordType::Area, DownloadDescription, 2}, rows).startsWith("98 22 31 02 00 1E 78 78 "));
  rows.store("AREA", device(2, {{"EXITTIME", 256}}));
  EXPECT_EQ(download(k10, RecordType::Area, 2), "range");

  rows.store("RAS", device(2, {{"AREAGROUP", 0}, {"MENUALARMGROUP", 1}, {"DOOREVENTFLAG2", 7}, {"ACTIVETIME", 300}}));
  EXPECT_TRUE(download(kV8, RecordType::ArmingStation, 2).startsWith("32 08 02 00 00 "));
  EXPECT_EQ(sent({k10, RecordType::ArmingStation, DownloadDoorTrigger, 2}, rows), "76 04 02 07 2C 01");

  // Firmware that holds fewer time zones refuses the others, as far as is known.
  for (const int zone : {24, 30, 42}) rows.store("TIMEZONE", device(zone));
  const auto sentZones = [&](const PanelFacts& facts) {
    QString zones;
    for (const int zone : {24, 30, 42}) {
      const CodecRequest request = codecFor({k10, RecordType::TimeZone, Download, zone}, rows, facts)->BuildCommand();
      EXPECT_EQ(request.remarks.size(), request.payload.isEmpty() ? 1 : 0) << "the operator is told";
      zones += request.payload.isEmpty() ? '-' : '+';
    }
    return zones;
  };
  EXPECT_EQ(sentZones({}), "+++");
  EXPECT_EQ(sentZones({.reportedType = 0, .running = true}), "+--");
  EXPECT_EQ(sentZones({.reportedType = 8, .running = true}), "+--");
  EXPECT_EQ(sentZones({.reportedType = 10, .running = true}), "+-+");
  EXPECT_EQ(sentZones({.reportedType = 16, .running = true}), "+++");

  // The new password comes with the command; without one the stored one goes.
  EXPECT_EQ(download(k10, RecordType::SecurityPassword, 0), "4A 05 21 43 00 00 00");
  EXPECT_EQ(sent({k10, RecordType::SecurityPassword, Download, 0, 0, 0, "987"}, rows), "4A 05 89 07 00 00 00");
  EXPECT_EQ(sent({k10, RecordType::Time, Download, 0x1234, 0x5678}, rows), "18 04 34 12 78 56");
  EXPECT_EQ(sent({k10, RecordType::Time, Download, 0}, rows).size(), 17);
}

// Some share the records of their descriptions with another type, which keeps its own.
TEST(Requests, DeleteOfAllLeavesTheNamesOfOthers) {
  StoredRows rows;
  for (const int door : {17, 128}) rows.store("DOOR", device(door));
  EXPECT_EQ(sent({k10, RecordType::ArmingStation, Delete, 0}, rows),
            "32 01 00 +45:0-0 +49:0-0 +7/44:17-17 +7/48:17-17 +7/44:128-128 +7/48:128-128");
  EXPECT_EQ(sent({kOld10, RecordType::ArmingStation, Delete, 0}, rows), "32 01 00");
  rows.store("DROVA", {{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"UNSEEN", unseenAtFirst()}});
  EXPECT_EQ(sent({k10, RecordType::ArmingStation, Delete, 0}, rows), "32 01 00") << "there may be more doors";
  for (const int zone : {25, 26, 41}) rows.store("SOFTTZ", device(zone));
  EXPECT_EQ(sent({k10, RecordType::TimeZone, Delete, 0}, rows),
            "11 01 00 +45:0-0 +45:1-24 +45:42-63 +25/44:26-26 +25/44:41-41");
}

// With a controller goes all that belongs to it; one that isn't polled is left alone.
TEST(Requests, Controllers) {
  StoredRows rows;
  rows.store("DGP", device(5, {{"DGPTYP", 0x12}, {"POLLDGP", true}}));
  rows.store("DGP", device(6, {{"DGPTYP", 1}, {"POLLDGP", false}}));
  rows.store("DGP", device(7, {{"DGPTYP", 3}, {"POLLDGP", true}}));
  rows.store("DGP", device(129, {{"DGPTYP", 1}, {"POLLDGP", true}}));
  const auto controller = [&](PanelModel model, RequestType request, int number) {
    return sent({model, RecordType::DoorController, request, number}, rows);
  };
  EXPECT_EQ(controller(k10, Upload, 5), "7E 08 84 7C 05 00 25 02 27 84 +34/0:1-48 +2/0:5-5 +7/0:33-36 +17/0:33-36");
  EXPECT_EQ(controller(kV8, Upload, 129), "7E 08 A1 7C 05 00 25 02 27 A1 +34/0:1-48 +2/0:129-129 +7/0:529-532");
  EXPECT_EQ(controller(k10, Upload, 129), "range");
  EXPECT_EQ(controller(k10, Delete, 5), "7E 06 84 7C 03 00 27 00");
  for (const int number : {0, 6, 7, 8}) EXPECT_EQ(controller(k10, Delete, number), "") << number;

  rows.store("CONTRLR", device(5, {{"SITENUMBERONEOFFSET", -5}}));
  rows.store("DOOR", device(34));
  rows.store("LIFTS", device(36));
  rows.store("CONTRLRM", device(5, {{"SUBDEVICENO", 3}, {"FUNCTIONTYP", 9}, {"RULE5_NOT", true}, {"RULE2_ANDOR", 2}}));
  const QString download = controller(k10, Download, 5);
  EXPECT_TRUE(download.startsWith("7E 2F 84 7C 2C 00 27 29 00 00 00 00 00 00 00 05 80 "));
  EXPECT_TRUE(download.endsWith(" +34/1:3-3 +2/44:5-5 +7/1:34-34 +17/1:36-36"));

  const auto macro = [&](RequestType request, int first, int last, int master = 5) {
    return sent({k10, RecordType::ControllerMacro, request, first, last, master}, rows);
  };
  EXPECT_EQ(macro(Download, 3, 3), "7E 15 84 7C 12 00 4C 0F 03 89 00 00 00 00 00 00 00 00 00 00 00 00 00");
  EXPECT_EQ(macro(Download, 1, 48), "+1:3-3");
  EXPECT_EQ(macro(Upload, 1, 48), "7E 09 84 7C 06 00 25 03 4C 01 30");
  EXPECT_EQ(macro(Delete, 3, 3), "7E 07 84 7C 04 00 4C 01 03");
  EXPECT_EQ(macro(Status, 3, 3), "");
  EXPECT_EQ(macro(Upload, 1, 48, 8), "");
}

// Records of which each panel has one, at their limits.
TEST(Requests, PanelOptions) {
  StoredRows rows;
  const auto download = [&](RecordType type, const char* table, const Row& fields) {
    Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}};
    row.merge(fields);
    rows.store(table, row);
    return sent({kV8, type, Download}, rows);
  };
  const auto options = [&](RecordType type, const Row& fields) { return download(type, "SYSOPT", fields); };
  EXPECT_EQ(options(RecordType::AutoReset, {{"ALARMGROUPRESET", 1}}), "39 02 00 00");
  EXPECT_EQ(options(RecordType::AutoReset, {{"ALARMGROUPRESET", 0}}), "39 02 00 00");
  EXPECT_EQ(options(RecordType::CustomRas, {{"CUSTOMRASTEXT", "Hi"}}), "43 02 48 69");
  EXPECT_EQ(options(RecordType::CustomRas, {{"CUSTOMRASTEXT", QString(40, 'x')}}).size(), 3 * 34 - 1);
  EXPECT_EQ(options(RecordType::NextService, {{"DESCRIPTION", "Ok"}}), "49 05 00 00 00 4F 6B");
  EXPECT_EQ(options(RecordType::NextService, {{"SERVICEDATE", QDate(2031, 6, 5)}}), "49 05 05 06 1F 4F 6B");
  EXPECT_EQ(options(RecordType::NextService, {{"SERVICEDATE", QDate(1880, 6, 5)}}), "49 05 05 06 00 4F 6B");
  EXPECT_TRUE(
      options(RecordType::SystemOptions, {{"ROTATESPEED", 3}, {"TIMEBEFOREROTATE", 18}}).endsWith(" 00 00 32 00 00"));
  EXPECT_EQ(options(RecordType::SystemOptions, {{"ROTATESPEED", 16}}), "range");

  const QString link = download(RecordType::PanelLink, "PANELLNK", {{"RPTPRIORITY2", 255}, {"RPTPRIORITY4", 0}});
  EXPECT_TRUE(link.startsWith("1A 37 00 00 00 00 00 00 00 01 00 "));
  EXPECT_EQ(sent({kV8, RecordType::PanelLink, Delete}), "1A 37" + QString(" 00").repeated(55));
  EXPECT_EQ(sent({kV8, RecordType::IpConfiguration, Delete}), "80 37 00 00 00 00 01" + QString(" 00").repeated(50));
  const auto inMinutes = [&](int time) {
    return download(RecordType::IpConfiguration, "IPCFG", {{"ETHERNET_TIMEOUT", time}, {"MINS", true}});
  };
  EXPECT_TRUE(inMinutes(32767).contains(" FF FF "));
  EXPECT_EQ(inMinutes(0), "80 37" + QString(" 00").repeated(55));
  EXPECT_EQ(inMinutes(32768), "range");
  EXPECT_EQ(download(RecordType::ClockCorrection, "CLOCK",
                     {{"SDAY", 1}, {"SMONTH", 4}, {"EDAY", 30}, {"EMONTH", 9}, {"CLKCORRECTION", -12}}),
            "19 06 01 04 1E 09 0C 80");

  rows.store("PLRLYMAP", device(6, {{"EVENTNO", 11}}));
  EXPECT_EQ(sent({kV8, RecordType::PanelLinkRelayMap, Download, 5, 8}, rows), "1C 05 05 00 0B 00 00");
  rows.store("HOLIDAY", device(3, {{"HOLIDAYDATE", QDate(2024, 12, 24)}, {"HOLIDAYTYPE", 2}}));
  EXPECT_EQ(sent({k10, RecordType::Holiday, Download, 3}, rows), "12 09 03 18 0C 18 18 0C 18 02 00 +44:3-3");
  rows.store("HOLIDAY", device(3, {{"HOLIDAYDATE", QDate(1899, 1, 1)}}));
  EXPECT_EQ(sent({k10, RecordType::Holiday, Download, 3}, rows), "range");
}

TEST(Requests, AreaGroupsAsBits) {
  StoredRows rows;
  rows.store("AREAGROUP", device(3));
  rows.store("AREAGROUPAREAS", device(3, {{"AREANO", 1}, {"ARM", true}}));
  rows.store("AREAGROUPAREAS", device(3, {{"AREANO", 9}, {"DISARM", true}, {"TIME", true}}));
  rows.store("AREAGROUPAREAS", device(3, {{"AREANO", 99}, {"RESET", true}}));
  rows.store("AREAGROUPAREAS", device(3, {{"AREANO", 105}, {"RESET", true}}));
  const auto zeros = [](int count) { return QString(" 00").repeated(count); };
  const QString area9 = " 00 01" + zeros(11);
  EXPECT_EQ(sent({k10, RecordType::AreaGroup, Download, 3}, rows),
            "70 42 03 01 01" + zeros(10) + " 04 01" + zeros(12) + area9 + zeros(12) + " 04" + area9 + " +44:3-3");
  rows.store("AREAGROUPAREAS", device(3, {{"AREANO", 106}}));
  EXPECT_EQ(sent({k10, RecordType::AreaGroup, Download, 3}, rows), "range");
}

TEST(Requests, CommDevices) {
  StoredRows rows;
  const auto download = [&](PanelModel model, int number, int last, const Row& fields) {
    rows.store("COMMDEVICE", device(number, fields));
    return sent({model, RecordType::CommDevice, Download, number, last}, rows);
  };
  EXPECT_TRUE(download(k10, 1, 1, {{"ETHERNETFLAGS", 1}, {"PARITY", 2}, {"STOPBITS", 1}})
                  .startsWith("37 23 01 02 00 00 07 00 01 "));
  EXPECT_TRUE(download(k10, 1, 1, {{"ETHERNETFLAGS", 0}}).startsWith("37 23 01 01 "));
  EXPECT_TRUE(
      download(k10, 3, 3, {{"EXPANDERTYPE", 3}, {"PARITY", 1}, {"STOPBITS", 0}}).startsWith("37 7E 03 05 00 01 00 "));

  const Row module{{"EXPANDERTYPE", 4},         {"SIM_PIN", "12345"},           {"SIM_PIN_LENGTH", 5},
                   {"SIM_APN", "net"},          {"SIM_APN_LENGTH", 3},          {"SIM_APN_AUTHENTICATION", 2},
                   {"SIM_APN_PASSWORD2", "ab"}, {"SIM_APN_PASSWORD_LENGTH2", 2}};
  EXPECT_EQ(download(k10, 2, 2, module), "37 0E 02 06 01 05 21 43 05 03 6E 65 74 00 00 02 +1:2-1");
  EXPECT_EQ(download(k10, 2, 1, module), "37 0A 02 06 02 00 00 00 02 61 62 00");
  EXPECT_TRUE(download(kOld10, 2, 2, module).startsWith("37 7E 02 00 "));
}

TEST(Requests, CommPaths) {
  StoredRows rows;
  rows.store("COMMPATH", device(3, {{"AREAGROUPTYPE", 1}, {"AREAV10", 7}, {"ACCOUNTNO", 300}, {"IPFLAGS", -1}}));
  const auto download = [&](int part, RequestType request = Download, const PanelFacts& facts = {}) {
    return sent({k10, RecordType::CommPath, request, 3, part}, rows, facts);
  };
  EXPECT_TRUE(download(0).startsWith("40 38 00 03 00 00 00 00 00 00 00 00 00 00 00 07 00 00 00 2C 01 00 "));
  EXPECT_EQ(download(2), "40 0B 02 03 00 00 00 00 00 00 00 00 00");
  EXPECT_EQ(download(3), "40 13 03 03" + QString(" 00").repeated(17));
  EXPECT_EQ(download(4), "");
  EXPECT_EQ(download(5), "") << "without a name there is no user";
  rows.store("COMMPATH", device(3, {{"KEYLENGTH", 1},
                                    {"IPFLAGS", 1},
                                    {"DYNAMICIP", true},
                                    {"CLIENT", 1},
                                    {"USERNAME", "Ann"},
                                    {"PASSWORD2", "secret"}}));
  EXPECT_EQ(download(2), "40 0B 02 03 0D 00 00 00 00 00 00 00 00");
  EXPECT_EQ(download(3), "40 23 03 03" + QString(" 00").repeated(33));
  EXPECT_TRUE(download(5).startsWith("40 30 05 03 41 6E 6E 00 "));

  // Whether a panel knows users of paths is decided when it has said its version.
  const PanelFacts knows{.version = "V10-06.19251", .build = 19251}, older{.version = "V10-06.19250", .build = 19250};
  EXPECT_EQ(download(5, DownloadCommPathUser, knows), download(5));
  EXPECT_EQ(download(5, DownloadCommPathUser, older), "");
  EXPECT_EQ(download(5, UploadCommPathUser, knows), "25 04 40 05 03 03");
}

TEST(Requests, DoorGroupsInTwoHalves) {
  StoredRows rows;
  rows.store("DOORGRP", device(2));
  for (const auto& [door, zone] : {std::pair(5, 1), {20, 3}, {70, 4}, {90, 0}})
    rows.store("DOORGRPI", device(2, {{"SUBDEVNO", door}, {"TIMEZONE", zone}}));
  EXPECT_EQ(sent({k10, RecordType::DoorGroupLow, Download, 2}, rows), "13 05 02 05 01 14 03");
  EXPECT_EQ(sent({k10, RecordType::DoorGroupHigh, Download, 2}, rows), "71 05 02 46 04 5A 00");
  EXPECT_EQ(sent({k10, RecordType::DoorGroup, Download, 2}, rows), "+13/1:2-2 +66/1:2-2 +13/44:2-2");

  rows.store("FLOORGRP", device(3));
  for (const auto& [floor, zone] : {std::pair(9, 5), {1, 2}})
    rows.store("FLRGRPI", device(3, {{"SUBDEVNO", floor}, {"TIMEZONE", zone}}));
  EXPECT_EQ(sent({k10, RecordType::FloorGroup, Download, 3}, rows), "15 05 03 01 02 09 05 +44:3-3");
}

}  // namespace
