#include "backupkeeper/jobs/json/JsonGroups.h"

namespace json {
namespace {

constexpr int kAlways = 0, kServiceIn = 25;  // time zones that every panel has

QVariant textWordOfGroup(const Record& group) {
  constexpr int kFirstOwnName = 1000, kInstead = 217;
  const int word = group.integer("TEXTWORD");
  return word < kFirstOwnName ? word : kInstead;
}

Items doorOrFloorGroup(Name key, Name unitName, Name numberName, Name descriptionName, const char* details) {
  const Items group{identity(unitName, numberName), text(descriptionName, "DESCRIPTION"),
                    fixed("systemgenerated", false), facility()};
  const Items member{unit("groupunit"), integer("itemno", "SUBDEVNO"), integer("timezone", "TIMEZONE")};
  return {device(key, group), list({eachDetail(details, wrapped("mv_doorfloorgrpmap", member))})};
}

bool isAlways(const Record& zone) {
  return zone.number == kAlways;
}

bool isServiceIn(const Record& zone) {
  return zone.number == kServiceIn;
}

Item systemFlag() {
  return computed("systemflag", isAlways);
}

Item timeZoneName() {
  return wrapped("mv_timezone",
                 {described("tmzndesc"), when(isAlways, number("tmzndefaultno"), null("tmzndefaultno")), systemFlag()});
}

Item intervals(int first, int last) {
  Items elements;
  for (int slot = first; slot <= last; ++slot) {
    const QString n = QString::number(slot);
    elements.push_back(wrapped(
        "mv_tmzninterval",
        {number("tmznid"), fixed("slotno", slot), time("begintime", "STARTTIME" + n), time("endtime", "ENDTIME" + n),
         bits("DAYS" + n, 0,
              {"tmznsunday", "tmznmonday", "tmzntuesday", "tmznwednesday", "tmznthursday", "tmznfriday", "tmznsaturday",
               "tmznholiday1", "tmznholiday2", "tmznholiday3", "tmznholiday4", "tmznholiday5", "tmznholiday6",
               "tmznholiday7", "tmznholiday8"})}));
  }
  return all(elements);
}

Item AddServiceTimeZone() {
  const auto unit = [](const Record& record) { return record.panel.UnitId(TimeZoneCode, kServiceIn); };
  return list({wrapped("mv_dvntimezone", {computed("dvntmznunit", unit), panelUnit(), fixed("tmznno", kServiceIn),
                                          fixed("dvntmzndesc", "Service In"), fixed("systemflag", true), facility(),
                                          null("softtmznrelay"), fixed("tmznid", 2)}),
               wrapped("mv_timezone", {fixed("tmzndesc", "Service In"), facility(), fixed("tmzndefaultno", kServiceIn),
                                       fixed("systemflag", true)})});
}

}  // namespace

Group AddAlarmGroup() {
  const QString flags = "ALRMGRPFLAGS";
  const Items group{
      identity("almgrpunit", "almgrpno"),
      described("almgrpdesc"),
      computed("textword", textWordOfGroup),
      AreaTypeCode("areatype"),
      areaNumber("areano", "AREA"),
      bits(flags, 0, {"remoteaccess", "alarmcontrol"}),
      onV8(all({bit("agarm", flags, 3), bit("agdisarm", flags, 19), bit("agreset", flags, 2), fixed("agtime", false)}),
           bits("AREAFLAGS", 0, {"agarm", "agdisarm", "agreset", "agtime"})),
      bits(flags, 4, {"resetsysalarms", "useralarmgroup", "prompt",
                      "duress",         "autoarm",        "usercat2",
                      "usercat3",       "usercat4",       "usercat5",
                      "usercat6",       "usercat7",       "usercat8",
                      "autoisolate",    "forcearming",    "preventforcedisarm",
                      nullptr,          "preventarm",     "disableautodeisolate",
                      nullptr,          "deadman"}),
      bits("MENUFLAGS", 0,
           {"menupanelstatus",
            "menuinputsunsealed",
            "menuinputinalarm",
            "menuinputisolated",
            "menuhistory",
            "menutestreports",
            "menuservice",
            "menufilecounters",
            "menuinputtext",
            "menuisolate",
            "menudeisolate",
            "menutestinput",
            "menustartautotest",
            "menuprogramusers",
            "menutimeanddate",
            "menuisolatedeisolaterasdgp",
            "menuenabledisableservice",
            "menuresetcamera",
            "menuinstaller",
            "menudoorliftgroup",
            "menuholiday",
            "menuopendoor",
            "menulockunlockenabledisable",
            "menuautomation"}),
      typed("timezone", "TIMEZONE"),
      integer("alternatealmgrp", "ALTALARMGRP"),
      fixed("systemflag", true)};
  return {"alarm groups", "ALRMGRP", 12, {wrapped("mv_alarmgroup", group)}};
}

Group AddDoorGroup() {
  return {"door groups", "DOORGRP", 13,
          doorOrFloorGroup("mv_doorgroup", "drgrpunit", "drgrpno", "drgrpdesc", "DOORGRPI")};
}

Group AddFloorGroup() {
  return {"floor groups", "FLOORGRP", 14,
          doorOrFloorGroup("mv_floorgroup", "flrgrpunit", "flrgrpno", "flrgrpdesc", "FLRGRPI")};
}

Group AddPanelTimeZone() {
  const Items zone{identity("dvntmznunit", "tmznno"),
                   when(isAlways, text("dvntmzndesc", "DESCRIPTION"), null("dvntmzndesc")),
                   systemFlag(),
                   facility(),
                   null("softtmznrelay"),
                   number("tmznid")};
  const Items entry{wrapped("mv_dvntimezone", zone), timeZoneName(),
                    list({intervals(1, 4), onV8(nullptr, intervals(5, 8))})};
  return {"panel time zones", "TIMEZONE", TimeZoneCode, entry, isServiceIn, AddServiceTimeZone()};
}

Group AddSoftTimeZone() {
  const Items zone{identity("dvntmznunit", "tmznno"),
                   text("dvntmzndesc", "DESCRIPTION"),
                   systemFlag(),
                   facility(),
                   typed("softtmznrelay", "RELAYTOEFFECTTZ"),
                   null("tmznid")};
  return {"soft time zones", "SOFTTZ", 29, {wrapped("mv_dvntimezone", zone), timeZoneName()}, isServiceIn};
}

Group AddHoliday() {
  const Items holiday{
      identity("holidayunit", "holidayno"),
      described("holidaydesc"),
      date("startdate", "HOLIDAYDATE"),
      optionalDate("enddate", "DATEEND"),
      bits("HOLIDAYTYPE", 0,
           {"holtype1", "holtype2", "holtype3", "holtype4", "holtype5", "holtype6", "holtype7", "holtype8"}),
      boolean("reoccurrence", "RECURRING")};
  return {"holidays", "HOLIDAY", 18, {wrapped("mv_holiday", holiday)}};
}

Group AddHolidayType() {
  const Items type{identity("holidayTypeunit", "holtypedescno"), described("holtypedesc")};
  return {"holiday types", "HOLIDAYTYPE", 48, {wrapped("mv_holidaytypedesc", type)}, [](const Record& record) {
            return record.panel.isV8;
          }};
}

}  // namespace json
