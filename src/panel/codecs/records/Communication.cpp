#include "panel/codecs/RecordCodec.h"

namespace {

// The first account holds a station as well: SSAAAA.
constexpr int kStation = 10000;

void writeFirstAccount(const Row& row, ByteWriter& out) {
  const int both = row.integer("DIALACC1");
  out.byte(both / kStation).word(both % kStation);
}
void readFirstAccount(ByteReader in, Row& row) {
  const int station = *in.byte();
  row.set("DIALACC1", station * kStation + *in.word());
}

}  // namespace

extern const CodecSpec TCmdCommunication{
    .record = RecordType::Comms,
    .code = 0x37,
    .table = "COMMS",
    .key = RecordKey::Panel,
    .layout =
        {
            dialDigits("PABXPHONE"),
            dialDigits("FIRSTPHONE"),
            dialDigits("SECONDPHONE"),
            dialDigits("SERVICEPHONE"),
            dialDigits("CALLBACKPHONE"),
            dialDigits("COMPUTERPHONE"),
            number("FORMAT"),
            number("COMMSFLAGS").bytes(2),
            number("TESTCALL"),
            timeOfDay("TESTCALLTIME"),
            numbers("BUFFERSIZE", "NETWORK"),
            numbers("COMPUTER", "AREA", "STU").bytes(2),
            numbers("ENCRYPTIONKEY", "NORINGS", "NOCALLS"),
            number("SYSTEM").bytes(2),
            custom(3, writeFirstAccount, readFirstAccount),
            series("DIALACC%1", 2, 16).bytes(2),
            number("DIALOPTIONS2"),
        },
};
