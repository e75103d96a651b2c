#include "panel/codecs/RecordCodec.h"

extern const CodecSpec TCmdConnection{
    .record = RecordType::ConnectionControl,
    .controls =
        {
            {RequestType::OpenConnection, 0x01, 0x01},
            {RequestType::GetAddress, 0x01, 0x02},
            {RequestType::TerminalMode, 0x01, 0x03},
            {RequestType::HangupConnection, 0x01, 0x04},
        },
};
