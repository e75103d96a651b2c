#pragma once

#include "panel/codecs/RecordCodec.h"

// All record types that are exchanged with panels. To add one:
//
//   1. Declare it in a file of its own, or of its family, such as AreaLinks.cpp:
//        const CodecSpec TCmdAreaLink{.record = RecordType::AreaLink, .code = 0x3D, .table = "AREALK", .layout =
//        {...}};
//   2. Name it here and in the list in Codecs.cpp.
//   3. Add a line to the cases in tests/codecs: a row, its bytes, and what differs.
//
// RecordLayout.h has the kinds of entry, RecordCodec.h what else a declaration can say. If that doesn't suffice, derive
// a class from RecordCodec that overrides one step, and name it in the declaration: .codec = makeA<MyCodec>.

extern const CodecSpec TCmdAreaLink;
extern const CodecSpec TCmdAreas;
extern const CodecSpec TCmdRelayMap;
extern const CodecSpec TCmdVault;
