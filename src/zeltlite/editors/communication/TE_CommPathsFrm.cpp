/*
 * Describes the tabbed editor for the communication paths of a Drovanteer10 and adds the behaviour
 * that a table of fields can't express. The page constants hold columns, ranges, starting values
 * and conditions; kCommPaths joins them with the checks, and kCommPathEditor ties the result to
 * TE_CommPathsFrm. While the operator edits, a new format goes through FormatChange to
 * applyDefaults, and fieldChanged keeps the interface port and the key length in step with other
 * fields. Before changes are stored, complete corrects them. Two members, set in loaded, remember
 * the formats and decide whether defaults are due.
 */
#include "core/work/defaults/DefaultRecords.h"
#include "machine/secrets/DefaultSecurityPassword.h"
#include "windows/widgets/bound/KeyEdit.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"
#include "zeltlite/editors/SecurityPasswordFault.h"
#include "zeltlite/editors/communication/CommunicationRules.h"

using namespace fields;

namespace {

enum Location { OnBoard = 1, Expander1, Expander2, Expander3 };
// Each value is a position in the FORMAT list of kMain: 4 is the IP receiver, 5 the Securitel STU,
// 6 the printer. An item inserted in the middle of that list would shift the later ones away from
// these names.
enum Format { NoFormat, ContactIdModem, IpReceiver = 4, SecuritelStu, Printer };
// Values of TESTCALL, of which only those that kTestCalls asks about have a name.
enum TestCall { Unknown = -1, EveryWeek = 2, EveryWeekUnlessReported = 4 };
enum Encryption { Standard = 0, Type3 = 3 };
enum KeyLength { ShortKey, LongKey };

constexpr int kNoPort = 0;
constexpr int kEthernetPort = 2;  // the same port at every location
constexpr int kTcp = 1;
constexpr int kClient = 1;
constexpr int kPause = 5;  // seconds between connections

FieldSpec oneByte(const QString& column, const QString& label) {
  return number(column, label, VFT_GENERAL_0TO255);
}

// The general range includes 0. With LOCATIONSLOT on Ethernet the caller's kind replaces it, so
// that sending and listening can each have their own rule; hasPortOnEthernet then refuses 0 on
// saving.
FieldSpec ipPort(const QString& column, const QString& label, TVEditCodes onEthernet) {
  return number(column, label, range(label, 0, 65535))
      .when({is("LOCATIONSLOT", {kEthernetPort})}, {.kind = onEthernet})
      .initially(3001);
}

// The format comes first, since its defaults replace what was typed. A list stands after the one that it follows, so
// that the defaults find their items there.
const PageSpec kMain{
    "Main",
    {{"",
      {combo("FORMAT", "Format",
             numbered({"0 - None", "1 - Contact ID Modem", "2 - Computer Polled", "3 - Computer Event Driven",
                       "4 - IP Receiver", "5 - Securitel STU", "6 - Printer", "7 - CBus", "8 - KORVE Time Stamp",
                       "9 - IP Receiver Names", "10 - Mobile Device"}))
           .initially(int(NoFormat)),
       combo("SUBFORMAT", "Sub Format", {})
           .enabledWhen({is("FORMAT", {ContactIdModem, IpReceiver, SecuritelStu, Printer})})
           .when({is("FORMAT", {ContactIdModem, IpReceiver})}, {.items = numbered({"None", "Contact ID Hex"})})
           .when({is("FORMAT", {SecuritelStu})}, {.items = numbered({"None", "STU Contact ID", "STU Contact ID Hex"})})
           .when({is("FORMAT", {Printer})}, {.items = numbered({"None", "HP Laser", "Epson", "Debug"})}),
       text("DESCRIPTION", "Path Name", 16), check("CONNECTIONTYPE", "Enabled").initially(true),
       combo("LOCATION", "Interface Location",
             {{OnBoard, "On Board"}, {Expander1, "Expander 1"}, {Expander2, "Expander 2"}, {Expander3, "Expander 3"}})
           .initially(int(OnBoard)),
       combo("LOCATIONSLOT", "Interface Port", numbered({"None", "RS232 - STU", "Ethernet", "Modem", "USB"}))
           .when({is("LOCATION", {Expander1, Expander2})},
                 {.items = numbered({"None", "RS232", "Ethernet", "WiFi", "GSM SIM 1", "GSM SIM 2"})})
           .when({is("LOCATION", {Expander3})}, {.items = numbered({"None", "RS232", "Ethernet", "WiFi"})})
           .initially(kNoPort),
       combo("PRIORITYNO", "Path Priority", numbered({"0", "1", "2", "3", "4", "5", "6", "7", "8", "9", "10"}))
           .initially(0),
       number("TASKTOBACKUP", "Backup for Path No", VFT_BACKUP_COMM_TASK),
       number("ACCOUNTNO", "Account No / Computer Address", VFT_GENERAL_0TO9999),
       secret("PASSWORD", "Computer Password", 10).digits().initially([](const Shown&) {
         // Runs when a starting value is asked for, not while the constants are built at start-up.
         return defaultSecurityPassword();
       }),
       hidden("STATIONNO")}}}};

// The ten boxes write into three columns: an entry without a column name belongs to FORMATFLAGS,
// the others to the column they name. Bit 5 can therefore occur twice, once in FORMATFLAGS and
// once in FILTEROPTION. The starting 25 is 1 + 8 + 16, bits 0, 3 and 4: Always Connect, Stay
// Connected on Empty Buffer and Control Command.
const PageSpec kConnectionControl{"Connection Control",
                                  {{"Options",
                                    {boxes("FORMATFLAGS", "",
                                           {{"Always Connect", 0},
                                            {"Connect on Event", 1},
                                            {"Connect on Service", 2},
                                            {"Connect on Buffer at 80%", 5},
                                            {"Isolated Inputs Trigger Path", 5, "FILTEROPTION"},
                                            {"Stay Connected on Empty Buffer", 3},
                                            {"Control Command", 4},
                                            {"Trigger Comms Fail Event", 6},
                                            {"Use Area Account Codes", 7},
                                            {"Communication Event Triggers Path", 3, "EVENTREPORTINGFLAGS"}},
                                           1)
                                         .initially(25)}}}};

// The starting 248 is 8 + 16 + 32 + 64 + 128, bits 3 to 7 of FILTEROPTION. Four of them have a box
// here; the box of bit 5, Isolated Inputs Trigger Path, is on the Connection Control page, so both
// pages edit the same column. The starting 3 of EVENTREPORTINGFLAGS is bits 0 and 1, alarm and
// access events.
const PageSpec kFilter{"Filter",
                       {{"",
                         {areaOrGroup("AREAGROUPTYPE", "AREAV10", "Filter Event to Area").initially(QVariantList{0, 0}),
                          reference("TIMEZONE", "Event Time Zone", VFT_TIMEZONE_V10, TTimeZoneSrchlst).initially(0),
                          oneByte("MULTIBREAKALARMTIMER", "Multi Break Alarm Timer").unit("s").on(Models::Newest)}},
                        {"Options",
                         {boxes("FILTEROPTION", "",
                                {{"Send Events Out of TZ", 0},
                                 {"Remove Unsent Events", 1},
                                 {"Common Open/Close", 2},
                                 {"Multi Break Alarms", 3},
                                 {"Multi Break Restores", 4},
                                 {"System Alarm Report", 6},
                                 {"Report Open/Close", 7}},
                                2)
                              .initially(248)}},
                        {"Events",
                         {boxes("EVENTREPORTINGFLAGS", "",
                                {{"Report Alarm Events", 0},
                                 {"Report Access Events", 1},
                                 {"Report Connection Event", 2},
                                 bit("Disarm Clears Pending Alarms", 5).on(Models::Newest),
                                 {"Report Communication Events", 0, "EXTRAFLAGS"}},
                                2)
                              .initially(3)}}}};

// The day can be edited with the weekly types, 2 and 4. With another known type, such as 1, it
// becomes 0, so that no day lingers from an earlier weekly setting. With -1 it is locked but keeps
// its value.
const PageSpec kTestCalls{"Test Calls",
                          {{"",
                            {lookup("TESTCALL", "Test Call Type", "COMSTSTV10").initially(0),
                             hourMinute("TESTCALLTIME", "Time").enabledWhen({makesTestCalls()}).whenEmpty(QTime(0, 0)),
                             lookup("TESTCALLDAYOFWEEK", "Test Call Day", "DAYOFWEEK")
                                 .enabledWhen({is("TESTCALL", {EveryWeek, EveryWeekUnlessReported})})
                                 .computed(0, {isNot("TESTCALL", {Unknown, EveryWeek, EveryWeekUnlessReported})})}}}};

const PageSpec kDialSettings{
    "Dial Settings",
    {{"",
      {phone("PABXPHONE", "PABX No."), phone("FIRSTPHONE", "First Ph. No.").unit("*"),
       phone("SECONDPHONE", "Second Ph. No."), oneByte("NORINGS", "No. of Rings"), oneByte("NOCALLS", "No. of Calls"),
       oneByte("REDIALCOUNT", "No. of Redials")},
      2},
     {"", {note("*Also used for Callback or Service depending on setup")}},
     {"Modem Options", {boxes("MODEMFLAGS", "", {{"Auto Answer", 0}, {"Call Back", 1}, {"DTMF Dial", 2}}, 3)}}}};

const PageSpec kIpSettings{"IP Settings",
                           {{"",
                             {radio("IPFLAGS", "IP Options", numbered({"UDP/IP", "TCP/IP"}), 2).initially(0),
                              radio("CLIENT", "Client / Server", numbered({"Server", "Client"}), 2)
                                  .on(Models::Newest)
                                  .enabledWhen({is("IPFLAGS", {kTcp})})
                                  .initially([](const Shown& shown) {
                                    // A Drovanteer10 starts as the client, item 1 of the list. For
                                    // another model the empty QVariant gives no starting value.
                                    return shown.model == PanelModel::Drovanteer10 ? kClient : QVariant();
                                  })},
                             2},
                            {"",
                             {ipAddress("SEND_TO_IP", "Send to IP Address").initially(QVariantList{0, 0, 0, 0}),
                              ipPort("PORTNUMBER", "Send Port", VFT_PORT_SEND),
                              ipPort("LISTENINGPORTNUMBER", "Listening Port Number", VFT_PORT_LISTEN),
                              check("DYNAMICIP", "Dynamic Computer Address")}}}};

// Types 0 and 3 take a key of 32 bytes, the others the 16 that the message in the constructor
// speaks of. The hidden KEYLENGTH tells the two apart, and fieldChanged derives it from the same
// two types, so another type with a long key must be added in both places.
const PageSpec kEncryption{"Encryption Settings",
                           {{"",
                             {lookup("ENCRYPTIONTYPE", "Encryption Type", "ENCRYPTIONTYPE").initially(int(Standard)),
                              keyBytes("ENCRYPTION_KEY", "Key")
                                  .withText(kPanelsWithWords)
                                  .secret()
                                  .when({is("ENCRYPTIONTYPE", {Standard, Type3})}, {.length = 32}),
                              hidden("KEYLENGTH").initially(int(LongKey))}}}};

// The 5 seconds for an empty wait time are only shown here; complete writes them into the changes.
// Both use kPause, so that the value shown and the value sent stay the same.
const PageSpec kAdvanced{"Advanced Settings",
                         {{"",
                           {oneByte("PASSWORDATTEMPTS", "Computer Attempts").initially(255),
                            oneByte("EVENTREPLYTIMEOUT", "Wait Time Between Connections").unit("s").whenEmpty(kPause),
                            number("TIMEOUT", "Message ACK Timeout", VFT_GENERAL_0TO65535).unit("ms").initially(60),
                            oneByte("MESSAGERETRIES", "Message Retries").initially(3),
                            number("HEARTBEATRATE", "Heartbeat Timeout", VFT_GENERAL_0TO9999).unit("s").initially(0),
                            oneByte("CONNECTIONTIMEOUT", "Connect Timeout").unit("s").on(Models::Newest),
                            oneByte("CONNECTIONRETRIES", "Connect Retries").on(Models::Newest)}}}};

const PageSpec kAuthentication{
    "Authentication",
    {{"",
      {text("USERNAME", "User/Site Name", 30).sentTo(Models::Newest),
       secret("PASSWORD2", "Password", 16).sentTo(Models::Newest),
       note("These go only to firmware that knows them, from V10-06 build 19251. Without a name neither is sent, and "
            "the panel keeps the old ones.")}}}};

QString passwordFault(const Row& path, TDataModule1&) {
  // An empty password passes; the rules apply only to one that was entered.
  return path.text("PASSWORD").isEmpty() ? QString() : securityPasswordFault(path.text("PASSWORD"));
}

// An empty one would travel as 0, which Ethernet can't use.
SaveCheck hasPortOnEthernet(const QString& column) {
  // The column is captured by value, because the check lives on in kCommPaths after this call has
  // returned. A path on another interface passes with any number, 0 included.
  const auto fault = [column](const Row& path, TDataModule1&) {
    const bool lacksPort = path.integer("LOCATIONSLOT") == kEthernetPort && path.integer(column) == 0;
    return lacksPort ? "Port number cannot be blank" : "";
  };
  return {column, fault, true};
}

// They report nothing while the path that they stand in for hasn't failed.
std::vector<Followers> backupsOfPath(const Shown& path) {
  // The link is held in the row of the backup, not in that of the main path, so the followers are
  // sought through TASKTOBACKUP.
  return {followersBy(path, "Backup Comm Paths", "COMMPATH", {"TASKTOBACKUP"})};
}

// "Backup for Path No" is easily read the other way round. Two paths that each wait until the other has failed report
// nothing at all.
QString faultOfBackup(const Row& path, TDataModule1& site) {
  const int number = path.integer("DEVICENO"), main = path.integer("TASKTOBACKUP");
  // The other path is sought in the same system and panel, since a path number alone doesn't
  // identify a row. If there is none, an empty Row takes its place.
  const QVariantList key{path.value("SYSTEMNO"), path.value("DROVANTEERNO"), main};
  const Row other = site.database.find("COMMPATH", key).value_or(Row());
  // A 0 means that this path backs up no other. Path 3 is refused with 3 as its main path, and
  // also with 5 if path 5 has 3 in turn.
  if (main == 0 || (main != number && other.integer("TASKTOBACKUP") != number)) return {};
  return QString("Path %1 can't be the backup for path %2, which is its own backup: neither would report.")
      .arg(number)
      .arg(main);
}

// The pages become tabs in the order given here. The constructor turns the scroll buttons off, so
// a further page must still fit into the width of the window. Checks go by column: another phone
// or port field needs an entry of its own in the list.
const EditorSpec kCommPaths{
    .caption = "Comm Paths",
    .help = 97,
    .recordType = RecordType::CommPath,
    .list = &TCommPathSrchlst,
    .report = "DoCommPaths_Report",
    .numberLabel = "Path No",
    .number = VFT_COMM_TASK,
    .numberMissing = "Comm Path Number must be entered",
    .allUsed = "All Comm Paths are currently used!\nPlease delete one or more entries if required.",
    .models = Models::Drovanteer10,
    .downloadsAllInUse = true,
    .fill = CreateDefaultCommPaths,
    .followers = backupsOfPath,
    .pages = {kMain, kConnectionControl, kFilter, kTestCalls, kDialSettings, kIpSettings, kEncryption, kAdvanced,
              kAuthentication},
    .checks = {testCallHasTime(),
               canBeDialled("PABXPHONE"),
               canBeDialled("FIRSTPHONE"),
               canBeDialled("SECONDPHONE"),
               hasPortOnEthernet("PORTNUMBER"),
               hasPortOnEthernet("LISTENINGPORTNUMBER"),
               legalText("DESCRIPTION"),
               legalText("USERNAME"),
               legalText("PASSWORD2"),
               travelsAsTyped("USERNAME"),
               travelsAsTyped("PASSWORD2"),
               {"PASSWORD", passwordFault},
               {"TASKTOBACKUP", faultOfBackup, true}},
};

// The paths over which a Drovanteer10 reports. A path that gets its first format, or loses it, takes that format's
// defaults; they are changes like any other, until Save or Cancel.
class TE_CommPathsFrm : public TZeltForm {
 public:
  TE_CommPathsFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  // A new record counts as one without a format, so that the first format chosen brings its
  // defaults. Both members start out equal, because the loaded settings belong to the loaded
  // format.
  void loaded() override { format_ = formatOfSettings_ = isNew() ? NoFormat : stored().integer("FORMAT"); }
  void fieldChanged(const QString& column) override;
  void complete(Row& changes) override;

 private:
  void FormatChange();
  void applyDefaults();

  int format_ = NoFormat;            // as last loaded or chosen
  int formatOfSettings_ = NoFormat;  // as loaded, or whose defaults were taken since
};

}  // namespace

// Without extern a const at namespace level would be visible in this source file only, and no
// other could link to it.
extern const WindowSpec kCommPathEditor = editor<TE_CommPathsFrm>("TE_CommPathsFrm", kCommPaths);

TE_CommPathsFrm::TE_CommPathsFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  pages().setUsesScrollButtons(false);  // nine tabs, all in sight
  whenChosen(*this, "FORMAT", [this] { FormatChange(); });
  const auto tellCut = [this] {
    attempt([&] { inform("This encryption type has a key of 16 bytes. The rest of the key was dropped."); });
  };
  // The message waits in the event queue until the handling of the key has returned, so that no
  // dialog opens in the middle of it. As this is the context object, Qt drops the call if the form
  // is gone by then.
  pages().control<KeyEdit>("ENCRYPTION_KEY")->whenCut([this, tellCut] {
    QMetaObject::invokeMethod(this, tellCut, Qt::QueuedConnection);
  });
}

void TE_CommPathsFrm::fieldChanged(const QString& column) {
  // Only an empty port is set to None; one that is still chosen after the change of location
  // stays.
  if (column == "LOCATION" && pages().value("LOCATIONSLOT").isNull()) pages().setValue("LOCATIONSLOT", kNoPort);
  // The length follows the type. A path that is stored with another length keeps it until type or key are changed.
  if (column == "ENCRYPTIONTYPE" || column == "ENCRYPTION_KEY") {
    // Without a type the fallback -1 matches neither 0 nor 3 and gives ShortKey. KEYLENGTH itself
    // meets none of the conditions here, so setting it can't start a loop.
    const int type = pages().number("ENCRYPTIONTYPE", -1);
    pages().setValue("KEYLENGTH", int(type == Standard || type == Type3 ? LongKey : ShortKey));
  }
}

// The flags travel as one byte; with a bit above it the path could never be sent. A time that the operator has emptied
// is shown as the usual one, so that must be sent too, not 0.
void TE_CommPathsFrm::complete(Row& changes) {
  // Only an empty field is filled; a 0 that was typed stays 0.
  if (pages().value("EVENTREPLYTIMEOUT").isNull()) changes.set("EVENTREPLYTIMEOUT", kPause);
  // For example 281, which is 256 + 25, becomes 25. Flags that fit into the byte are left alone,
  // so they cause no extra change.
  if (const int flags = pages().number("FORMATFLAGS"); flags > 0xFF) changes.set("FORMATFLAGS", flags & 0xFF);
}

void TE_CommPathsFrm::FormatChange() {
  const int chosen = pages().number("FORMAT");
  // The exchange stores the new format and hands back the former one. Choosing the same format
  // again ends here, before it could reset the sub format or put defaults over edited settings.
  if (std::exchange(format_, chosen) == chosen) return;
  // The same number means different things in the lists: 2 is STU Contact ID Hex for a Securitel
  // STU but Epson for a printer. 0 is None in each of them.
  pages().setValue("SUBFORMAT", 0);
  // Defaults are due only if the settings or the choice have no format. From 0 to 1 they are
  // taken; from there to 4 the settings stay and formatOfSettings_ remains 1; back at 0 the
  // defaults for 0 are taken, and the next format brings its own again.
  if (formatOfSettings_ != NoFormat && chosen != NoFormat) return;
  applyDefaults();
  // The defaults are already in the fields by now. The message asks nothing; Cancel is the way
  // back.
  inform("Apply the default format settings.");
}

void TE_CommPathsFrm::applyDefaults() {
  // Noted before the fields are filled. As format_ holds the choice too, FormatChange would see no
  // change if the filling reported the same FORMAT again.
  formatOfSettings_ = format_;
  Row settings = commPathDefaults(database(), format_);
  // A station number on the form outlives the change of format; only where it is 0 does the
  // default come in.
  if (pages().number("STATIONNO") != 0) settings.remove("STATIONNO");  // which the panel had as a V8
  pages().setValues(settings);
}
