#include "panel/codecs/RecordCodec.h"

namespace {

constexpr int kInMinutes = 0x8000;
constexpr int kKeyBytes = 16;

void writeTimeOut(const Row& row, ByteWriter& out) {
  const int time = row.integer("ETHERNET_TIMEOUT");
  if (time >= kInMinutes) throw RangeError("The Ethernet time-out is too long: " + std::to_string(time));
  out.word(time + (time > 0 && row.boolean("MINS") ? kInMinutes : 0));
}
// No time-out has no unit.
void readTimeOut(ByteReader in, Row& row) {
  const int time = *in.word();
  row.set("MINS", time > kInMinutes).set("ETHERNET_TIMEOUT", time % kInMinutes);
}

// The key never comes back from a panel: a stored one stays, and without one there are zeros.
class IpConfigurationCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  void received(Row& configuration, CodecOutcome& outcome) override {
    configuration.remove("TAG");  // this table has none
    outcome.changes.push_back({.kind = RecordChange::Add,
                               .table = spec_.table,
                               .row = panelKey().set("ENCRYPTION_KEY", QByteArray(kKeyBytes, '\0'))});
  }
};

}  // namespace

extern const CodecSpec TIpConfigCmd{
    .record = RecordType::IpConfiguration,
    .code = 0x80,
    .table = "IPCFG",
    .key = RecordKey::Panel,
    .layout =
        {
            RecordLayout{
                number("PROTOCOL_SETTINGS"),
                ipAddress("DROVANTEER_"),
                ipAddress("CID_CS1_"),
                ipAddress("CID_CS2_"),
                ipAddress("CID_CS3_"),
                ipAddress("MGR_SW1_"),
                ipAddress("MGR_SW2_"),
                ipAddress("GATEWAY_"),
                number("NETMASK"),
                number("PORTNUMBER").bytes(2),
            }
                .cut(),
            custom(2, writeTimeOut, readTimeOut),
            number("EVENT_REPLY_TIMEOUT").cut(),
            blob("ENCRYPTION_KEY", kKeyBytes).writeOnly(),
            numbers("LINK_FAIL", "HEARTBEAT_FAIL", "CID_SITE_FAIL", "HARDWARE_FAIL").cut(),
        },
    .deletedAs = Row{{"DROVANTEER_IP0", 1}},
    .staysAfterUpload = true,
    .codec = makeA<IpConfigurationCodec>,
};
