/*
 * Describes the communications editor for V8 panels as data alone: three pages of fields, the
 * checks and the window entry made from them. There is no form class, so what depends on another
 * field, such as the time of the test call, is stated as a condition on the field itself. The
 * operator picks a panel from the list of panels instead of entering a record number.
 */
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/communication/CommunicationRules.h"

using namespace fields;

namespace {

// 1 << 6 is 64, the bit of Tone Dialing in COMMSFLAGS. As the starting value it ticks that box
// alone.
constexpr int kToneDialing = 1 << 6;

FieldSpec upTo(int maximum, const QString& column, const QString& label) {
  return number(column, label, range(label, 0, maximum));
}

// The first one has two digits of a station before its four.
std::vector<FieldSpec> dialAccounts() {
  std::vector<FieldSpec> accounts;
  // The columns run from DIALACC1 to DIALACC16. In the first, 121234 is station 12 with account
  // 1234; the others end at 9999.
  for (int i = 1; i <= 16; ++i)
    accounts.push_back(upTo(i == 1 ? 999999 : 9999, QString("DIALACC%1").arg(i), QString("Dial Acc. %1").arg(i)));
  return accounts;
}

const PageSpec kCommunications{
    "&Communications",
    {{"",
      {phone("PABXPHONE", "PABX Phone No."), phone("FIRSTPHONE", "First Ph. No."),
       phone("SECONDPHONE", "Second Ph. No."), phone("SERVICEPHONE", "Service Ph. No."),
       phone("CALLBACKPHONE", "Callback Ph. No."), phone("COMPUTERPHONE", "Computer Ph. No."),
       upTo(65535, "SYSTEM", "System"), upTo(255, "NETWORK", "Network"), upTo(65535, "STU", "STU"),
       panelNumber("COMPUTER", "Computer").hint("Computer Address = Drovanteer Number (Read Only Field)"),
       lookup("FORMAT", "Format", "COMSFMT")},
      2},
     {"Dial Accounts", dialAccounts(), 4}}};

// Each option carries its bit number, which is not its position: COMMSFLAGS has no box for bit 10,
// so the list goes from 9 to 11.
const PageSpec kMore{
    "&More",
    {{"",
      {upTo(255, "ENCRYPTIONKEY", "Encryption Key").secret(), upTo(255, "NORINGS", "No. Rings").initially(3),
       upTo(255, "NOCALLS", "No. Calls").initially(1), upTo(255, "BUFFERSIZE", "Buffer Size"),
       lookup("TESTCALL", "Test Call", "COMSTST"), hourMinute("TESTCALLTIME", "Time").enabledWhen({makesTestCalls()})},
      2},
     {"", {areas("AREA", "Areas O/C").hint("Click Right Mouse Button Area to edit / Create")}},
     {"Options",
      {boxes("COMMSFLAGS", "",
             {{"Multi Break Alarms", 0},
              {"Multi Break Restoral", 1},
              {"Always Terminate Direct Line", 2},
              {"Network Commands", 3},
              {"Computer Port Via Modem", 4},
              {"Common Open/Close", 5},
              {"Tone Dialing", 6},
              {"Disable Isolate Triggering Dialler", 7},
              {"Answering Machine Defeat", 8},
              {"Computer Disconnects upon CID Event", 9},
              {"Enable PSTN Line Fault Monitoring", 11},
              {"Dial Alarm Event to Computer Instantly", 12},
              {"Dial Access Event to Computer Instantly", 13},
              {"Dial Event via Computer Port", 14},
              {"Dial Event via Onboard Modem", 15}},
             2)
           .initially(kToneDialing)}}}};

const PageSpec kEvenMore{
    "&Even More",
    {{"Options",
      {boxes("DIALOPTIONS2", "",
             {{"Modem Answer Speed (0 = 300 baud, 1 = 2400 baud)", 0}, {"CID via Satellite Phone", 4}}, 1)}}}};

// Each of the six phone fields has its canBeDialled here; a phone field added to a page needs one
// too.
const EditorSpec kV8Communications{
    .caption = "Communications",
    .help = 26,
    .recordType = RecordType::Comms,
    .list = &TDrovaSrchlst,
    .report = "DoSuCommunications_Report",
    .models = Models::V8,
    .without = {EditorCommand::Delete},
    .deletesBeforeDownload = false,
    .pages = {kCommunications, kMore, kEvenMore},
    .checks = {testCallHasTime(), canBeDialled("PABXPHONE"), canBeDialled("FIRSTPHONE"), canBeDialled("SECONDPHONE"),
               canBeDialled("SERVICEPHONE"), canBeDialled("CALLBACKPHONE"), canBeDialled("COMPUTERPHONE")},
};

}  // namespace

extern const WindowSpec kV8CommunicationsEditor = editor("TE_CommsFrm", kV8Communications);
