#include "core/records/UnseenRecords.h"
#include "panel/codecs/RecordCodec.h"

namespace {

// A keypad's card reader has a record of its own, which is read, changed and written back.
constexpr quint8 kReader = 0x16;
constexpr int kReaderBytes = 11;
constexpr int kToBeWritten = 0x80;  // in its fifth byte

class ArmingStationCodec : public RecordCodec {
 public:
  using RecordCodec::RecordCodec;

  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override {
    if (command == kReader) return readerReply(data);
    CodecOutcome outcome = RecordCodec::ProcessResp(command, data);
    // After the first sixteen the next one is 65.
    if (outcome.lastDevice >= 32 && outcome.lastDevice <= 64) outcome.lastDevice = 64;
    return outcome;
  }

 private:
  int keypadAddress() const { return command_.first <= 16 ? command_.first - 1 : command_.first - 49; }

  // Doors have their descriptions and triggers in the same records. Of doors that were never uploaded they can't be
  // sent again, so all stay.
  CodecRequest deleteRecord() override {
    CodecRequest request = RecordCodec::deleteRecord();
    if (command_.first != 0) return request;
    if (isUnseen(rows_.find("DROVA", {panel_.system, panel_.number}).value_or(Row()), RecordType::Door))
      request.followUps.clear();
    else
      sendAgain(request.followUps, RecordType::Door,
                {RequestType::DownloadDescription, RequestType::DownloadDoorTrigger});
    return request;
  }

  CodecRequest control() override {
    switch (command_.request) {
      case RequestType::UploadReader:
      case RequestType::UploadReaderFollowup:
        if (!isArmingStation(command_.first)) return {};
        return {.payload = routed(keypadAddress(), ByteWriter().byte(kRequestRecords).byte(kReader).data())};
      case RequestType::DownloadReader:
        return {.payload = readerToWrite()};
      default:
        return RecordCodec::control();
    }
  }

  CodecOutcome readerReply(QByteArrayView data) const {
    const QByteArray status = ByteWriter()
                                  .byte(quint8(RecordType::Reader))
                                  .byte(data.size())
                                  .bytes(data)
                                  .word(panel_.number)
                                  .byte(command_.last)
                                  .data();
    return {.lastDevice = command_.last, .statusReplies = {status}};
  }

  // The record that has just been read from this keypad, when it is still to be written.
  QByteArray readerToWrite() const {
    ByteReader in(panel_.reader);
    in.skip(1);
    const auto length = in.byte();
    const auto record = length ? in.bytes(*length) : std::nullopt;
    if (!record || in.word() != panel_.number || in.byte() != command_.first) return {};
    if (record->size() < kReaderBytes) throw RangeError("The record of the reader is too short.");
    const quint8 options = quint8((*record)[4]);
    if (!(options & kToBeWritten) || !stored(deviceKey(command_.first))) return {};
    return routed(keypadAddress(), ByteWriter()
                                       .byte(kReader)
                                       .bytes(record->first(4))
                                       .zeros(3)
                                       .byte(options & ~kToBeWritten)
                                       .bytes(record->sliced(5, kReaderBytes - 5))
                                       .data());
  }

  // Doors have theirs in the same reply.
  void receivedDescription(int device, const QString& text, CodecOutcome& outcome) override {
    if (isArmingStation(device)) RecordCodec::receivedDescription(device, text, outcome);
  }
};

}  // namespace

extern const CodecSpec TCmdArmStn{
    .record = RecordType::ArmingStation,
    .code = 0x32,
    .table = "RAS",
    .layout =
        {
            number("DEVICENO"),
            numbers("AREAGROUP", "MENUALARMGROUP").offset(-1).sendZeroAs(0),
            eventFlag("DOOREVENTFLAG"),
            number("RELAYCONTROLGROUP").on(Models::V8),
            number("RELAYCONTROLGROUP").bytes(2).on(Models::Drovanteer10),
            number("RASFLAGS").bytes(2),
            number("SPECIALFLAGS").cut(),
            series("LED%1AREA", 1, 16).on(Models::Drovanteer10),
        },
    .replyHasLength = true,
    .descriptions = 0x28,
    .doorTriggers = true,
    .controls =
        {
            {RequestType::Isolate, 0x07, 0x04},
            {RequestType::Deisolate, 0x07, 0x05},
            {RequestType::Open, 0x04, 0x04},
        },
    .status = {.request = 0x62, .reply = 0x63},
    .codec = makeA<ArmingStationCodec>,
};
