#include "backupkeeper/jobs/json/JsonGroups.h"
#include "core/records/AreaWords.h"
#include "core/records/ExpanderNumbers.h"

namespace json {
namespace {

// V8 panels count an expander's inputs and relays through, 16 for each; the document counts from the expander's first.
Item RelativeRef(Name name, const QString& field, int (*expander)(int number)) {
  return onV8(computed(name,
                       [=](const Record& record) {
                         const int value = record.integer(field);
                         return value == 0 ? QVariant() : value - 16 * expander(record.number);
                       }),
              typed(name, field));
}

int DoorDgp(int door) {
  return door >= kFirstDoor && door <= 80 ? expanderOf(door) : 17;
}

Item ofDoorsDgp(Name name, const QString& field) {
  return RelativeRef(name, field, DoorDgp);
}

Item ofDgp(Name name, const QString& field) {
  return RelativeRef(name, field, [](int dgp) { return dgp; });
}

QVariant ruleLogic(const Record& macro) {
  int logic = 0;
  for (int rule = 1; rule <= 4; ++rule) {
    if (macro.FieldValue(QString("RULE%1_NOT").arg(rule)).toBool()) logic |= 1 << (2 * rule - 2);
    if (rule < 4 && macro.integer(QString("RULE%1_ANDOR").arg(rule)) == 1) logic |= 1 << (2 * rule - 1);
  }
  return logic;
}

QVariant ruleInputs(const Record& macro) {
  int inputs = 0xC0;
  for (int rule = 1; rule <= 4; ++rule)
    if (macro.integer(QString("RULE%1_EVNTRLY").arg(rule)) == 1) inputs |= 1 << (rule - 1);
  return inputs;
}

// What the macros of panels and of controllers share. The pattern names the fields that tell what a rule is about.
Item macroRules(const QString& pattern, Item duration) {
  return all({integer("macrotype", "FUNCTIONTYP"), integer("outputtype", "RULE5_EVNTRLY"),
              integer("outputno", pattern.arg(5)), boolean("invertoutput", "RULE5_NOT"), duration,
              computed("macrologic", ruleLogic), computed("macroinputtype", ruleInputs),
              integer("input1no", pattern.arg(1)), integer("input2no", pattern.arg(2)),
              integer("input3no", pattern.arg(3)), integer("input4no", pattern.arg(4))});
}

}  // namespace

Group AddArea() {
  const Items area{identity("areaunit", "areano"),
                   typed("textword", "TEXTWORD"),
                   typed("exittime", "EXITTIME"),
                   typed("entrytime", "ENTRYTIME"),
                   typed("accessevent", "ACCESSEVENTFLAG"),
                   typed("unsealedevent", "UNSEALEDEVENTFLAG"),
                   typed("isolateevent", "ISOLATEEVENTNO"),
                   typed("securealarmevent", "SECUREALARMEVENTFLAG"),
                   typed("accessalarmevent", "ACCESSALARMEVENTFLAG"),
                   typed("entryevent", "ENTRYTIMEREVENTFLAG"),
                   typed("exitevent", "EXITTIMEREVENFLAG"),
                   typed("localalarmevent", "LOCALALARMEVENTFLAG"),
                   typed("warningevent", "WARNINGTIMEREVENTFLAG"),
                   typed("cameraevent", "CAMERAEVENTFLAG"),
                   typed("prealarmevent", "PREALARMTIMEREVENTFLAG"),
                   typed("outofhourstz", "OUTOFHOURSTZ"),
                   typed("accesstime", "TIMERACCESSTIME"),
                   typed("sirenevent", "SIRENEVENTFLAG"),
                   typed("cidareacode", "ACCOUNTCODE"),
                   typed("perimeterarea", "HANDOVERAREA")};
  return {"areas", "AREA", 2, {device("mv_area", area)}};
}

Group AddAreaGroup() {
  const Items area{unit("areagrpunit"),         integer("areano", "AREANO"),   boolean("arm", "ARM"),
                   boolean("disarm", "DISARM"), boolean("resetflag", "RESET"), boolean("areatotime", "TIME")};
  return {"area groups",
          "AREAGROUP",
          15,
          {wrapped("mv_areagroup", {identity("areagrpunit", "areagrpno"), described("areagrpdesc")}),
           list({eachDetail("AREAGROUPAREAS", wrapped("mv_areagrpmap", area))})}};
}

Group AddInput() {
  const Items input{
      identity("inputunit", "inputno"),
      integer("inputtype", "TYPEDESC"),
      AreaTypeCode("areatype"),
      areaNumber("areano", "AREA"),
      typed("alarmgroup", "ALARMGROUP"),
      typed("testtype", "TESTTYPE"),
      boolean("printunseals", "PRINTINPUTWHENUNSEALED"),
      bits("EVENTS", 0,
           {"camera", "securealarm2", "securealarm3", "securealarm4", "securealarm5", "accessalarm6", "accessalarm7",
            "alarm24hr", "securealarm9", "securealarm10", "securealarm11", "eventactivewhenunsealed", "internalsiren",
            "consolewarning", "externalsiren", "override24hr"}),
      typed("programmableevent", "PROGEVENT"),
      typed("cidcode", "CONTACTID"),
      typed("testwithin", "TESTEDWITHINDAYS"),
      typed("secondprogevent", "SECONDPROGEVENT"),
      bits("SECONDEVENTFLAGS", 4, {"secondeventunseal", "secondeventisolate", "secondeventalarm"}),
      typed("v8textword1", "TEXTWORDSA1"),
      typed("v8textvar1", "TEXTWORDSB1"),
      typed("v8textword2", "TEXTWORDSA2"),
      typed("v8textvar2", "TEXTWORDSB2"),
      typed("v8textword3", "TEXTWORDSA3"),
      typed("v8textvar3", "TEXTWORDSB3"),
      typed("v8textword4", "TEXTWORDSA4"),
      typed("v8textvar4", "TEXTWORDSB4")};
  return {"inputs", "INPUTS", 3, {device("mv_input", input)}};
}

Group AddRas() {
  const Items station{
      identity("rasunit", "rasno"),
      typed("alarmgroup", "AREAGROUP"),
      typed("menualarmgroup", "MENUALARMGROUP"),
      typed("doorevent", "DOOREVENTFLAG"),
      typed("rasoutput", "RELAYCONTROLGROUP"),
      bits("RASFLAGS", 0,
           {"lcdras", nullptr, "resetwithoutcode", nullptr, "dooreventallcodes", "onoffkeypad", nullptr,
            "enteropendooronly", "cardarm3badge", "restrictifareasecured", "codeandcard", "restrictusercat",
            "displayshunt", "armdisarmonekey", "cardautodisarm", "cardalwaysdisarm"}),
      bit("raspolled", "SPECIALFLAGS", 7),
      numbered("areanoassignedtoled", "LED%1AREA", 1, 16),
      typed("dooreventflag2", "DOOREVENTFLAG2"),
      typed("triggerduration", "ACTIVETIME")};
  return {"rases", "RAS", 5, {device("mv_ras", station)}};
}

Group AddDgp() {
  const Items controller{typed("relaycontrollerfitted", "RELAYCONTROLLER"),
                         typed("sitecodea", "SITENUMBERONE"),
                         typed("cardoffseta", "SITENUMBERONEOFFSET"),
                         typed("sitecodeb", "SITENUMBERTWO"),
                         typed("cardoffsetb", "SITENUMBERTWOOFFSET"),
                         typed("pollras", "POLLARMINGSTATION"),
                         typed("polldgp", "POLLDGPS"),
                         boolean("inputtampermonitoring", "FAULTMONITORING"),
                         boolean("sirenmonitor", "SIRENMONITORING"),
                         typed("alarmprefix", "ALARMPREFIXDIGITS"),
                         typed("cardpintime", "CARDPINTIME"),
                         typed("dualcustodytime", "DUALCUSTODY"),
                         typed("modetime", "MODETIME"),
                         typed("lockreleasetime", "LOCKRELEASETIME"),
                         ofDgp("tamperrelay", "TAMPERRELAY"),
                         ofDgp("mainsfailrelay", "MAINFAILRELAY"),
                         ofDgp("lowbatteryrelay", "LOWBATTERYRELAY"),
                         typed("raslcd", "RASLCDFITTED"),
                         typed("rasegress", "RASEGRESSINPUT"),
                         typed("regionlimit", "REGIONCOUNTLIMIT"),
                         typed("rastoggle", "TOGGLERAS"),
                         typed("forceddoordebounce", "DOORDEBOUNCETIME"),
                         typed("startingarea", "STARTINGAREANO")};
  const Items dgp{identity("dgpunit", "dgpno"),
                  integer("dgptype", "DGPTYP"),
                  boolean("dgppolled", "POLLDGP"),
                  fixed("qm4420dgp", false),
                  fromSameNumber("CONTRLR", controller),
                  null("eolresistor"),
                  each({"dgpexpandertype", "reader1doorno", "reader1cardformat", "reader1type", "reader2doorno",
                        "reader2cardformat", "reader2type"},
                       0)};
  return {"dgps", "DGP", DgpCode, {device("mv_dgp", dgp)}};
}

Group AddRelay() {
  const Items relay{identity("relayunit", "relayno"), typed("activateeventflag", "MAPTOEVENTFLAGNO"),
                    typed("timezone", "TIMEZONE"), boolean("inhibitduringtimezone", "INACTIVEDURINGTZ"),
                    boolean("inverted", "RELAYINVERTED")};
  return {"relays", "RELAYMAP", 10, {device("mv_relay", relay)}};
}

Group AddMacroLogic() {
  const Items macro{unit("ml_unit"), panelUnit(), described("macrodesc"), number("macrologicno"),
                    macroRules("RULE%1_NUMBER", integer("macrotime", "DURATION"))};
  return {"macros", "MCRLOGIC", 34, {device("mv_macrologic", macro)}};
}

Group AddDgpMacroLogic() {
  const auto dgp = [](const Record& macro) { return macro.panel.UnitId(DgpCode, macro.integer("DEVICENO")); };
  const Items macro{unit("ml_unit"), computed("dgpunit", dgp), described("macrodesc"), number("macrologicno"),
                    macroRules("RULE%1_CALCVAL", typed("macrotime", "DURATION"))};
  return {"dgp macros", "CONTRLRM", 35, {wrapped("mv_dgpmacrologic", macro)}};
}

Group AddDoor() {
  const auto inOut = [](Name name, int place) { return bit(name, "INOUTFLAGS", place); };
  const auto flag = [](Name name, int place) { return bit(name, "FLAGS", place); };
  const Items door{identity("doorunit", "doorno"),
                   typed("alarmgroup", "ALARMGRP"),
                   integer("accesstime", "ACCESSTIME"),
                   integer("shunttime", "SHUNTTIME"),
                   typed("overridetimezone", "OVERRIDETZ"),
                   typed("egresstimezone", "EGRESSTZ"),
                   typed("lowsecuritytimezone", "LOWSECURITY"),
                   integer("antipassbackoption", "PASSBACK"),
                   inOut("cardpininreader", 0),
                   inOut("disablepininreader", 4),
                   inOut("dualcustodyinreader", 1),
                   inOut("inhibitdoorinreader", 2),
                   integer("shuntoption", "SHUNTOPTION"),
                   integer("alarmoption", "ALARM"),
                   flag("holddoorunlocked", 4),
                   inOut("egressinhibitinreader", 3),
                   flag("inhibitoverride", 3),
                   integer("egressoption", "EGRESS"),
                   flag("timeattendancereader", 6),
                   inOut("egressinhibitoutreader", 8),
                   inOut("cardpinoutreader", 5),
                   inOut("disablepinoutreader", 9),
                   inOut("dualcustodyoutreader", 6),
                   inOut("inhibitdooroutreader", 7),
                   flag("reportegress", 2),
                   flag("reportopenclose", 0),
                   flag("reportforceddoor", 5),
                   flag("reportdotl", 1),
                   integer("ledoption", "LED"),
                   inOut("inhibitoffsiteinreader", 10),
                   inOut("inhibitoffsiteoutreader", 11),
                   flag("disableduress", 8),
                   flag("pulsedrelay", 7),
                   flag("holddoorunlockeduntildooropens", 9),
                   inOut("shuntunitdoorcloses", 12),
                   flag("monitor2nddoorinput", 12),
                   inOut("cancelshuntwhendoorsecure", 13),
                   flag("reportunsecured", 10),
                   flag("mapunsecuredtounlocked", 11),
                   flag("twobadgeunlock", 16),
                   typed("inregion", "REGIONIN"),
                   integer("cardformat", "CARDFORMAT"),
                   typed("outregion", "REGIONOUT"),
                   typed("randomeventpercentage", "RANDOMEVENT"),
                   ofDoorsDgp("doorinput", "DOORINPUTNO"),
                   ofDoorsDgp("dotlinput", "DOTLINPUTNO"),
                   ofDoorsDgp("egressinput", "EGRESSINPUTNO"),
                   ofDoorsDgp("lockrelay", "LOCKRELAYNO"),
                   ofDoorsDgp("forcedrelay", "FORCEDRELAY"),
                   ofDoorsDgp("dotlrelay", "DOTLRELAY"),
                   ofDoorsDgp("faultedrelay", "FAULTRELAY"),
                   ofDoorsDgp("warningrelay", "WARNINGRELAY"),
                   typed("shuntinputs", "SHUNTINPUT"),
                   typed("interlockinputs", "INTERLOCKINPUTS"),
                   integer("warningtime", "WARNINGTIME"),
                   integer("extendedaccesstime", "EXTACCESSTIME"),
                   integer("extendedshunttime", "EXTSHUNTTIME"),
                   integer("antipassbacktime", "ANTIPASSBACKTIME"),
                   typed("authoriseras", "AUTHRAS"),
                   typed("dooreventflag", "DOOREVENTFLAG2"),
                   typed("triggerduration", "ACTIVETIME")};
  return {"doors", "DOOR", 6, {device("mv_door", door), list({AddBitMappings(0, kAreaWords)})}};
}

Group AddFloor() {
  return {"floors",
          "FLOOR",
          46,
          {device("mv_floor", {identity("floorunit", "floorno"), text("floordesc", "DESCRIPTION")})}};
}

Group AddLift() {
  const Items lift{unit("liftunit"),
                   typed("overrideliftgrp", "LIFTOVERRIDEGRP"),
                   typed("securityliftgrp", "LIFTSECURITYGRP"),
                   typed("securityinput", "SECURITYINPUT"),
                   bits("LIFTFLAGS", 0, {"inputreportasfloor", "monitorhlfloorlandings", "waitforfloorselection"}),
                   typed("startingfloor", "STARTFLOOR"),
                   typed("lastfloor", "LASTFLOOR"),
                   typed("startingrelay", "STARTRELAY"),
                   typed("startinginput", "STARTINPUT"),
                   typed("liftbanks", "LIFT_BANK"),
                   typed("liftcars", "LIFT_CAR"),
                   typed("totalfloors", "TOTALFLOORS")};
  const Item landings = AddBitMappings(
      1, {"LANDING1", "LANDING2", "LANDING3", "LANDING4", "LANDING5", "LANDING6", "LANDING7", "LANDING8"});
  return {"lifts",
          "LIFTS",
          9,
          {object({object("mv_lift", lift), baseDevice(), object("mv_door", {number("doorno")})}), list({landings})}};
}

Group AddRegion() {
  return {
      "regions", "REGION", 11, {wrapped("mv_region", {identity("regionunit", "regionno"), described("regiondesc")})}};
}

Group AddAutomationZone() {
  const Items zone{identity("automationunit", "automationno"),
                   typed("triggereventflag", "TRIGGEREVENTFLAG"),
                   bits("CONTROLFLAGS", 0,
                        {"automationenabled", "autoeventtriggerinvert", "quickcontrol", "manualcontrol", nullptr,
                         "autozonetohistory"}),
                   fixed("autoonlyonfor", false),
                   bits("CONTROLFLAGS", 6, {"autozoneoffcontrol", "autozoneoncontrol"}),
                   typed("ramprate", "RAMPRATE"),
                   typed("rampdowntolevel", "RAMPDOWNTOLEVEL"),
                   typed("rampuptolevel", "RAMPUPTOLEVEL"),
                   typed("stayonfor", "STAYONFOR"),
                   typed("disabletriggertz", "TZTODISABLETRIGGER"),
                   typed("activezonetz", "TZTOACTIVATEZONE"),
                   typed("outputeventflag", "OUTPUTEVENTFLAG"),
                   typed("reseteventflagatlevel", "RESETEVENTFLAGATLEVEL"),
                   typed("seteventflagatlevel", "SETEVENTFLAGATLEVEL"),
                   typed("protocoltype", "PROTOCOLTYPE"),
                   typed("busnumber", "BUSNO"),
                   typed("groupnumber", "GROUPNO"),
                   typed("appnumber", "APPNO"),
                   typed("rasno", "RASNO")};
  return {"azones", "AUTOMATIONZONE", 8, {device("mv_automation", zone)}};
}

}  // namespace json
