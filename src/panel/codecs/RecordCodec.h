#pragma once

#include <QSet>

#include "core/records/ArmingStationNumbers.h"
#include "panel/codecs/Codec.h"
#include "panel/codecs/RecordLayout.h"

// Command bytes that all record types share.
enum PanelCommand : quint8 {
  kRequestRecords = 0x25,
  kDoorTrigger = 0x76,  // the second event flag of an arming station or a door
  kToExpanderBus = 0x7C,
  kBlock = 0x7D,  // several records in one reply
  kToExpander = 0x7E,
  kDescription = 0x98
};

// What a record is found by, after system and panel.
enum class RecordKey {
  Panel,     // each panel has one
  Device,    // DEVICENO, which stands in the record
  Counted,   // DEVICENO, counted from the command's first device: the record doesn't name it
  SubDevice  // DEVICENO is the command's master, SUBDEVICENO stands in the record
};

// A command without a record, such as "isolate": command byte, code, device number.
struct ControlBytes {
  RequestType request;
  quint8 command;
  std::optional<quint8> code = {};
  bool withLast = false;  // then a byte from the command's last device: a time
};

// How the live state of devices is asked for and answered. The answer names the first device; each state that follows
// belongs to the next one.
struct StatusBytes {
  quint8 request = 0;  // 0: there is none
  quint8 reply = 0;
  int numberBytes = 1;
  int stateBytes = 1;
  bool withLast = true;  // false: one device at a time
};

struct CodecSpec;
using CodecMaker = std::unique_ptr<TCommandBase> (*)(const CodecSpec& spec, const QueuedCommand& command,
                                                     const PanelFacts& panel, const RowSource& rows);
template <class T>
std::unique_ptr<TCommandBase> makeA(const CodecSpec& spec, const QueuedCommand& command, const PanelFacts& panel,
                                    const RowSource& rows) {
  return std::make_unique<T>(spec, command, panel, rows);
}
class RecordCodec;

// One record type: all that sets it apart from the others. What no member can say is a small class derived from
// RecordCodec, named in codec.
struct CodecSpec {
  RecordType record;
  quint8 code = 0;  // names the record in requests and replies; 0: there are no records, only control and status
  QString table = {};
  RecordKey key = RecordKey::Device;
  RecordLayout layout = {};

  PanelModelSet models = Models::All;   // others are sent nothing
  PanelModelSet onlyDescriptions = {};  // these hold nothing of it but its descriptions
  int uploadNumbers = 0;  // a panel's only record is asked for with the first device's number, or the last one's too
  bool hasDelete = true;
  std::optional<Row> deletedAs = {};  // a delete sends this record in place of a number
  bool staysAfterUpload = false;      // otherwise what an upload doesn't confirm goes
  bool blocks = true;                 // the panel may answer with several records at once, if it has several
  bool replyHasLength = false;        // in a block records are as long as it says, otherwise as the layout
  bool wholeOnly = false;             // a record that is shorter or longer than the layout is refused
  bool zeroIsNone = false;            // a record with number 0 says that there is none
  bool oneByOne = false;              // a reply counts for the first requested device only

  quint8 descriptions = 0;  // the code by which its descriptions go; 0: it has none
  bool doorTriggers = false;
  QString textWord = {};  // the field that makes up the description on panels that hold no descriptions

  std::vector<ControlBytes> controls = {};
  StatusBytes status = {};

  // The expander that the command's device is connected to; 0: the panel itself. Commands on records and status
  // requests go there, controls never.
  int (*expander)(const QueuedCommand& command) = nullptr;

  CodecMaker codec = makeA<RecordCodec>;
};

// Runs a CodecSpec. Derived classes override the step in which their record type differs.
class RecordCodec : public TCommandBase {
 public:
  RecordCodec(const CodecSpec& spec, const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows)
      : TCommandBase(command, panel, rows), spec_(spec) {}

  CodecRequest BuildCommand() override;
  CodecOutcome ProcessResp(quint8 command, QByteArrayView data) override;
  CodecOutcome AckReceived() override;

 protected:
  // Whether the panel is sent this command at all.
  virtual bool isSent() const { return true; }

  virtual CodecRequest upload();
  virtual CodecRequest download();
  virtual CodecRequest deleteRecord();
  virtual CodecRequest requestStatus();
  virtual CodecRequest control();
  virtual CodecRequest DoComplete();  // the end of an upload: what no reply confirmed goes

  // The bytes of a stored record.
  virtual QByteArray encode(const Row& record) { return spec_.layout.encode(record, panel_.model); }
  // And back: adds to the row. Without the record's number nothing is stored.
  virtual Row decode(QByteArrayView bytes, Row record) {
    return spec_.layout.decode(bytes, panel_.model, std::move(record));
  }

  // What replies say. The record holds its key and what the layout read: add to it, and to the outcome what follows.
  virtual void received(Row& /*record*/, CodecOutcome& /*outcome*/) {}
  virtual void receivedDescription(int device, const QString& text, CodecOutcome& outcome);
  virtual CodecOutcome statusReply(QByteArrayView data);

  virtual QStringList eventFields(const Row& /*record*/) const { return spec_.layout.eventFlags(); }

  // Tools for these steps.
  bool holdsDescriptions() const { return panel_.model == PanelModel::Drovanteer10; }
  Row panelKey() const { return {{"SYSTEMNO", panel_.system}, {"DROVANTEERNO", panel_.number}}; }
  Row deviceKey(int device) const;
  std::optional<Row> stored(const Row& key) const;
  Row decodePart(const RecordLayout& part, QByteArrayView bytes, Row record) const;  // in a layout of its own
  Row afterChange(const Row& record) const;  // the stored record with what the row changes
  QByteArray numberBytes(int device) const;  // a device in requests is numbered as in its record
  void follow(std::vector<Command>& followUps, RequestType request, int first, int last) const;
  // What records of another type have in common with these, and a delete of all has taken along.
  void sendAgain(std::vector<Command>& followUps, RecordType type, const std::vector<RequestType>& requests) const;
  void nameEvent(int event, const QString& name, CodecOutcome& outcome);  // unless it has one
  QByteArray statusOf(int device, QByteArrayView state) const;            // a status reply for the control windows
  int expanderAddress() const;                                            // of the expander that the command is for
  QByteArray toExpander(const QByteArray& payload) const;                 // unchanged when the panel itself is meant
  static QByteArray routed(int address, const QByteArray& payload);      // by the panel, to what has this address there
  QByteArray describe(int device, const QString& text) const;            // a description on its way to the panel
  QString textWord(const QVariant& number) const;                        // what a word's number stands for
  static bool isLonger(const QString& stored, const QString& received);  // the panel has no more than its beginning

  const CodecSpec& spec_;

 private:
  struct Records {
    quint8 code;
    std::vector<QByteArrayView> each;
  };
  Records split(quint8 command, QByteArrayView data) const;

  CodecRequest description() const;
  CodecRequest doorTrigger() const;
  CodecOutcome recordReply(const std::vector<QByteArrayView>& records);
  CodecOutcome ProcessDescriptionReply(QByteArrayView data);
  CodecOutcome ProcessDoorEventFlagTriggerReply(const std::vector<QByteArrayView>& records);
  void fetch(int device, std::vector<Command>& followUps) const;
  void describeByTextWord(Row& record) const;
  QList<int> eventsOf(const Row& record) const;
  void AddNewEvents(const QList<int>& events, CodecOutcome& outcome);

  QString numberField() const { return spec_.key == RecordKey::SubDevice ? "SUBDEVICENO" : "DEVICENO"; }
  QSet<int> namedEvents_;
};
