/*
 * Edits the network settings of a V8 panel, one row for each panel. The group constants and
 * kIpConfiguration describe the fields and checks, while TIpConfigForm adds what depends on typed
 * values: the wording of refusals, the doubt about a missing key, and corrections to the changes
 * in complete. A download passes through carryOut, which settles unsaved edits and asks about
 * missing keys before the base class goes on. For a new row, newKey picks the panel.
 */
#include <QRegularExpressionValidator>

#include "core/site/TDataModule1.h"
#include "core/work/transfers/EmptyIpKeys.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

// 0x7FFF is 32767, the largest number in 15 bits. The next bit is worth 32768, so 5 minutes would
// be 32768 + 5 = 32773.
constexpr int kLongestTimeOut = 0x7FFF;  // the next bit says "minutes"
// 1 + 2, bits 0 and 1 of PROTOCOL_SETTINGS.
constexpr int kTcpIpWithExtendedEvents = 3;

FieldSpec address(const QString& prefix, const QString& label) {
  return ipAddress(prefix + "_IP", label).initially(QVariantList{0, 0, 0, 0});
}

const GroupSpec kAddresses{"",
                           {address("DROVANTEER", "Drovanteer IP Address"), address("CID_CS1", "CID CS #1 IP Address"),
                            address("CID_CS2", "CID CS #2 IP Address"), address("CID_CS3", "CID CS #3 IP Address"),
                            address("MGR_SW1", "Mgr SW Site #1 IP Address"),
                            address("MGR_SW2", "Mgr SW Site #2 IP Address"), address("GATEWAY", "Gateway IP Address")},
                           2};

// Port 0 is outside the range here, while a time-out of 0 is allowed and turns the Ethernet
// time-out off.
const GroupSpec kConnection{
    "",
    {number("PORTNUMBER", "Port Number", range("IP Port", 1, 65535))
         .refusal("IP Port must be in the range 1-65535")
         .whenEmpty(3001),
     number("NETMASK", "Host Bits", range("Host Bits", 0, 32)).whenEmpty(8),
     number("EVENT_REPLY_TIMEOUT", "Event Reply Timeout", range("Event Reply Timeout", 0, 255)).whenEmpty(5),
     number("ETHERNET_TIMEOUT", "Ethernet Activity Timeout", range("Ethernet Timeout", 0, kLongestTimeOut))
         .hint("Ethernet Timeout Allowed Range 0 to 32767, Disabled: 0")
         .whenEmpty(60),
     check("MINS", "Mins")},
    2};

const GroupSpec kProtocol{"Protocol",
                          {boxes("PROTOCOL_SETTINGS", "",
                                 {{"Enable TCP/IP Support", 0},
                                  {"Enable Extended Event Protocol", 1},
                                  {"Suspend Report Fail", 2},
                                  {"Suspend Secondary Management Software Event Delivery", 3},
                                  {"Enable Telnet", 4}},
                                 2)
                               .initially(kTcpIpWithExtendedEvents)}};

const GroupSpec kKey{"Encryption Key",
                     {keyBytes("ENCRYPTION_KEY", "Bytes 0 to 15").secret().neverRead().initially(QByteArray(16, '\0')),
                      note("An upload doesn't bring the key. Every download sends this one.")}};

const GroupSpec kEventFlags{"",
                            {number("LINK_FAIL", "Ethernet Link Fail", VFT_PL_EVENT_FLAG),
                             number("CID_SITE_FAIL", "Ethernet CID Site Fail", VFT_PL_EVENT_FLAG),
                             number("HEARTBEAT_FAIL", "Ethernet Heartbeat Fail", VFT_PL_EVENT_FLAG),
                             number("HARDWARE_FAIL", "Ethernet Hardware Fail", VFT_PL_EVENT_FLAG)}};

std::vector<SaveCheck> nothingIsBlank() {
  std::vector<SaveCheck> checks;
  // An address is spread over several columns, one for each octet, and each gets its own check.
  // Seven addresses of four octets make 28 checks, before the four that follow.
  for (const FieldSpec& field : kAddresses.fields)
    for (const QString& octet : field.columns) checks.push_back(notEmpty(octet, "IP Address cannot be blank"));
  checks.insert(checks.end(),
                {notEmpty("PORTNUMBER", "Port number cannot be blank"), notEmpty("NETMASK", "Net mask cannot be blank"),
                 notEmpty("ETHERNET_TIMEOUT", "Ethernet Activity Timeout cannot be blank"),
                 notEmpty("EVENT_REPLY_TIMEOUT", "Event Reply Timeout cannot be blank")});
  return checks;
}

// A new record starts without an address.
QString doubtAboutAddress(const Row& configuration, TDataModule1&) {
  // The octets are numbered from the end: DROVANTEER_IP3 holds the first number of the address,
  // 192 in 192.168.1.20.
  return configuration.integer("DROVANTEER_IP3") != 0
             ? ""
             : "With an IP address that begins with 0 the Drovanteer can't be reached over the network.";
}

// An empty field is a matter for the checks. An address that begins with 0 is only a doubt, since
// a new record has one.
const EditorSpec kIpConfiguration{
    .caption = "IP Configuration",
    .help = 1000,
    .recordType = RecordType::IpConfiguration,
    .list = &TDrovaSrchlst,
    .notFound = "Quorva Flo Record for selected Drovanteer does not exist\nWould you like to create it?",
    .models = Models::V8,
    .without = {EditorCommand::Print},
    .deletesBeforeDownload = false,
    .pages = {{"Communications", {kAddresses, kConnection, kProtocol, kKey}}, {"Event Flags", {kEventFlags}}},
    .checks = nothingIsBlank(),
    .doubts = {doubtAboutAddress},
};

// The network settings of a V8 panel. Only Save makes a row: one of mere defaults would take the panel's address away
// with the next download.
class TIpConfigForm : public TZeltForm {
 public:
  TIpConfigForm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void fieldChanged(const QString& column) override;
  QStringList doubts(const std::set<int>& panels) override;
  void complete(Row& changes) override;
  QString warningBeforeDelete() override;
  void carryOut(EditorCommand command) override;
  QVariantList newKey() const override;
};

}  // namespace

extern const WindowSpec kIpConfigurationEditor = editor<TIpConfigForm>("TIpConfigForm", kIpConfiguration);

TIpConfigForm::TIpConfigForm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  // The pattern also accepts an empty text, so a field can be cleared while typing; nothingIsBlank
  // catches it on saving. The form owns the one validator that these fields share.
  const auto* digits = new QRegularExpressionValidator(QRegularExpression("[0-9]*"), this);
  for (const char* column : {"PORTNUMBER", "NETMASK"}) pages().control<TVEdit>(column)->setValidator(digits);
  for (const FieldSpec& field : kAddresses.fields)
    for (TVEdit* octet : pages().field(field.name()).widget->findChildren<TVEdit*>()) {
      octet->setValidator(digits);
      octet->setRefusal(QString("IP Octet must be in the range 0-%1").arg(octet->kind().maximum));
    }
}

// What the time-outs are refused with depends on what was typed.
void TIpConfigForm::fieldChanged(const QString& column) {
  auto* edit = pages().control<TVEdit>(column);
  if (column == "ETHERNET_TIMEOUT")
    edit->setRefusal(edit->number() == kLongestTimeOut + 1 ? "Ethernet Activity Timeout cannot be set to 32768" : "");
  // 300 gets the first text, -1 the second. 0 also selects the second but lies within the range.
  if (column == "EVENT_REPLY_TIMEOUT")
    edit->setRefusal(edit->number() > 0 ? "Event Reply Timeout cannot be greater than 255"
                                        : "Event Reply Timeout must be within the range of 0 and 255");
}

// Nobody sees that the hidden bytes of a key are all zeros.
QStringList TIpConfigForm::doubts(const std::set<int>& panels) {
  // The doubts of the base class come first. The warning is trimmed because nothing follows it
  // here, whereas carryOut puts its question straight after it.
  return TZeltForm::doubts(panels) << (lacksKey(pages().values()) ? emptyIpKeyWarning({panel()}).trimmed() : QString());
}

void TIpConfigForm::carryOut(EditorCommand command) {
  if (command == EditorCommand::Download) {
    // Unsaved edits are settled first, because the warning below is asked of the site and not of
    // the fields on the form.
    ConfirmSaveChanges();
    // No is the default answer. It throws Stopped before the base class is called, so the download
    // doesn't begin.
    if (const QString warning = emptyIpKeyWarning(site());
        !warning.isEmpty() && !confirm(warning + "Download anyway?", Buttons::NoByDefault))
      throw Stopped();
  }
  TZeltForm::carryOut(command);
}

QString TIpConfigForm::warningBeforeDelete() {
  return model() != PanelModel::V8 ? ""
                                   : "The Drovanteer gets the address 0.0.0.1 and loses its stations and its key. It "
                                     "can't be reached over the network after that.";
}

void TIpConfigForm::complete(Row& changes) {
  // Only a change to the time-out or its unit leads to a correction, so other edits leave MINS as
  // it was. With the time-out at 0, which means disabled, a unit has no meaning.
  const bool isChanged = changes.has("ETHERNET_TIMEOUT") || changes.has("MINS");
  if (isChanged && pages().number("ETHERNET_TIMEOUT") == 0) changes.set("MINS", false);
  // A missing key is stored as nothing, not as the bytes that the form holds.
  if (lacksKey(pages().values())) changes.setNothing("ENCRYPTION_KEY");  // which was asked about
}

// The first V8 panel without a row.
QVariantList TIpConfigForm::newKey() const {
  // The query leaves the panels of this system that have no IPCFG row, in the order of their
  // numbers. The model is tested afterwards in the loop, by isV8.
  const Rows panels = database().select("DROVA", R"(SELECT "DROVANTEERNO" FROM "DROVA" "P" WHERE "SYSTEMNO" = ?
      AND NOT EXISTS (SELECT 1 FROM "IPCFG" "C"
                      WHERE "C"."SYSTEMNO" = "P"."SYSTEMNO" AND "C"."DROVANTEERNO" = "P"."DROVANTEERNO")
      ORDER BY "SYSTEMNO", "DROVANTEERNO")",
                                        {system()});
  // If panel 1 has a row, 2 is no V8 and 3 is a V8 without a row, the key is that of panel 3.
  for (const Row& row : panels)
    if (const int number = row.integer("DROVANTEERNO"); site().isV8(number)) return {system(), number};
  // With no panel left there is no key to return, so the caller gets a Refusal instead of an empty
  // list.
  throw Refusal{"All Drovanteers have Quorvalink records"};
}
