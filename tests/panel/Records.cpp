/*
 * Stores a panel's records as raw bytes in a map sorted by node, code and device, and answers
 * reads and writes of them. For numbered records, a write takes the device from the head of the
 * data, and data that ends right after the number deletes. A read walks the sorted map over the
 * wanted range and packs records of equal length into one answer. Descriptions have a map of their
 * own, and events go as records into two ring buffers. The width of the numbers depends on the
 * model, so reads and writes both ask numberWidth().
 */
#include "panel/Records.h"

#include <QDataStream>
#include <QMap>
#include <algorithm>
#include <iterator>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"

namespace sim {
namespace {

enum RecordCode : quint8 {
  CardReader = 0x16,
  User = 0x17,
  UserModule = 0x1D,
  PanelLinkRelays = 0x1C,
  Communication = 0x37,  // the panel's options and, on newer panels, its communication devices
  Printer = 0x40,        // and, on newer panels, the communication paths
  AlarmBuffer = 0x44,
  AlarmBufferRecord = 0x45,
  AccessBuffer = 0x46,
  AccessBufferRecord = 0x47,
  RasLeds = 0x4E,
  RecordBlock = 0x7D,
  Description = 0x98,
};

// Records that begin with the number of their device, and how many bytes that takes. All others exist once.
constexpr struct {
  // Width 0 means that the model has one such record only: 0x40 is single on V8 and has two-byte
  // numbers otherwise.
  quint8 code, v8, v10;
} kNumbered[] = {
    {0x11, 1, 1}, {0x12, 1, 1}, {0x13, 1, 1}, {0x15, 1, 1}, {0x17, 2, 2}, {0x1B, 1, 1}, {0x1C, 1, 1},
    {0x1D, 2, 2}, {0x28, 1, 1}, {0x29, 1, 1}, {0x30, 2, 2}, {0x31, 1, 1}, {0x32, 1, 1}, {0x33, 1, 1},
    {0x34, 1, 1}, {0x37, 0, 1}, {0x38, 1, 2}, {0x3A, 1, 1}, {0x3B, 1, 2}, {0x3C, 1, 1}, {0x3D, 1, 1},
    {0x3E, 1, 1}, {0x3F, 1, 1}, {0x40, 0, 2}, {0x45, 2, 2}, {0x47, 2, 2}, {0x4B, 1, 1}, {0x4C, 1, 1},
    {0x4E, 1, 1}, {0x70, 1, 1}, {0x71, 1, 1}, {0x75, 1, 1}, {0x76, 1, 1},
};

constexpr QByteArrayView kSingle = "\x16\x19\x1A\x27\x35\x36\x37\x39\x40\x41\x43\x48\x49\x4F\x50\x80\x98";

constexpr quint8 kSoftTimeZone = 0x3F;
constexpr qsizetype kCommunicationOptionBytes = 89;
constexpr qsizetype kPrinterBytes = 3;
constexpr qsizetype kReaderBytes = 11;
constexpr qsizetype kDataBytes = 255;
constexpr int kBufferLength = 1000;

int number(QByteArrayView bytes, int width) {
  return int(ByteReader(bytes).number(width).value_or(0));
}

PanelFrame data(quint8 command, const QByteArray& bytes) {
  return {.code = PanelFrame::Data, .command = command, .data = bytes};
}

}  // namespace

bool Records::isRecordCode(quint8 code) {
  return kSingle.contains(char(code)) ||
         std::ranges::any_of(kNumbered, [=](const auto& entry) { return entry.code == code; });
}

int Records::numberWidth(quint8 code) const {
  const auto found = std::ranges::find(kNumbered, code, [](const auto& entry) { return entry.code; });
  return found == std::end(kNumbered) ? 0 : isV8_ ? found->v8 : found->v10;
}

// A second SIM card and the parts of a communication path count in the high byte.
int Records::deviceOf(quint8 code, const QByteArray& record) const {
  const int device = number(record, numberWidth(code));
  // A record that begins 03 06 02 is kept as 0x103, beside device 3, which it would otherwise
  // overwrite.
  const bool isSecondSim =
      code == Communication && record.startsWith(QByteArray{}.append(char(device)).append("\x06\x02"));
  return device | isSecondSim << 8;
}

// Gives 0 to 0 for records that exist once or when the request has no number, and nothing when the
// numbers are too short for a first and a last.
std::optional<Records::Range> Records::wanted(quint8 code, const QByteArray& numbers) const {
  const int width = numberWidth(code);
  if (width == 0 || numbers.isEmpty()) return Range{};
  if (code == Communication && !isV8_) {
    // Any second byte asks for the second SIM card: 03 alone means 3, 03 with another byte means
    // 0x103.
    const int device = quint8(numbers[0]) | (numbers.size() > 1) << 8;
    return Range{device, device};
  }
  if (code == Printer) return Range{number(numbers, 2), number(numbers, 2)};
  // The older model is asked for one soft time zone, and answers with all that follow.
  if (code == kSoftTimeZone && isV8_) return Range{number(numbers, 1), 0xFF};
  if (numbers.size() < 2 * width) return std::nullopt;
  return Range{number(numbers, width), number(numbers.sliced(width), width)};
}

// Some records only ever travel alone, and a block of users must be told apart by its length.
bool Records::fitsBlock(quint8 code, qsizetype length) const {
  if (code == User || code == UserModule) return isV8_ || length == 19 || length == 27 || length == 35 || length == 43;
  return code != RasLeds && numberWidth(code) > 0;
}

PanelFrame Records::upload(const QByteArray& request, quint8 node) const {
  if (request.isEmpty()) return {.code = PanelFrame::Undefined};
  const quint8 code = quint8(request[0]);
  if (code == Description) return descriptions(request.sliced(1));
  const auto range = wanted(code, request.sliced(1));
  if (!range) return {.code = PanelFrame::Undefined};

  QByteArray block;
  qsizetype length = 0;
  for (auto at = records_.lower_bound({node, code, range->first});
       at != records_.end() && at->first <= Key{node, code, range->last}; ++at) {
    const QByteArray& record = at->second;
    const bool isFirst = block.isEmpty();
    // The answer gives one length for all, so a record of another length ends the block, even
    // within the range.
    if (!isFirst && (record.size() != length || !fitsBlock(code, length))) break;
    // Two bytes go to the code and the length: of users with 19 bytes 13 fit, 2 + 13 * 19 = 249,
    // and a 14th would make 268. The first record is taken whatever its size.
    if (2 + block.size() + record.size() > kDataBytes && !isFirst) break;
    block += record;
    length = record.size();
  }
  // A reader without content reads as zeros, where other codes get a frame without data.
  if (block.isEmpty() && code == CardReader) return data(code, QByteArray(kReaderBytes, '\0'));
  if (block.isEmpty()) return {};
  if (block.size() == length) return data(code, block);
  return data(RecordBlock, ByteWriter().byte(code).byte(length).bytes(block).data());
}

PanelFrame Records::write(quint8 code, const QByteArray& data, quint8 node) {
  if (code == Description) return describe(data);
  if (code == PanelLinkRelays && data.size() > 1) {  // a run of relays, each with its event
    // 05 21 22 sets relay 5 to event 0x21 and relay 6 to 0x22, each a record of its own. A lone
    // number doesn't come here and deletes below.
    for (int i = 1; i < data.size(); ++i) {
      const int relay = quint8(data[0]) + i - 1;
      put(code, relay, ByteWriter().low(relay, 1).byte(quint8(data[i])).data(), node);
    }
    return {};
  }
  if (code == CardReader) {  // is written with three more bytes than it is read
    // Bytes 4 to 6 are dropped, so 14 written bytes leave the 11 that are read.
    put(code, 0, QByteArray(data).remove(4, 3), node);
    return {};
  }
  // On models that number these two records, only the length tells the single form, which is kept
  // as device 0, from the numbered ones.
  const bool isSingle = numberWidth(code) == 0 || (code == Communication && data.size() == kCommunicationOptionBytes) ||
                        (code == Printer && data.size() == kPrinterBytes);
  if (isSingle) {
    if (data.isEmpty())
      records_.erase({node, code, 0});
    else
      put(code, 0, data, node);
    return {};
  }
  if (data.size() < numberWidth(code)) return {};  // the end of a series
  const int device = deviceOf(code, data);
  if (data.size() > numberWidth(code)) {
    put(code, device, data, node);
    return {};
  }
  // Number 0 deletes all records of the code under this node. For a Printer record the high byte
  // alone decides: 0x0201 takes 0x0200 and 0x0202 with it.
  std::erase_if(records_, [&](const auto& entry) {
    const auto& [itsNode, itsCode, itsDevice] = entry.first;
    const bool isPartOfPath = code == Printer && itsDevice >> 8 == device >> 8;
    return itsNode == node && itsCode == code && (device == 0 || itsDevice == device || isPartOfPath);
  });
  return {};
}

std::optional<QByteArray> Records::find(quint8 code, int device, quint8 node) const {
  const auto found = records_.find({node, code, device});
  return found == records_.end() ? std::nullopt : std::optional(found->second);
}

std::vector<int> Records::devices(quint8 code) const {
  std::vector<int> numbers;
  for (const auto& [key, record] : records_)
    if (const auto& [node, itsCode, device] = key; node == 0 && itsCode == code) numbers.push_back(device);
  return numbers;
}

QByteArray Records::description(quint8 code, int device) const {
  const auto found = descriptions_.find({code, device});
  return found == descriptions_.end() ? QByteArray() : found->second;
}

// Devices without a description are passed over; an empty one for the last ends the answer.
PanelFrame Records::descriptions(const QByteArray& request) const {
  ByteReader reader(request);
  const quint8 code = reader.byte().value_or(0);
  const int first = reader.word().value_or(0);
  const int last = reader.word().value_or(0);
  ByteWriter answer;
  answer.byte(code);
  int reached = 0;
  for (auto at = descriptions_.lower_bound({code, first}); at != descriptions_.end(); ++at) {
    const auto& [key, text] = *at;
    if (key > std::pair(code, last)) break;
    // A full answer goes out without the closing entry for the last device, so its lack shows that
    // more may follow.
    if (answer.size() + 3 + text.size() > kDataBytes) return data(Description, answer.data());
    reached = key.second;
    answer.word(reached).byte(text.size()).bytes(text);
  }
  // With 1 to 10 asked for and texts for 2 and 5, the answer lists 2, 5 and an empty 10; a text
  // for 10 itself needs no such end.
  if (reached != last && answer.size() + 3 <= kDataBytes) answer.word(last).byte(0);
  return data(Description, answer.data());
}

PanelFrame Records::describe(const QByteArray& data) {
  ByteReader reader(data);
  const auto code = reader.byte();
  const auto device = reader.word();
  if (!code || !device) return {.code = PanelFrame::Undefined};
  // A length byte, even 0, stores a text. Without one the description is deleted, and device 0
  // then stands for all of the code.
  if (const auto length = reader.byte()) {
    descriptions_[{*code, *device}] = reader.bytes(*length).value_or(QByteArrayView()).toByteArray();
  } else {
    std::erase_if(descriptions_, [&](const auto& entry) {
      return entry.first.first == *code && (*device == 0 || entry.first.second == *device);
    });
  }
  return {};
}

void Records::save(QDataStream& out) const {
  // load() reads the fields in this same order, and the count is all that tells it where the
  // records end.
  out << QMap(descriptions_) << qsizetype(records_.size());
  for (const auto& [key, record] : records_) {
    const auto& [node, code, device] = key;
    out << node << code << device << record;
  }
}

void Records::load(QDataStream& in) {
  QMap<std::pair<quint8, int>, QByteArray> descriptions;
  qsizetype count = 0;
  in >> descriptions >> count;
  descriptions_ = descriptions.toStdMap();
  records_.clear();
  while (count-- > 0) {
    Key key;
    auto& [node, code, device] = key;
    in >> node >> code >> device;
    in >> records_[key];
  }
}

void Records::remember(const QByteArray& event) {
  // The type is the fifth byte, so an event needs at least five.
  const quint8 type = quint8(event[4]);
  const bool isAccess = (type >= 128 && type < 192) || type == 75 || type == 76;
  Ring& ring = rings_[isAccess];
  put(isAccess ? AccessBufferRecord : AlarmBufferRecord, ring.next, ByteWriter().word(ring.next).bytes(event).data());
  ring.next = (ring.next + 1) % kBufferLength;
  // Equal positions mean an empty buffer, so a full one gives up its oldest: after the 1000th
  // event next is 0 and oldest 1, which leaves 999 to read.
  if (ring.next == ring.oldest) ring.oldest = (ring.oldest + 1) % kBufferLength;

  ByteWriter header;
  header.byte(0).word(ring.oldest).word(ring.next);
  if (isV8_) header.zeros(6);
  put(isAccess ? AccessBuffer : AlarmBuffer, 0, header.word(kBufferLength).data());
}

}  // namespace sim
