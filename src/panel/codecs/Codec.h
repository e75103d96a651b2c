#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/records/PanelModel.h"
#include "core/site/queue/CommandQueue.h"
#include "database/Row.h"

// Stored records as a codec sees them: to look up, never to change. In a test a small map.
class RowSource {
 public:
  virtual ~RowSource() = default;
  virtual std::optional<Row> find(const QString& table, const QVariantList& key) const = 0;
  virtual Rows rows(const QString& table, const QVariantList& prefix) const = 0;  // in key order
};

// The panel that a command is for, found once for each command.
struct PanelFacts {
  int system = 1;
  int number = 1;
  PanelModel model = PanelModel::Drovanteer10;  // by the panel table's NODETYPE
  int reportedType = 0;                         // what the panel calls itself: 6, 7, 8, 10, 16, 17; 0: unknown
  QString version;                              // of its firmware, such as "V10-06"; empty: unknown
  int build = 0;
  bool running = false;       // the engine talks to it; without that nothing above but the model is known
  bool hasUserMemory = true;  // the KVZ module is fitted, or not known not to be
  QByteArray reader;          // the last status reply of type Reader; forgotten when a DownloadReader has been built
};

// One step that a command or a reply takes on the stored records. The row's key fields say which record is meant; when
// some of the last ones are missing, all records below.
struct RecordChange {
  enum Kind {
    Store,   // changes only the fields that the row holds, and makes the record if need be
    Add,     // makes the record; one that exists stays as it is, and counts as confirmed by an upload
    Update,  // as Store, but makes none
    Delete
  };
  Kind kind = Store;
  QString table;
  Row row;
  bool unconfirmed = false;  // Update and Delete: only records whose TAG says that an upload has not confirmed them
  QString numbered = {};     // Store: a record that this makes gets the next number of all in this field

  friend bool operator==(const RecordChange&, const RecordChange&) = default;
};

// What follows from a reply. The engine carries all of it out in one transaction; remarks and status replies go to the
// operator afterwards.
struct CodecOutcome {
  bool understood = true;  // false: the reply is not one that this command waits for
  int lastDevice = 0;      // the last device that the reply covered; the engine asks for the rest
  std::vector<RecordChange> changes;
  std::vector<Command> followUps;
  QList<QByteArray> statusReplies;  // for the control windows: record type, panel word, then the codec's own
  QStringList remarks;              // for the message window
  QStringList otherNames;           // users who are called otherwise here; told when the upload is done
  QString error;  // the command counts as failed, for this reason; the changes are stored all the same
};

struct CodecRequest {
  QByteArray payload;  // command byte and data, without frame; empty: there is nothing to send and the command is done
  std::vector<RecordChange> changes;  // stored with the first send, or at once when there is nothing to send
  std::vector<Command> followUps;     // queued likewise
  QStringList remarks;
};

// Turns one queued command into the bytes of a request, and the panel's answer into changes of the stored records. Made
// for each execution of a command. It sees rows and bytes, never a table, a window or the engine.
//
// Values that don't fit the wire are a RangeError from BuildCommand(). A reply that can't be read is a
// std::runtime_error from ProcessResp(); nothing of it is stored.
//
// RequestType::UploadComplete sends nothing: its changes remove what the panel no longer holds. Run it when no upload
// or description upload of its record type waits for the panel any more, and never after one of them has failed.
class TCommandBase {
 public:
  TCommandBase(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows)
      : command_(command), panel_(panel), rows_(rows) {}
  virtual ~TCommandBase() = default;

  virtual CodecRequest BuildCommand() = 0;
  virtual CodecOutcome ProcessResp(quint8 command, QByteArrayView data) = 0;
  virtual CodecOutcome AckReceived() { return {}; }
  virtual CodecOutcome NakReceived(quint8 /*code*/) { return {}; }

 protected:
  const QueuedCommand command_;
  const PanelFacts panel_;
  const RowSource& rows_;
};

// The codec of the command's record type; nullptr for a type that is never sent.
std::unique_ptr<TCommandBase> makeCodec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows);
