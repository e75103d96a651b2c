#include <map>

#include "backupkeeper/jobs/json/JsonGroups.h"
#include "base/CardFormats.h"

namespace json {
namespace {

constexpr int kCallBack = 999;

int codeOf(const std::map<int, int>& codes, int stored, const Record& record, const QString& unsupported) {
  if (codes.contains(stored)) return codes.at(stored);
  record.tellUnsupported(unsupported);
  return 0;
}

int NodeTypeCode(const Record& panel) {
  return codeOf({{0, 16}, {1, 10}, {2, 16}}, panel.integer("NODETYPE"), panel, "Unsupported node type!");
}

int CommsTypeCode(const Record& panel) {
  return codeOf({{0, 255}, {1, 1}, {2, 0}, {3, kCallBack}, {4, 2}, {5, 4}}, panel.integer("MODE"), panel,
                "Unsupported comms type!");
}

void writePortAddress(JsonWriter& json, const Record& port) {
  constexpr Name kName = "panelcommaddress";
  switch (port.integer("COMMSMODE")) {
    case 0:
      return json.value(kName, {});
    case 1:
    case 2:
    case 3:
    case 5:
      return json.value(kName, QString("COM%1").arg(port.integer("COMMSPORT") + 1));
    case 4:
      return json.value(kName, port.row.text("IP_ADDRESS"));
    default:
      port.tellUnsupported("Unsupported port type!");
  }
}

QVariant timeZoneOf(const Record& options) {
  static const QHash<int, int> kZones{{1, 4}, {11, 7}, {13, 8}, {14, 2}, {15, 9}, {19, 6}, {21, 3}, {22, 5}, {24, 10}};
  return kZones.value(options.integer("TIMEZONE_VALUE"), 1);
}

QVariant cardFormatOf(const Record& panel) {
  const TKVZType* format = findKVZFormat(panel.row.text("KVZFORMAT"));
  return format ? format->Reader : QVariant();
}

Item fromSystem(Items items) {
  return from(
      "ALRMSYS", [](const Record& panel) { return QVariantList{panel.panel.system}; }, std::move(items));
}

Item fromPort(Items items) {
  const auto key = [](const Record& panel) { return QVariantList{panel.panel.system, panel.integer("PORT")}; };
  return from("PORTS", key, std::move(items));
}

// Paths store 1 for a long key; 32 is taken for it too.
bool hasLongKey(const Record& path) {
  return path.integer("KEYLENGTH") == 1 || path.integer("KEYLENGTH") == 32;
}

}  // namespace

Group AddPanelRecord() {
  const Items panel{
      typed("systemid", "SYSTEMNO"),
      typed("dvnid", "DROVANTEERNO"),
      panelUnit("panelunit"),
      typed("computeraddress", "DROVANTEERNO"),
      computed("nodetype", NodeTypeCode),
      fixed("memorytype", 1),
      null("model"),
      fromSystem({typed("pollinterval", "DIRECTPOLLTIMEOUT"), integer("timeoutonack", "COMMANDTIMEOUT"),
                  typed("retryattempts", "REDIALATTEMPTSLIMIT"), typed("modemconnectiontimeout", "REDIALTIMEOUT"),
                  typed("numberofcalls", "NUMCALLS"), typed("numberofrings", "NUMRINGS")}),
      computed("enablecallback", [](const Record& record) { return CommsTypeCode(record) == kCallBack; }),
      fromSystem({boolean("answeringmachinedefeat", "ANSMACDEFEAT")}),
      onV8(fromPanel("SECPASAT", {typed("passwordattempt", "ATTEMPTS")}), null("passwordattempt")),
      fromPort({text("modeminitstring", "MODEMINIT"), writePortAddress, null("sendportnum"),
                integer("listenportnum", "IP_PORT")}),
      computed("commstype", CommsTypeCode),
      null("portdevice"),
      fixed("compunit", 23000001),
      onV8(fixed("paneltimezone", 1)),
      text("securitypwd", "SECPASSWD"),
      null("emulation"),
      text("phonenumber", "PHONENO"),
      null("encryptiontype"),
      null("encryptionkey"),
      fixed("syncpaneltime", false),
      null("timesyncinterval"),
      fromPanel("SYSOPT", {onV8(nullptr, computed("paneltimezone", timeZoneOf)), text("lcdtext", "CUSTOMRASTEXT"),
                           text("servicetext", "DESCRIPTION"), optionalDate("servicedate", "SERVICEDATE"),
                           typed("artime", "TIMEBEFOREALARMISRESET"), typed("alarmgroup", "ALARMGROUPRESET")}),
      fromPanel("BATTST", {typed("testfrequency", "FREQUENCY"), optionalTime("starttime", "STARTTIME"),
                           typed("runtime", "RUNTIME")}),
      fromPanel("CLOCK", {typed("startday", "SDAY"), typed("startmonth", "SMONTH"), typed("endday", "EDAY"),
                          typed("endmonth", "EMONTH"), typed("correction", "CLKCORRECTION")}),
      each({"relaycontrollerfitted", "inputtampermonitoring", "sirenmonitor", "alarmprefix", "cardpintime",
            "dualcustodytime", "modetime", "lockreleasetime", "tamperrelay", "mainsfailrelay", "lowbatteryrelay",
            "regionlimit", "forceddoordebounce", "startingarea"},
           {}),
      fromPanel("VAULT", {AreaTypeCode("vaultareatype"), areaNumber("vaultareano", "AREAS")}),
      computed("cardformatid", cardFormatOf),
      boolean("v8kvz", "KVZINSTALLED")};
  return {"panel",
          "DROVA",
          PanelCode,
          {wrapped("mv_panel", panel), object({panelAsBaseDevice()}),
           wrapped("mv_panel_no", {typed("dvnno", "DROVANTEERNO")})}};
}

Group AddCommHardware() {
  const Items hardware{
      unit("commhwunit"),
      panelUnit(),
      text("commhwdesc", "DESCRIPTION"),
      number("location"),
      computed("interfacetype", [](const Record& record) { return record.integer("EXPANDERTYPE") + 2; }),
      integer("modemflags", "MODEMFLAGS"),
      integer("serialportrate", "BAUDRATE"),
      integer("serialoption", "PARITY"),
      integer("usbflags", "USBFLAGS"),
      integer("ethernetflags", "ETHERNETFLAGS"),
      address("ipaddress", "IP"),
      address("gatewayip", "GATEWAY_IP"),
      address("netmask", "NETMASK_IP"),
      text("netbios", "ETHERNETNAME"),
      integer("wififlags", "WIFIETHERNETFLAGS"),
      address("wifiipaddress", "WIFI_IP"),
      address("wifigatewayip", "WIFI_GATEWAY_IP"),
      address("wifinetmask", "WIFI_NETMASK_IP"),
      text("wifissid", "WIFINETWORKNAME"),
      text("wifipassphrase", "WIFIPASSPHRASE"),
      integer("wifisecuritytype", "WIFISECURITYTYPE"),
      text("sim1pin", "SIM_PIN"),
      text("sim1apn", "SIM_APN"),
      text("sim1username", "SIM_APN_USERNAME"),
      text("sim1password", "SIM_APN_PASSWORD"),
      typed("sim1authentication", "SIM_APN_AUTHENTICATION"),
      text("sim2pin", "SIM_PIN2"),
      text("sim2apn", "SIM_APN2"),
      text("sim2username", "SIM_APN_USERNAME2"),
      text("sim2password", "SIM_APN_PASSWORD2"),
      typed("sim2authentication", "SIM_APN_AUTHENTICATION2")};
  return {"comm devices", "COMMDEVICE", 21, {wrapped("mv_commhardware", hardware)}};
}

Group AddCommPath() {
  const Items path{
      unit("commpathunit"),
      panelUnit(),
      text("commpathdesc", "DESCRIPTION"),
      number("pathno"),
      integer("priority", "PRIORITYNO"),
      integer("location", "LOCATION"),
      integer("slotnumber", "LOCATIONSLOT"),
      boolean("pathenabled", "CONNECTIONTYPE"),
      integer("backuppath", "TASKTOBACKUP"),
      integer("reportformat", "FORMAT"),
      integer("subformat", "SUBFORMAT"),
      bits("FORMATFLAGS", 0,
           {"connectalways", "connectonevent", "connectbyservicemenu", "stayconnectedaftereventsent", "commandscontrol",
            "connectat80percenteventbuffer", "triggercommseventfail", "useareaaccountcode"}),
      bits("FILTEROPTION", 0,
           {"bufferoutsidetimezone", "removeeventwhentznotvalid", "commonopenclose", "multibreakalarms",
            "multibreakrestores", "isolatestriggerconnection", "systemalarmsreport", "reportopenclose"}),
      bit("reportcommsevents", "EXTRAFLAGS", 0),
      bits("EVENTREPORTINGFLAGS", 0,
           {"reportalarmevents", "reportaccessevents", "reportconnectionevent", "commseventtriggerspath"}),
      AreaTypeCode("filterareatype"),
      typed("filterareano", "AREAV10"),
      typed("timezone", "TIMEZONE"),
      integer("accountnumber", "ACCOUNTNO"),
      integer("messageretry", "MESSAGERETRIES"),
      typed("retriggerconnection", "EVENTREPLYTIMEOUT"),
      integer("timeoutonack", "TIMEOUT"),
      text("secpassword", "PASSWORD"),
      integer("passwordattempt", "PASSWORDATTEMPTS"),
      integer("heartbeatrate", "HEARTBEATRATE"),
      typed("multibreakalarmtime", "MULTIBREAKALARMTIMER"),
      typed("connectiontimeout", "CONNECTIONTIMEOUT"),
      typed("connectionretry", "CONNECTIONRETRIES"),
      integer("testoption", "TESTCALL"),
      optionalTime("testcalltime", "TESTCALLTIME"),
      typed("testdayofweek", "TESTCALLDAYOFWEEK"),
      bits("MODEMFLAGS", 0, {"autoanswer", "callback", "dtmfdialing"}),
      typed("noofrings", "NORINGS"),
      typed("noofcalls", "NOCALLS"),
      typed("pabx", "PABXPHONE"),
      typed("phone1", "FIRSTPHONE"),
      typed("phone2", "SECONDPHONE"),
      typed("redialcount", "REDIALCOUNT"),
      bit("tcporudp", "IPFLAGS", 0),
      boolean("dynamiccomputeraddress", "DYNAMICIP"),
      bit("tcpclient", "CLIENT", 0),
      integer("listenport", "LISTENINGPORTNUMBER"),
      integer("sendport", "PORTNUMBER"),
      address("cisip", "SEND_TO_IP"),
      typed("encryptionlength", "KEYLENGTH"),
      when(hasLongKey, key("encryptionkey", 32), key("encryptionkey", 16)),
      typed("encryptiontype", "ENCRYPTIONTYPE")};
  return {"comm paths", "COMMPATH", 22, {wrapped("mv_commpath", path)}};
}

Group AddV8Ethernet() {
  const Items ethernet{
      panelUnit(),
      bits("PROTOCOL_SETTINGS", 0,
           {"tcpipsupport", "extendedevent", "suspendreportfail", "suspend2ndsoftwareevent", "enabletelnet"}),
      fixed("disablereportofipfail", false),
      address("panelip", "DROVANTEER_IP"),
      address("cid1ip", "CID_CS1_IP"),
      address("cid2ip", "CID_CS2_IP"),
      address("cid3ip", "CID_CS3_IP"),
      address("software1ip", "MGR_SW1_IP"),
      address("software2ip", "MGR_SW2_IP"),
      address("gatewayip", "GATEWAY_IP"),
      integer("hostbit", "NETMASK"),
      integer("portnum", "PORTNUMBER"),
      typed("ethernetimeout", "ETHERNET_TIMEOUT"),
      typed("acktimeout", "EVENT_REPLY_TIMEOUT"),
      key("encryptionkey", 16),
      typed("linkfailevent", "LINK_FAIL"),
      typed("heartbeatfailevent", "HEARTBEAT_FAIL"),
      typed("cidfailevent", "CID_SITE_FAIL"),
      typed("hardwarefailevent", "HARDWARE_FAIL")};
  return {"ethernets", "IPCFG", 39, {partOfPanel("mv_v8ethernet", ethernet)}};
}

Group AddV8Comms() {
  const Items comms{panelUnit(),
                    text("pabx", "PABXPHONE"),
                    text("phone1", "FIRSTPHONE"),
                    text("phone2", "SECONDPHONE"),
                    text("servicephone", "SERVICEPHONE"),
                    text("callbackphone", "CALLBACKPHONE"),
                    text("computerphone", "COMPUTERPHONE"),
                    typed("commformat", "FORMAT"),
                    bits("COMMSFLAGS", 0,
                         {"multibreakalarm", "multibreakrestore", "alwaysterminatedirectline", "networkcommands",
                          "computerviamodem", "commonopenclose", "dtmf", "isolatestriggerdialer", "answermachinedefeat",
                          "computerdisconnectedcidevent", nullptr, "linefaultmonitoring", "dialcomputeralarm",
                          "dialcomputeraccess", "dialeventviacomputerport", "dialeventviaonboardmodem"}),
                    integer("testoption", "TESTCALL"),
                    optionalTime("testcalltime", "TESTCALLTIME"),
                    typed("buffersize", "BUFFERSIZE"),
                    typed("networkaddress", "NETWORK"),
                    typed("reportareas", "AREA"),
                    typed("stunumber", "STU"),
                    typed("encryptionkey", "ENCRYPTIONKEY"),
                    typed("numberofring", "NORINGS"),
                    typed("callsbeforeanswer", "NOCALLS"),
                    typed("systemaccount", "SYSTEM"),
                    typed("stationnumber", "COMPUTER"),
                    numbered("accountarea", "DIALACC%1", 1, 16),
                    bit("modembaudrate", "DIALOPTIONS2", 0),
                    bit("cidviasatellite", "DIALOPTIONS2", 4),
                    fixed("gprsviastu", false)};
  return {"communications", "COMMS", 38, {partOfPanel("mv_v8comms", comms)}};
}

}  // namespace json
