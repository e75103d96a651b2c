#include "core/work/defaults/DefaultRecords.h"
#include "panel/codecs/RecordCodec.h"

// Each panel has one row of system options; four records share it. Only the main one can make it go.

extern const CodecSpec TCmdSysOpt{
    .record = RecordType::SystemOptions,
    .code = 0x36,
    .table = "SYSOPT",
    .key = RecordKey::Panel,
    .layout =
        {
            numbers("FILMLOW", "FILMOUT").bytes(2),
            numbers("TESTMODE", "RELAYCONTROLLER"),
            number("EVENTTEXT").bytes(2),
            number("NO_PREFIXDIGITS"),
            packedCode("SITECODEA").readAsDialDigits(),
            packedCode("SITECODEB").readAsDialDigits(),
            padding(3),
            number("FLAGS").bytes(3).cut(),
            signMagnitude("OFFSETA"),
            signMagnitude("OFFSETB"),
            number("TOTAREADISARM").bytes(2).on(Models::V8),
            areaPair().firstDecides().on(Models::Drovanteer10),
            bits({{"TIMEBEFOREROTATE", 0, 4}, {.field = "ROTATESPEED", .bit = 4, .width = 4, .mustFit = true}}),
            number("USEROFFSET").bytes(2),
            numbers("EOL_RESISTOR", "TIMEZONE_VALUE", "AREASEARCHTIMEZONE", "CARDLEARNRASNO").on(Models::Drovanteer10),
            number("DECREMENTTESTDAYSDURINGTZ").on(Models::Newest),
            text("EVENTTEXTDESC", 16).on(Models::Newest),
        },
};

namespace {

// A row that one of the small records makes gets the default options: empty ones would switch tamper monitoring off
// with the next download. It has no TAG, since the main record is still to be uploaded.
class SharedOptionsCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    CodecOutcome outcome = RecordCodec::ProcessResp(command, data);
    if (outcome.changes.empty()) return outcome;
    outcome.changes.back().row.remove("TAG");
    Row defaults = panelKey();
    defaults.merge(defaultSystemOptions(panel_.model));
    outcome.changes.insert(outcome.changes.begin(), {.kind = RecordChange::Add, .table = "SYSOPT", .row = defaults});
    return outcome;
  }
};

}  // namespace

extern const CodecSpec TCmdAutoReset{
    .record = RecordType::AutoReset,
    .code = 0x39,
    .table = "SYSOPT",
    .key = RecordKey::Panel,
    .layout =
        {
            number("TIMEBEFOREALARMISRESET"),
            number("ALARMGROUPRESET").offset(-1).sendZeroAs(0).readZero(255),
        },
    .hasDelete = false,
    .staysAfterUpload = true,
    .codec = makeA<SharedOptionsCodec>,
};

// What arming stations show.
extern const CodecSpec TCmdCustRas{
    .record = RecordType::CustomRas,
    .code = 0x43,
    .table = "SYSOPT",
    .key = RecordKey::Panel,
    .layout = textToEnd("CUSTOMRASTEXT", 32),
    .hasDelete = false,
    .staysAfterUpload = true,
    .codec = makeA<SharedOptionsCodec>,
};

namespace {

class NextServiceCodec : public SharedOptionsCodec {
 public:
  using SharedOptionsCodec::SharedOptionsCodec;

  // Without a date there is no next service. An impossible one stays out; the message is stored all the same.
  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    CodecOutcome outcome = SharedOptionsCodec::ProcessResp(command, data);
    if (outcome.changes.empty() || data.size() < 3) return outcome;
    const Row& options = outcome.changes.back().row;
    if (!options.has("SERVICEDATE"))
      outcome.remarks << QString("'%1/%2' is not a valid date").arg(quint8(data[0])).arg(quint8(data[1]));
    else if (options.isNothing("SERVICEDATE"))
      outcome.changes.clear();
    return outcome;
  }

 private:
  QByteArray encode(const Row& options) override {
    Row sent = options;
    if (const QDate date = sent.date("SERVICEDATE"); date.isValid())
      sent.set("SERVICEDATE", date.addYears(std::clamp(date.year(), 1900, 2255) - date.year()));
    return RecordCodec::encode(sent);
  }
};

}  // namespace

extern const CodecSpec TCmdNextService{
    .record = RecordType::NextService,
    .code = 0x49,
    .table = "SYSOPT",
    .key = RecordKey::Panel,
    .layout = {date("SERVICEDATE"), textToEnd("DESCRIPTION", 32)},
    .hasDelete = false,
    .staysAfterUpload = true,
    .codec = makeA<NextServiceCodec>,
};
