#include "panel/codecs/RecordCodec.h"

namespace {

// The code with which we log in. It is kept in the panel's own row.
class SecurityPasswordCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  // From now on the panel takes no other, whether or not the operator who changed it still waits for this.
  CodecOutcome AckReceived() override {
    CodecOutcome outcome{.statusReplies = {accepted(true)}};
    if (command_.request != RequestType::Download || command_.data.isEmpty()) return outcome;
    Row panel = panelKey();
    panel.set("SECPASSWD", command_.data);
    outcome.changes.push_back({.kind = RecordChange::Update, .table = spec_.table, .row = panel});
    return outcome;
  }
  CodecOutcome NakReceived(quint8 /*code*/) override { return {.statusReplies = {accepted(false)}}; }

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    CodecOutcome outcome = RecordCodec::ProcessResp(command, data);
    for (RecordChange& change : outcome.changes) change.kind = RecordChange::Update;
    return outcome;
  }

 private:
  // A new one comes with the command.
  QByteArray encode(const Row& panel) override {
    static const RecordLayout sent = packedCode("SECPASSWD").bytes(5);
    return sent.encode(command_.data.isEmpty() ? panel : Row{{"SECPASSWD", command_.data}}, panel_.model);
  }

  QByteArray accepted(bool yes) const {
    return ByteWriter().byte(quint8(spec_.record)).word(panel_.number).byte(yes).data();
  }
};

}  // namespace

extern const CodecSpec TCmdSecPasswd{
    .record = RecordType::SecurityPassword,
    .code = 0x4A,
    .table = "DROVA",
    .key = RecordKey::Panel,
    .layout = dialDigits("SECPASSWD"),
    .staysAfterUpload = true,
    .codec = makeA<SecurityPasswordCodec>,
};
