#include "backupkeeper/jobs/json/JsonGroups.h"

namespace json {

Group AddSystemOptions() {
  const Items options{
      panelUnit(),
      integer("filmlow", "FILMLOW"),
      integer("filmout", "FILMOUT"),
      integer("testmode", "TESTMODE"),
      integer("outputcontroller", "RELAYCONTROLLER"),
      integer("textword", "EVENTTEXT"),
      text("eventtext", "EVENTTEXTDESC"),
      integer("alarmprefixdigits", "NO_PREFIXDIGITS"),
      typed("sitecodea", "SITECODEA"),
      typed("sitecodeb", "SITECODEB"),
      bits("FLAGS", 0,
           {"activatesirenstrobe", "latchsystemalarm", "displayuserflags", "tampermonitoring", "autodeisolate",
            "displayoneinput", "skipserviceaccesscheck", "v8multibreakalarm", nullptr, "usernamefile", nullptr,
            "sirentestenable", "disabe0enter", "disableautoinsert", "disablearealed", "expandedtestreport"}),
      bit("expandedtestsuccessreport", "FLAGS", 10),
      bits("FLAGS", 16,
           {"exitfaultreporting", "disablepindisplay", "disableflashingled", "dualcustody", "displayalarminstantly",
            "sirensonlyafterreportfail", "bankoption", "delayholduplockout"}),
      typed("cardoffseta", "OFFSETA"),
      typed("cardoffsetb", "OFFSETB"),
      AreaTypeCode("areatype"),
      areaNumber("areano", "TOTAREADISARM"),
      integer("timebeforerotate", "TIMEBEFOREROTATE"),
      integer("lcdrotatespeed", "ROTATESPEED"),
      integer("useroffset", "USEROFFSET"),
      typed("eolresistor", "EOL_RESISTOR"),
      typed("deadmantimezone", "AREASEARCHTIMEZONE"),
      typed("cardlearnrasno", "CARDLEARNRASNO"),
      typed("dectesttimezone", "DECREMENTTESTDAYSDURINGTZ")};
  return {"system options", "SYSOPT", 27, {wrapped("mv_systemoption", options)}};
}

Group AddTimers() {
  const Items timers{panelUnit(),
                     typed("autoarm", "AUTOARMTIME"),
                     numbered("usercategory", "USERCATEGORY%1TIME", 2, 8),
                     typed("accesstest", "ACCESSTESTTIME"),
                     typed("securetest", "SECURETESTTIME"),
                     typed("warning", "WARNINGTIME"),
                     typed("delayholdup", "DELAYHOLDUP"),
                     typed("suspicion", "SUSPICIONTIME"),
                     typed("service", "SERVICETIME"),
                     typed("localalarm", "LOCALALARMREMINDER"),
                     typed("individualtest", "INDIVIDUALTESTTIME"),
                     typed("dooraccess", "DOOROPENTIME"),
                     typed("testerevent", "TESTEREVENTTIME"),
                     typed("externalsiren", "SIRENTIME"),
                     typed("mainsfail", "MAINFAILTIME"),
                     typed("rascardandpintimeout", "CARDANDCODETIME"),
                     typed("mindeadmantime", "MINDEADMANTIME"),
                     typed("maxdeadmantime", "MAXDEADMANTIME")};
  return {"timers", "TIMERS", 26, {wrapped("mv_dvntimes", timers)}};
}

Group AddAutoArmDisarm() {
  const Items program{identity("aaaunit", "aaano"), described("aaadesc"), typed("timezone", "TIMEZONENO"),
                      typed("alarmgroup", "ALARMGRPNO")};
  return {"auto access secure", "AUTACC", 17, {wrapped("mv_autoarmdisarm", program)}};
}

Group AddUserCategory() {
  const Items category{identity("uc_unit", "categoryno"),     typed("usercatdesc", "DESCRIPTION"),
                       typed("textword", "TEXTWORD"),         typed("uctotimeareas", "AREATOTIME"),
                       typed("uctoarmareas", "AREATOARMRST"), typed("alt1totimeareas", "ALT1TIME"),
                       typed("alt1toarmareas", "ALT1ARMRST"), typed("alt2totimeareas", "ALT2TIME"),
                       typed("alt2toarmareas", "ALT2ARMRST"), facility()};
  return {"user categories", "USRCAT", 24, {wrapped("mv_usercategory", category)}};
}

Group AddAreaLink() {
  const Items link{identity("arealinkunit", "arealinkno"),
                   fixed("arealinkdesc", ""),
                   facility(),
                   fixed("v8linkareas", 0),
                   AreaTypeCode("assignedareatype"),
                   areaNumber("assignedareano", "AREAS")};
  return {"area links", "AREALK", 16, {wrapped("mv_arealink", link)}};
}

Group AddInputShunt() {
  const Items shunt{identity("inpshunit", "inpshuntno"),
                    described("inputshuntdesc"),
                    typed("inputno", "INPUTNOTOSHUNT"),
                    typed("shunttime", "SHUNTTIME"),
                    bits("SHUNTFLAGS", 0,
                         {"commandstartshunt", "shuntinaccess", "shuntinsecure", "canceldoorevent", "holddoorevent",
                          "entryexitshunting", "reportopenclose"}),
                    typed("relayno", "RELAYNO"),
                    typed("rasno", "RASDOORNO"),
                    typed("warningtime", "SHUNTWARNINGTIME"),
                    typed("shuntevent", "SHUNTEVENTNO"),
                    typed("warningevent", "SHUNTWARNINGNO")};
  return {"input shunts", "INPTSHNT", 20, {wrapped("mv_inputshunt", shunt)}};
}

Group AddEventDescription() {
  const Items event{identity("dvneventunit", "eventno"), text("eventflagdesc", "DESCRIPTION")};
  return {"events", "EVNTDSC", 47, {wrapped("mv_dvneventdescription", event)}};
}

Group AddSummaryEvents() {
  const Items events{panelUnit(),
                     typed("mainsfailevent", "MAINFAILEVENTFLAG"),
                     typed("lowbatteryevent", "LOWBATTERYEVENT"),
                     typed("fusefailevent", "FUSEFAILEVENT"),
                     typed("tamperevent", "TAMPEREVENTFLAG"),
                     typed("sirenfailevent", "SIRENEVENTFLAG"),
                     typed("dgpisolatedevent", "DGPISOLATEEVENT"),
                     typed("dgpofflineevent", "DGPOFFLINEEVENT"),
                     typed("rasofflineevent", "RASOFFLINEEVENT"),
                     typed("duressevent", "DURESSEVENT"),
                     typed("filmoutevent", "FILMOUTEVENT"),
                     typed("reportfailevent", "REPORTFAILEVENT"),
                     typed("testmodeevent", "TESTMODEEVENT"),
                     typed("allsecuredevent", "ALLSECUREDEVENT"),
                     typed("consoletriggeredevent", "CONSOLETRIGGEREVENT"),
                     typed("areasearchrunningevent", "AREASEARCHSTARTEVENT"),
                     typed("areasearchdoneevent", "AREASEARCHENDEVENT")};
  return {"summary event flags", "EVNTFLGS", 33, {wrapped("mv_summaryevent", events)}};
}

Group AddPrinter() {
  const Items printer{
      panelUnit(),
      bits("FLAGS", 0,
           {"realtimeprinting", "printalarmevents", "printaccesscontrolevents", "dumpeventoutsidetz", "printtodvmr"}),
      integer("printformat", "PRINTERTYPE"), typed("timezone", "PRINTDURINGTZ")};
  return {"alarm printers", "ALRMPRN", 67, {partOfPanel("mv_v8printer", printer)}};
}

Group AddTextWord() {
  return {"text words",
          "TXTWRD",
          23,
          {device("mv_textword", {identity("tw_unit", "textwordno"), described("textworddesc")})}};
}

}  // namespace json
