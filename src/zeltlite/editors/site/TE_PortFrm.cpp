/*
 * Describes and runs the editor for the rows of PORTS, through which this computer reaches its
 * panels. The spec declares the fields and ties their visibility and state to the comms mode; the
 * class adds what a declaration can't express. Choosing a mode presets other fields,
 * ValidateRecord refuses settings that are incomplete or collide with another port of the system,
 * and complete sets COMMSPORT for the modes in which the user picks none. COMMSPORT holds the COM
 * number less one, so the two have to be converted wherever they meet.
 */
#include <QFileInfo>
#include <QPointer>
#include <QSerialPortInfo>
#include <set>

#include "base/Texts.h"
#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "machine/devices/ComPorts.h"
#include "machine/devices/TUsbClass.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/site/TModemInitForm.h"

using namespace fields;

namespace {

constexpr int kComPorts = 16;
// A rate is kept as its place in the BAUDRATE list, counted from 0: 300 is 0, 9600 is 5, 57600 is
// 8. Rates added to the list belong at its end, or stored rows change their meaning.
constexpr int kBaud57600 = 8;
constexpr int kPanelPort = 3001;  // that panels are shipped with

// The conditions here and the code below go together: a rate that is shown but can't be edited, as
// for Card Programmer and USB, is set by fieldChanged, and a COMMSPORT hidden for USB is filled by
// complete.
const EditorSpec kPorts{
    .caption = "Ports",
    .help = 51,
    .recordType = RecordType::Port,
    .table = "PORTS",
    .transfers = false,
    .list = &TPortSrchlst,
    .report = "DoSuPorts_Report",
    .numberLabel = "Port",
    .number = ValueKind(VFT_VARIABLE_RANGE, "Port No.", 1, 999, ValueKind::kNone),  // a panel names it in three digits
    .numberMissing = "Port number cannot be blank",
    .allUsed = "All ports are currently used!\nPlease delete one or more entries if required.",
    .lockedWhileLive = true,
    .pages = {{"",
               {{"", {text("DESCRIPTION", "Description")}},
                {"",
                 {radio("COMMSMODE", "Comms Mode",
                        numbered({"None", "Direct", "Via Modem", "Card Programmer", "UDP/IP", "USB"}), 3)
                      .initially(int(CommsMode::None)),
                  radio("BAUDRATE", "Baud Rate",
                        numbered({"300", "600", "1200", "2400", "4800", "9600", "19200", "38400", "57600"}), 5)
                      .initially(kBaud57600)
                      .shownWhen({isNot("COMMSMODE", {CommsMode::Udp})})
                      .enabledWhen({is("COMMSMODE", {CommsMode::Direct, CommsMode::Modem})})}},
                {"",
                 {combo("COMMSPORT", "Comms Port", {})
                      .shownWhen({isNot("COMMSMODE", {CommsMode::Udp, CommsMode::Usb})})
                      .enabledWhen({isNot("COMMSMODE", {CommsMode::None})})
                      .emptied(),
                  text("MODEMINIT", "Modem Init String")
                      .button("Select")
                      .shownWhen({isNot("COMMSMODE", {CommsMode::Udp})})
                      .enabledWhen({is("COMMSMODE", {CommsMode::Modem})}),
                  text("IP_ADDRESS", "Drovanteer IP", 20).shownWhen({is("COMMSMODE", {CommsMode::Udp})}),
                  number("IP_PORT", "IP Port", VFT_PORT_IP).shownWhen({is("COMMSMODE", {CommsMode::Udp})})}}}}},
    .checks = {legalText("DESCRIPTION")},
};

// "COM 3 /dev/ttyUSB0". Devices that are plugged in and have no number yet get one. One that the
// settings name may be a link, which Qt doesn't list.
ListItems comPorts() {
  QStringList present;
  for (const QSerialPortInfo& port : QSerialPortInfo::availablePorts()) {
    // The result is dropped: the call is made for the number it gives out, so it has to come
    // before the loop that goes from numbers back to devices.
    comPortOf(port.systemLocation());
    present += port.systemLocation();
  }
  ListItems items;
  for (int com = 1; com <= kComPorts; ++com) {
    const QString device = comPortDevice(com);
    // A /dev/ttyS file can exist without any hardware behind it, so such a device counts only if
    // Qt lists it. For other names an existing path is enough.
    const bool isShown = present.contains(device) || (!device.startsWith("/dev/ttyS") && QFileInfo::exists(device));
    // COM 3 gets the value 2. A number without a present device stays in the list, bare, so it can
    // still be chosen.
    items.push_back({com - 1, QString("COM %1 ").arg(com) + (isShown ? device : QString())});
  }
  return items;
}

// Communication ports of this computer.
class TE_PortFrm : public TZeltForm {
 public:
  TE_PortFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void fieldChanged(const QString& column) override;
  void buttonPressed(const QString& column) override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
  QString warningBeforeDelete() override;

 private:
  int usbCom() const;
  void checkOtherPorts(CommsMode mode, int com) const;
};

}  // namespace

// Without extern a const at namespace scope would be visible in this file alone.
extern const WindowSpec kPortEditor = editor<TE_PortFrm>("TE_PortFrm", kPorts);

TE_PortFrm::TE_PortFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  // The devices are looked up once, here; one plugged in later isn't named until the window is
  // built anew.
  pages().control<TComboBox_M>("COMMSPORT")->setItems(comPorts());
}

void TE_PortFrm::fieldChanged(const QString& column) {
  const auto mode = CommsMode(pages().number("COMMSMODE"));
  if (column == "COMMSMODE" && (mode == CommsMode::CardProgrammer || mode == CommsMode::Udp || mode == CommsMode::Usb))
    pages().setValue("BAUDRATE", kBaud57600);
  // Only an empty field gets the default, so a port number already typed survives a switch to
  // another mode and back.
  if (column == "COMMSMODE" && mode == CommsMode::Udp && pages().text("IP_PORT").isEmpty())
    pages().setValue("IP_PORT", kPanelPort);
}

void TE_PortFrm::buttonPressed(const QString&) {
  TModemInitForm dialog(database(), this);
  // The dialog runs its own event loop, in which this form can be destroyed; self is then null and
  // the pages aren't touched. An accepted but empty string leaves the present one as it is.
  const QPointer<TE_PortFrm> self(this);
  const bool chosen = dialog.exec() == QDialog::Accepted;
  if (self && chosen && !dialog.GetInitString().isEmpty()) pages().setValue("MODEMINIT", dialog.GetInitString());
}

// None passes unchecked, UDP needs an address and a port, USB is only compared with the other
// ports, and the three serial modes go on to the checks at the end. A Refusal names the column at
// fault; Stopped follows a question that the user has answered with no.
void TE_PortFrm::ValidateRecord(const Row& record) {
  const auto mode = CommsMode(record.integer("COMMSMODE"));
  const bool isSerial = mode == CommsMode::Direct || mode == CommsMode::Modem || mode == CommsMode::CardProgrammer;
  if (mode == CommsMode::Udp) {
    if (record.isNothing("IP_ADDRESS")) throw Refusal{"IP Address cannot be blank", "IP_ADDRESS"};
    if (record.isNothing("IP_PORT")) throw Refusal{"IP Port cannot be blank", "IP_PORT"};
    const auto address = NormaliseIpAddress(record.text("IP_ADDRESS"));
    if (!address) throw Refusal{"Invalid IP address", "IP_ADDRESS"};
    pages().setValue("IP_ADDRESS", *address);
  }
  // usbCom may give 0, which leaves only the test for a second USB port.
  if (mode == CommsMode::Usb) checkOtherPorts(mode, usbCom());
  if (!isSerial) return;
  if (record.isNothing("COMMSPORT")) throw Refusal{"Comms Port must be selected", "COMMSPORT"};
  if (record.isNothing("BAUDRATE")) throw Refusal{"Baud Rate must be selected", "BAUDRATE"};
  const int com = record.integer("COMMSPORT") + 1;
  // Collisions are refused before the question below, so nobody confirms a port that can't be
  // saved anyway.
  checkOtherPorts(mode, com);
  if (!IsPortPresent(com) &&
      !confirm("Com Port currently in use (e.g. mouse or USB port) or does not exist.\nSave current settings anyway?"))
    throw Stopped();
}

// A serial line belongs to one port, and there is one USB plug.
void TE_PortFrm::checkOtherPorts(CommsMode mode, int com) const {
  for (const Row& port : database().rows("PORTS", {system()})) {
    const auto other = CommsMode(port.integer("COMMSMODE"));
    const int number = port.integer("DEVICENO");
    // The stored row of the port being edited would collide with itself. None and UDP occupy no
    // COM.
    if (number == recordNumber() || other == CommsMode::None || other == CommsMode::Udp) continue;
    if (com > 0 && comNumber(port) == com)
      throw Refusal{QString("Comm Port %1 used by Port %2").arg(com).arg(number), "COMMSPORT"};
    if (mode == CommsMode::Usb && other == CommsMode::Usb)
      throw Refusal{QString("USB mode has already been set for Port %1.").arg(number), "COMMSMODE"};
  }
}

// The port of a USB panel is the one that it is plugged into, or was last; 0: it never was.
int TE_PortFrm::usbCom() const {
  // A panel plugged in now takes precedence over the stored number, which counts only if the row
  // was saved as USB: the COM of a former Direct port says nothing about the plug.
  if (const int com = GetUsbDrovanteerComPort(); com > 0) return com;
  return !isNew() && CommsMode(stored().integer("COMMSMODE")) == CommsMode::Usb ? comNumber(stored()) : 0;
}

// Modes without a serial port have none.
void TE_PortFrm::complete(Row& changes) {
  const auto mode = CommsMode(pages().number("COMMSMODE"));
  const int com = mode == CommsMode::Usb ? usbCom() : 0;
  // A USB panel on COM 5 is stored as 4. With no known COM, and for None and UDP, the column
  // becomes null, which clears the number of an earlier serial mode.
  if (mode == CommsMode::None || mode == CommsMode::Udp || mode == CommsMode::Usb)
    changes.set("COMMSPORT", com > 0 ? QVariant(com - 1) : QVariant());
}

// Its panels stay, but nobody calls them any more.
QString TE_PortFrm::warningBeforeDelete() {
  // The set names each panel once and in ascending order. Panels with MODE 0 don't count, and if
  // no others use the port the warning is empty.
  std::set<int> panels;
  for (const Row& panel : database().rows("DROVA", {system()}))
    if (panel.integer("PORT") == recordNumber() && panel.integer("MODE") > 0)
      panels.insert(panel.integer("DROVANTEERNO"));
  if (panels.empty()) return {};
  return QString("Through this port come the alarms of Drovanteers: %1\nNobody watches them without it.")
      .arg(listed(panels));
}
