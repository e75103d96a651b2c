#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "base/ByteReader.h"
#include "base/ByteWriter.h"
#include "core/records/PanelModel.h"
#include "database/Row.h"

// A part of a group of bits. {"POLLDGP", 7} is a Boolean field, {"DGPTYP", 0, 7} a number of 7 bits. Several parts may
// carry one field: {"FLAGS", 5, 1, 4} has bit 4 of FLAGS at bit 5.
struct BitPart {
  QString field;
  int bit = 0;           // the lowest bit in the record
  int width = 0;         // 0: a Boolean field
  int from = 0;          // the lowest bit of the field's value
  int readWidth = 0;     // when fewer bits are read than written
  bool onlyOne = false;  // an integer field of which 1 alone sets the bit
  bool mustFit = false;  // a larger value is a RangeError; otherwise its higher bits are dropped
};

// How a panel's record is laid out in bytes: its entries in order, each with its width and rules, so offsets follow. A
// layout is put together from smaller ones, down to those of one entry:
//
//   const RecordLayout layout = {
//       number("DEVICENO").on(Models::V8),
//       number("DEVICENO").bytes(2).on(Models::Drovanteer10),
//       number("MAPTOEVENTFLAGNO").offset(-1).zeroAs(255),
//       bits({{"TIMEZONE", 0, 6}, {"RELAYINVERTED", 6}, {"INACTIVEDURINGTZ", 7}}),
//   };
//
// Numbers go low byte first. One that doesn't fit its bytes is a RangeError, unless the entry says cut(). A field that
// is not wholly inside a reply isn't in the row either, and so keeps its stored value.
class RecordLayout {
 public:
  struct Entry;
  using Write = std::function<void(const Entry&, const Row&, ByteWriter&)>;
  using Read = std::function<void(const Entry&, ByteReader, Row&)>;

  enum class Reading { Nothing, Zero, Keep };
  struct Entry {
    QString field;
    int width = 1;
    Write write;
    Read read;
    PanelModelSet models = Models::All;
    bool writeOnly = false;
    bool missingIsNothing = false;

    int offset = 0;  // of the value on the wire
    bool cut = false;
    std::optional<int> nothing;  // what is sent for nothing; otherwise the same as for 0
    std::optional<int> zero;     // what is sent for 0
    std::vector<std::pair<quint32, Reading>> readings;

    bool isEventFlag = false;
    std::vector<BitPart> parts;
    int characters = 0;  // of a text
    bool endOfDay = false;
    bool mustBeValid = false;
    bool firstDecides = false;
    QString otherwise;
    QDate impossible;
    Row sets;
  };

  RecordLayout() = default;
  RecordLayout(std::initializer_list<RecordLayout> parts);
  RecordLayout(Entry entry) { entries_.push_back(std::move(entry)); }

  int size(PanelModel model) const;
  QByteArray encode(const Row& row, PanelModel model) const;
  Row decode(QByteArrayView bytes, PanelModel model, Row row = {}) const;  // adds to the row

  RecordLayout only(const QString& field) const;

  // The stored text of which the panel holds no more than the beginning stays: takes it out of a decoded row.
  void keepLongerTexts(Row& received, const Row& stored, PanelModel model) const;
  bool hasTexts() const;
  QStringList eventFlags() const;

  // Options. Each counts for all entries of the layout.
  RecordLayout& on(PanelModelSet models);  // only these models have it
  RecordLayout& writeOnly();               // sent, never read
  RecordLayout& missingIsNothing();        // when a reply ends before it, the field becomes empty
  RecordLayout& andSets(const QString& field, const QVariant& value);  // reading it also sets this

  // Of numbers.
  RecordLayout& bytes(int width);
  RecordLayout& offset(int offset);   // -1: a stored 5 travels as 4
  RecordLayout& cut();                // the low bytes of a larger value are sent
  RecordLayout& nothingAs(int wire);  // nothing travels so, both ways
  RecordLayout& zeroAs(int wire);     // 0 travels so, both ways
  RecordLayout& sendNothingAs(int wire);
  RecordLayout& sendZeroAs(int wire);
  RecordLayout& readNothing(int wire);  // this byte reads as nothing
  RecordLayout& readZero(int wire);
  RecordLayout& keepOn(int wire);  // this byte leaves the field as it is

  // Of times, dates, digits and area pairs.
  RecordLayout& endOfDay();                       // 24:00 stands for 23:59:59
  RecordLayout& mustBeValid();                    // an impossible time spoils the reply; otherwise it is passed over
  RecordLayout& otherwise(const QString& field);  // an empty date is this field's
  RecordLayout& impossibleAs(QDate date);         // an impossible date reads as this one
  RecordLayout& readAsDialDigits();
  RecordLayout& firstDecides();  // an area group is known by an empty first byte

 private:
  template <class Change>
  RecordLayout& each(Change change) {
    for (Entry& entry : entries_) change(entry);
    return *this;
  }

  std::vector<Entry> entries_;
};

// The kinds of entry.
RecordLayout number(const QString& field);
template <class... More>
RecordLayout numbers(const More&... fields) {
  return {number(fields)...};
}
// Numbers of event flags: those without a name are given one.
RecordLayout eventFlag(const QString& field);
template <class... More>
RecordLayout eventFlags(const More&... fields) {
  return {eventFlag(fields)...};
}
RecordLayout series(const QString& pattern, int first, int last);  // numbers: "LED%1AREA", 1, 16
RecordLayout ipAddress(const QString& prefix);                     // "GATEWAY_": GATEWAY_IP3 to GATEWAY_IP0
RecordLayout bits(std::vector<BitPart> parts, int bytes = 1);
RecordLayout yesOrNo(const QString& field);  // a byte: 1 is sent for true, and all but 0 reads so
RecordLayout padding(int bytes);

RecordLayout signMagnitude(const QString& field);      // a word, bit 15 is the sign
RecordLayout magnitudeThenSign(const QString& field);  // a byte, then 80 when negative
RecordLayout percent(const QString& field);            // 100 travels as 255

RecordLayout text(const QString& field, int bytes);        // filled up with zeros
RecordLayout textToEnd(const QString& field, int atMost);  // only as long as it is; the record ends with it
RecordLayout blob(const QString& field, int bytes);        // 0: all that follows

// Two digits a byte, ten in all, and then their count; without the count in a width of 5 bytes.
RecordLayout packedCode(const QString& field);
RecordLayout dialDigits(const QString& field);  // may hold P for a pause, and #

RecordLayout timeOfDay(const QString& field);  // hour and minute
RecordLayout date(const QString& field);       // day, month and year

// An area (its number, 0) or an area group (0, its number), as AREAV10 and AREAGROUPTYPE hold it.
RecordLayout areaPair();

// What no other kind can say. The functions get exactly these bytes to write or to read.
RecordLayout custom(int bytes, std::function<void(const Row&, ByteWriter&)> write,
                    std::function<void(ByteReader, Row&)> read);

// Texts in panel records: Latin-1, other characters as "?", at most so many.
QByteArray panelText(const QString& text, int atMost);
