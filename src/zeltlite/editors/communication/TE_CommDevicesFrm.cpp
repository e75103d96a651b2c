/*
 * Edits the four communication locations of a Drovanteer10: the board itself and three expanders.
 * The location and its expander type decide which fields on the pages can be used, through
 * conditions that the page specs share. The form also replaces an expander type or baud rate that
 * the panel can't take, both after loading and after a choice. Replacements made on loading are no
 * edits by the operator, so complete() adds them to the next save.
 */
#include "core/site/TDataModule1.h"
#include "core/work/TextWords.h"
#include "core/work/defaults/DefaultRecords.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/communication/CommunicationRules.h"

using namespace fields;

namespace {

// Locations 1 to 4 are the board and then expanders 1 to 3, so location 4 is the one that messages
// call Expander 3.
constexpr int kBoard = 1;
constexpr int kLastExpander = 4;
constexpr int kBaud300 = 1;
constexpr int kDefaultBaud = 8;
// Bits 0, 1 and 2. The boxes show bits 0 and 2, so bit 1 is set without being seen.
constexpr int kEnabledWithPing = 7;
// The columns of the second SIM are those of the first with a 2 at the very end, as in
// SIM_APN_LENGTH2.
constexpr const char* kSimSuffixes[] = {"", "2"};
constexpr const char* kApnTexts[] = {"SIM_APN", "SIM_APN_USERNAME", "SIM_APN_PASSWORD"};

// The order matters: the values are stored as EXPANDERTYPE, index the texts in boardDescription
// and form the ranges given to isBoardOr.
enum Expander { None, Serial, Ethernet, Wifi, Mobile };

const SearchListInfo kLocations{"CommDevice", "Comm Device List"};

// --- what a location has

Condition isBoard() {
  return is("DEVICENO", {kBoard});
}

Condition isFitted(Expander type) {
  return is("EXPANDERTYPE", {type});
}

// The range takes in both ends. From Ethernet to Wifi, an expander of type 2 or 3 qualifies and
// one of type 1 or 4 doesn't, while the board qualifies whatever its type.
Condition isBoardOr(Expander first, Expander last) {
  return {"EXPANDERTYPE", [=](const Shown& shown) {
            return isBoard().holds(shown) || NumberRange{first, last}.contains(shown.number("EXPANDERTYPE"));
          }};
}

QVariant boardDescription(const Shown& shown) {
  if (isBoard().holds(shown)) return "RS232 - STU, Ethernet, Modem, and USB";
  // The texts stand in the order of Expander. A number outside the list gives an empty text.
  return QStringList{"None", "RS232", "RS232 & Ethernet", "WiFi, RS232 & Ethernet", "3G Communication Module"}.value(
      shown.number("EXPANDERTYPE"));
}

GroupSpec usableWhen(const Condition& condition, GroupSpec group) {
  for (FieldSpec& field : group.fields) field = field.enabledWhen({condition});
  return group;
}

// --- the pages

GroupSpec network(const QString& flags, const QString& enable, const QString& prefix) {
  // The prefix keeps the two networks of one record apart: "" for Ethernet and "WIFI_" for WiFi,
  // as in GATEWAY_IP and WIFI_GATEWAY_IP.
  return {"",
          {boxes(flags, "Options", {{enable, 0}, {"Enable Ping", 2}}, 2).initially(kEnabledWithPing),
           ipAddress(prefix + "IP", "IP Address"), ipAddress(prefix + "GATEWAY_IP", "Gateway IP Address"),
           subnetMask(prefix + "NETMASK_IP", "Subnet Mask")}};
}

GroupSpec simCard(int number) {
  // Only 1 and 2 are valid here, as the number indexes the two suffixes.
  const QString suffix = kSimSuffixes[number - 1];
  GroupSpec card{
      QString("SIM %1").arg(number),
      {secret("SIM_PIN" + suffix, "SIM PIN", 10).digits(), text("SIM_APN" + suffix, "SIM APN", 32),
       text("SIM_APN_USERNAME" + suffix, "APN Username", 40), secret("SIM_APN_PASSWORD" + suffix, "APN Password", 32),
       lookup("SIM_APN_AUTHENTICATION" + suffix, "SIM APN Authentication",
              number == 1 ? "SIMAPNAUTHENTICATION" : "SIMAPNAUTHENTICATION2")}};
  // As many characters are sent as these say.
  for (const QString name : {"SIM_PIN", kApnTexts[0], kApnTexts[1], kApnTexts[2]})
    card.fields.push_back(hidden(name + "_LENGTH" + suffix).computed([column = name + suffix](const Shown& shown) {
      // A PIN of 1234 gives 4 and an empty text 0. For the APN texts travelsAsTyped admits Latin-1
      // only, so one character counted is one byte sent.
      return int(shown.value(column).toString().size());
    }));
  // The condition is put on last, so that it covers the hidden lengths too.
  return usableWhen(isFitted(Mobile), card);
}

// The board is no expander, so its type is fixed at None and can't be chosen. The hidden fields
// have no control for the operator but still give the record their starting values.
const PageSpec kDevice{
    "Comm Devices",
    {{"",
      {lookup("EXPANDERTYPE", "Expander Type", "EXPANDERTYPE")
           .enabledWhen({!isBoard()})
           .whenEmpty(int(None))
           .computed(int(None), {isBoard()}),
       text("BOARDDESCRIPTION", "Interfaces").computed(boardDescription).neverSent(),
       text("DESCRIPTION", "Description").neverSent(), hidden("ENABLE").initially(true),
       hidden("DATABITS").initially(1), hidden("WIFISECURITYTYPE").initially(0), hidden("SIM_NUMBER").whenEmpty(1)}},
     usableWhen(isBoard(), {"Modem Options",
                            {boxes("MODEMFLAGS", "",
                                   {{"Monitor Ring", 0},
                                    {"Enable Blind Dial", 1},
                                    {"Line Fault Monitoring", 2},
                                    {"Enable New Zealand Dialling", 3}},
                                   2)}})}};

const PageSpec kEthernet{"Ethernet",
                         {usableWhen(isBoardOr(Ethernet, Wifi), network("ETHERNETFLAGS", "Enable Ethernet", ""))}};

const PageSpec kWifi{
    "WiFi",
    {usableWhen(
         isFitted(Wifi),
         {"", {text("WIFINETWORKNAME", "Network Name (SSID)", 32), secret("WIFIPASSPHRASE", "Pass Phrase", 64)}}),
     usableWhen(isFitted(Wifi), network("WIFIETHERNETFLAGS", "Enable WiFi", "WIFI_"))}};

// The range ends at Wifi because the mobile module has no RS232 port, as boardDescription shows.
const PageSpec kSerial{
    "Serial",
    {usableWhen(isBoardOr(Serial, Wifi), {"",
                                          {lookup("BAUDRATE", "Baud Rate", "BAUDRATE").initially(kDefaultBaud),
                                           lookup("PARITY", "Parity", "PARITY").initially(1),
                                           lookup("STOPBITS", "Stop Bits", "STOPBITS").initially(0)}})}};

const PageSpec kUsb{
    "USB",
    {usableWhen(isBoard(), {"", {radio("USBFLAGS", "USB Options", numbered({"Host", "Slave"}), 2).initially(0)}})}};

// --- the checks

QStringList apnTexts() {
  // Gives six columns, the three of SIM 1 and then the three of SIM 2, for the save checks and for
  // the checks on leaving a field.
  QStringList columns;
  for (const char* suffix : kSimSuffixes)
    for (const QString name : kApnTexts) columns += name + suffix;
  return columns;
}

SaveCheck pinIsLongEnough(const QString& column) {
  return {column, [column](const Row& record, TDataModule1&) {
            // An empty PIN passes, as a SIM may have none.
            return record.text(column).size() == 1 ? "A GSM PIN must be 2 or more digits." : "";
          }};
}

std::vector<SaveCheck> checks() {
  std::vector<SaveCheck> all{legalText("DESCRIPTION")};
  for (const QString& column : apnTexts()) all.insert(all.end(), {legalText(column), travelsAsTyped(column)});
  all.insert(all.end(), {pinIsLongEnough("SIM_PIN"), pinIsLongEnough("SIM_PIN2"), travelsAsTyped("WIFINETWORKNAME"),
                         travelsAsTyped("WIFIPASSPHRASE")});
  return all;
}

// The set of locations is fixed: the default records supply them, and the operator can neither add
// nor delete one.
const EditorSpec kCommDevices{
    .caption = "Comm Devices",
    .help = 86,
    .recordType = RecordType::CommDevice,
    .list = &kLocations,
    .report = "DoCommDevices_Report",
    .numberLabel = "Location",
    .number = range("Location", kBoard, kLastExpander),
    .numberNames = "COMMBOARDLOCATION",
    .allUsed = "That Drovanteer has all of its comm devices.\nSave or cancel this new one first.",
    .models = Models::Drovanteer10,
    .without = {EditorCommand::New, EditorCommand::Delete},
    .fill = CreateDefaultCommDevices,
    .deletesBeforeDownload = false,
    .pages = {kDevice, kEthernet, kWifi, {"GSM", {simCard(1), simCard(2)}}, kSerial, kUsb},
    .checks = checks(),
};

// The board of a Drovanteer10 and its three expanders. A choice that the panel can't take gives way to one that it can:
// with a message when the operator made it, and for the next save to write when it was stored.
class TE_CommDevicesFrm : public TZeltForm {
 public:
  TE_CommDevicesFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  // The reason is dropped here, since the operator has chosen nothing yet.
  void loaded() override { replaceUnsupported(); }
  void complete(Row& changes) override;
  QString BuildCaption() const override;

 private:
  QString replaceUnsupported();  // what there is to tell
};

}  // namespace

extern const WindowSpec kCommDeviceEditor = editor<TE_CommDevicesFrm>("TE_CommDevicesFrm", kCommDevices);

TE_CommDevicesFrm::TE_CommDevicesFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  // Both lists run the same step, because it looks at both fields whichever was chosen.
  for (const char* column : {"EXPANDERTYPE", "BAUDRATE"})
    whenChosen(*this, column, [this] {
      if (const QString reason = replaceUnsupported(); !reason.isEmpty()) inform(reason);
    });
  for (const QString& column : apnTexts())
    connect(pages().control<TVEdit>(column), &TVEdit::left, this, [this, column] {
      // The save checks these texts again; this only tells the operator sooner. The refusal is
      // thrown inside attempt because an exception must not escape into Qt's signal handling.
      if (HasIllegalCharacters(pages().text(column)))
        attempt([&] { throw Refusal{kIllegalCharactersMessage, column}; });
    });
}

QString TE_CommDevicesFrm::replaceUnsupported() {
  QString reason;
  const bool isCurrent = model() == PanelModel::Drovanteer10;
  // On a Drovanteer10, location 3 may keep the mobile module but location 4 falls back to None. On
  // another model no location may have it.
  if (pages().number("EXPANDERTYPE") == Mobile && (!isCurrent || recordNumber() == kLastExpander)) {
    pages().setValue("EXPANDERTYPE", int(None));
    reason = isCurrent ? "Dual SIM 3G is not available for Expander 3."
                       : "Dual SIM 3G is not available for this panel type.";
  }
  if (pages().number("BAUDRATE") == kBaud300) {
    pages().setValue("BAUDRATE", kDefaultBaud);
    reason = "Baud rate 300 is not supported by this Drovanteer type. Morva will set it to the default value.";
  }
  return reason;
}

void TE_CommDevicesFrm::complete(Row& changes) {
  // Only a stored record can differ from what it was loaded with.
  if (isNew()) return;
  for (const char* column : {"EXPANDERTYPE", "BAUDRATE"})
    if (const QVariant shown = pages().value(column); !shown.isNull() && shown != stored().value(column))
      changes.set(column, shown);
}

QString TE_CommDevicesFrm::BuildCaption() const {
  // A location that isn't in the table leaves the brackets in the caption empty.
  const Row location = database().find("COMMBOARDLOCATION", {recordNumber()}).value_or(Row());
  return QString("Drova %1 (%2)").arg(panel()).arg(location.text("DESCRIPTION"));
}
