#include "core/work/transfers/Requests.h"
#include "panel/codecs/RecordCodec.h"

// A reporting path is too large for one message. It travels in parts; a command's last number says which.

namespace {

enum Part { Reporting, Dialling, Ip, Encryption, User = 5 };

const RecordLayout kReporting = {
    numbers("PRIORITYNO", "LOCATION", "LOCATIONSLOT"),
    yesOrNo("CONNECTIONTYPE"),
    numbers("TASKTOBACKUP", "FORMAT", "SUBFORMAT", "FORMATFLAGS", "FILTEROPTION", "EVENTREPORTINGFLAGS"),
    areaPair(),
    number("TIMEZONE"),
    number("STATIONNO").bytes(2).keepOn(0),  // a converted panel lacks the one that it had as a V8
    number("ACCOUNTNO").bytes(3),
    numbers("MESSAGERETRIES", "EVENTREPLYTIMEOUT"),
    number("TIMEOUT").bytes(2),
    packedCode("PASSWORD").bytes(5).readAsDialDigits(),
    numbers("PASSWORDATTEMPTS", "TESTCALL"),
    timeOfDay("TESTCALLTIME"),
    number("HEARTBEATRATE").bytes(2),
    text("DESCRIPTION", 16),
    numbers("TESTCALLDAYOFWEEK", "MULTIBREAKALARMTIMER", "CONNECTIONTIMEOUT", "CONNECTIONRETRIES", "EXTRAFLAGS"),
};
const RecordLayout kDialling = {
    numbers("MODEMFLAGS", "NORINGS", "NOCALLS"),
    dialDigits("PABXPHONE"),
    dialDigits("FIRSTPHONE"),
    dialDigits("SECONDPHONE"),
    padding(12),
    number("REDIALCOUNT"),
};
const RecordLayout kIp = {
    bits({{"IPFLAGS", 0, 2}, {"DYNAMICIP", 2}, {.field = "CLIENT", .bit = 3, .onlyOne = true}}),
    number("LISTENINGPORTNUMBER").bytes(2),
    ipAddress("SEND_TO_"),
    number("PORTNUMBER").bytes(2),
};
const RecordLayout kShortKey = {blob("ENCRYPTION_KEY", 16).andSets("KEYLENGTH", 0), number("ENCRYPTIONTYPE")};
const RecordLayout kLongKey = {blob("ENCRYPTION_KEY", 32).andSets("KEYLENGTH", 1), number("ENCRYPTIONTYPE")};
const RecordLayout kUser = {text("USERNAME", 30), text("PASSWORD2", 16)};

const RecordLayout* layoutOf(int part, bool hasLongKey) {
  switch (part) {
    case Reporting:
      return &kReporting;
    case Dialling:
      return &kDialling;
    case Ip:
      return &kIp;
    case Encryption:
      return hasLongKey ? &kLongKey : &kShortKey;
    case User:
      return &kUser;
    default:
      return nullptr;
  }
}

class CommPathCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

 private:
  CodecRequest upload() override {
    ByteWriter out;
    out.byte(kRequestRecords).byte(spec_.code).byte(command_.last).byte(command_.first).byte(command_.first);
    return {.payload = out.data()};
  }

  CodecRequest download() override {
    auto path = stored(deviceKey(command_.first));
    const RecordLayout* layout = path ? layoutOf(command_.last, path->integer("KEYLENGTH") == 1) : nullptr;
    if (!layout || (command_.last == User && path->text("USERNAME").isEmpty())) return {};
    CodecRequest request;
    if (command_.last == Ip && path->integer("IPFLAGS") < 0) {
      path->set("IPFLAGS", 0);
      request.changes = {
          {.kind = RecordChange::Update, .table = spec_.table, .row = deviceKey(command_.first).set("IPFLAGS", 0)}};
    }
    ByteWriter out;
    out.byte(spec_.code).byte(command_.last).byte(command_.first).bytes(layout->encode(*path, panel_.model));
    request.payload = out.data();
    return request;
  }

  CodecRequest deleteRecord() override {
    return {.payload = ByteWriter().byte(spec_.code).byte(Reporting).byte(command_.last).data()};
  }

  // Queued while nobody could say whether the panel knows users of paths. Now it has said its version.
  CodecRequest control() override {
    if (!hasCommPathUser(panel_.version, panel_.build)) return {};
    return command_.request == RequestType::UploadCommPathUser     ? upload()
           : command_.request == RequestType::DownloadCommPathUser ? download()
                                                                   : CodecRequest();
  }

  Row decode(QByteArrayView bytes, Row path) override {
    ByteReader in(bytes);
    const auto part = in.byte(), number = in.byte();
    if (!number) return path;
    path.set("DEVICENO", *number);
    constexpr int kShortKeyRecord = 19;
    const RecordLayout* layout = layoutOf(*part, bytes.size() > kShortKeyRecord);
    return layout ? decodePart(*layout, in.rest(), std::move(path)) : path;
  }
};

}  // namespace

extern const CodecSpec TCmdCommPath{
    .record = RecordType::CommPath,
    .code = 0x40,
    .table = "COMMPATH",
    .layout = number("DEVICENO"),
    .replyHasLength = true,
    .zeroIsNone = true,
    .codec = makeA<CommPathCodec>,
};
