#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "core/CommandQueue.h"
#include "core/PanelModel.h"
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
  int reportedType = 0;                         // what the panel calls itself: 6, 7, 8, 10, 16, 17; 0: not yet known
  QString version;                              // of its firmware, such as "V10-06"; empty: not yet known
  int build = 0;
};

// One step that a reply takes on the stored records.
struct RecordChange {
  enum Kind { Store, Delete };  // Store changes only the fields that the row holds, and makes the record if need be
  Kind kind = Store;
  QString table;
  Row row;  // for Delete the key fields alone, or the first of them: all records below
};

// What follows from a command or a reply. The engine carries all of it out in one transaction; remarks and status
// replies go to the operator afterwards.
struct CodecOutcome {
  bool understood = true;  // false: the reply is not one that this command waits for
  int lastDevice = 0;      // the last device that the reply covered; the engine asks for the rest
  std::vector<RecordChange> changes;
  std::vector<Command> followUps;
  QList<QByteArray> statusReplies;  // for the control windows: record type, panel word, then the codec's own
  QStringList remarks;              // for the message window
};

struct CodecRequest {
  QByteArray payload;  // command byte and data, without frame; empty: there is nothing to send and the command is done
  std::vector<Command> followUps;  // queued with the first send
  QStringList remarks;
};

// Turns one queued command into the bytes of a request, and the panel's answer into changes of the stored records. Made
// for each execution of a command. It sees rows and bytes, never a table, a window or the engine. Values that don't fit
// the wire are a RangeError from build().
class Codec {
 public:
  Codec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows)
      : command_(command), panel_(panel), rows_(rows) {}
  virtual ~Codec() = default;

  virtual CodecRequest build() = 0;
  virtual CodecOutcome reply(quint8 command, QByteArrayView data) = 0;
  virtual CodecOutcome acknowledged() { return {}; }
  virtual CodecOutcome refused(quint8 /*code*/) { return {}; }

 protected:
  const QueuedCommand command_;
  const PanelFacts panel_;
  const RowSource& rows_;
};

// The codec of the command's record type; nullptr for a type that is never sent.
std::unique_ptr<Codec> makeCodec(const QueuedCommand& command, const PanelFacts& panel, const RowSource& rows);
