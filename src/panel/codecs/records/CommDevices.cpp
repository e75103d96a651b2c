#include "base/PanelDigits.h"
#include "panel/codecs/RecordCodec.h"

// The communication hardware of a panel: its own ports, and what is in the three slots for expanders.

namespace {

constexpr int kBoard = 1;
constexpr int kLastSlot = 4;  // takes no mobile module

enum Kind : quint8 { Empty, Board, BoardWithEthernet, Serial, Ethernet, Wifi, Mobile };

// Expander types are stored as 0 for none, then the kinds from Serial on.
constexpr int kTypeOfKind = Serial - 1;

void writeSerial(const Row& row, ByteWriter& out) {
  const int parity = row.integer("PARITY");
  out.byte((parity > 0) | (parity > 1) << 1 | (row.integer("STOPBITS") == 1) << 2);
}
void readSerial(ByteReader in, Row& row) {
  const int bits = *in.byte();
  row.set("PARITY", (bits & 1) == 0 ? 0 : bits & 2 ? 2 : 1).set("STOPBITS", bits >> 2 & 1);
}

RecordLayout addresses(const QString& prefix) {
  return {ipAddress(prefix), ipAddress(prefix + "GATEWAY_"), ipAddress(prefix + "NETMASK_")};
}

// Device number and kind go before these.
const RecordLayout kBoardLayout = {
    numbers("MODEMFLAGS", "BAUDRATE"),
    custom(1, writeSerial, readSerial),
    numbers("USBFLAGS", "ETHERNETFLAGS"),
    addresses(""),
    text("ETHERNETNAME", 16),
};
const RecordLayout kExpanderLayout = {
    number("BAUDRATE"),          custom(1, writeSerial, readSerial),
    number("ETHERNETFLAGS"),     addresses(""),
    number("WIFIETHERNETFLAGS"), addresses("WIFI_"),
    text("WIFINETWORKNAME", 32), text("WIFIPASSPHRASE", 64),
};

// One of the two SIM cards of a mobile module: texts of any length.
class SimCard {
 public:
  explicit SimCard(int number) : number_(number), suffix_(number == 1 ? "" : "2") {}

  QByteArray encode(const Row& device) const {
    const QString pin = device.text(field("SIM_PIN"));
    if (pin.size() > kPinDigits) throw RangeError("The PIN of SIM " + std::to_string(number_) + " is too long.");
    ByteWriter out;
    out.byte(number_).byte(device.integer(field("SIM_PIN_LENGTH")));
    for (int i = 0; i < pin.size(); i += 2) out.byte(DigitsToBcd(i + 1 < pin.size() ? pin[i + 1] : '0', pin[i]));
    for (const char* name : kTexts) {
      const int length = device.integer(field(name, "_LENGTH"));
      out.byte(length).bytes(panelText(device.text(field(name)), length).leftJustified(length, '\0'));
    }
    return out.byte(device.integer(field("SIM_APN_AUTHENTICATION"))).data();
  }

  void decode(ByteReader in, const Row& stored, Row& device) const {
    if (const auto length = in.byte())
      if (const auto digits = in.bytes((*length + 1) / 2)) {
        QString pin;
        for (const char pair : *digits) pin += NibblesToText(quint8(pair));
        device.set(field("SIM_PIN_LENGTH"), *length)
            .set(field("SIM_PIN"), pin.left(std::min<int>(*length, kPinDigits)));
      }
    for (const char* name : kTexts)
      if (const auto length = in.byte())
        if (const auto text = in.bytes(*length)) {
          const QString old = stored.text(field(name));
          const bool isOurs = old.toLatin1() == text->toByteArray();  // with "?" for letters that panels don't have
          device.set(field(name, "_LENGTH"), *length).set(field(name), isOurs ? old : QString::fromLatin1(*text));
        }
    if (const auto authentication = in.byte()) device.set(field("SIM_APN_AUTHENTICATION"), *authentication);
  }

 private:
  static constexpr int kPinDigits = 10;
  static constexpr const char* kTexts[] = {"SIM_APN", "SIM_APN_USERNAME", "SIM_APN_PASSWORD"};

  QString field(const char* name, const char* more = "") const { return QString(name) + more + suffix_; }

  const int number_;
  const QString suffix_;
};

// The second SIM card has commands of its own. They are known by a range that ends before it begins.
class CommDeviceCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  bool isSecondSim() const { return command_.last < command_.first; }

  Kind kindOf(const Row& device) const {
    if (device.integer("DEVICENO") == kBoard) return device.integer("ETHERNETFLAGS") & 1 ? BoardWithEthernet : Board;
    const int type = device.integer("EXPANDERTYPE");
    const int last = panel_.model == PanelModel::Drovanteer10 ? Mobile : Wifi;
    return type >= 1 && type + kTypeOfKind <= last ? Kind(type + kTypeOfKind) : Empty;
  }

  CodecRequest upload() override {
    ByteWriter out;
    out.byte(kRequestRecords).byte(spec_.code).byte(command_.first);
    if (isSecondSim()) out.byte(2);
    return {.payload = out.data()};
  }

  CodecRequest download() override {
    CodecRequest request = RecordCodec::download();
    const auto device = stored(deviceKey(command_.first));
    if (device && kindOf(*device) == Mobile && !isSecondSim())
      request.followUps.push_back(secondSim("Download CommDevice SIM2"));
    return request;
  }

  Command secondSim(const QString& description) const {
    return {.request = command_.request,
            .record = spec_.record,
            .panel = panel_.number,
            .first = command_.first,
            .last = command_.first - 1,
            .description = description};
  }

  QByteArray encode(const Row& device) override {
    const Kind kind = kindOf(device);
    ByteWriter out;
    out.byte(device.integer("DEVICENO")).byte(kind);
    if (kind == Mobile) return out.bytes(SimCard(isSecondSim() ? 2 : 1).encode(device)).data();
    const RecordLayout& layout = device.integer("DEVICENO") == kBoard ? kBoardLayout : kExpanderLayout;
    return out.bytes(layout.encode(device, panel_.model)).data();
  }

  Row decode(QByteArrayView bytes, Row device) override {
    ByteReader in(bytes);
    const int number = in.byte().value_or(0);
    device.set("DEVICENO", number);
    const auto kind = in.byte();
    if (!kind) return device;
    const bool isExpander = *kind >= Serial && *kind <= Mobile;
    device.set("EXPANDERTYPE", isExpander ? *kind - kTypeOfKind : 0);
    if (number == kBoard) return decodePart(kBoardLayout, in.rest(), std::move(device));
    if (*kind != Mobile) return decodePart(kExpanderLayout, in.rest(), std::move(device));
    if (number == kLastSlot) return device.set("EXPANDERTYPE", 0).set("TAG", true);
    if (const auto sim = in.byte()) {
      device.set("SIM_NUMBER", *sim);
      SimCard(*sim == 1 ? 1 : 2).decode(in, stored(device).value_or(Row()), device);
    }
    return device;
  }

  void received(Row& device, CodecOutcome& outcome) override {
    if (device.boolean("TAG"))
      outcome.remarks << QString("WARNING : \r\nDrovanteer %1, Expander %2: Expander Type is set to None.")
                             .arg(panel_.number)
                             .arg(kLastSlot - 1);
    // A panel that answers with the first card again is not asked without end.
    if (device.integer("SIM_NUMBER") == 1 && command_.request == RequestType::Upload && !isSecondSim())
      outcome.followUps.push_back(secondSim("UpLoad CommDevice SIM2"));
  }

  // Slots don't vanish: what is no longer reported is empty.
  CodecRequest DoComplete() override {
    return {.changes = {{.kind = RecordChange::Update,
                         .table = spec_.table,
                         .row = panelKey().set("EXPANDERTYPE", 0).set("TAG", false),
                         .unconfirmed = true}}};
  }
};

}  // namespace

extern const CodecSpec TCmdCommDevices{
    .record = RecordType::CommDevice,
    .code = 0x37,
    .table = "COMMDEVICE",
    .layout = number("DEVICENO"),
    .replyHasLength = true,
    .zeroIsNone = true,
    .codec = makeA<CommDeviceCodec>,
};
