#pragma once

#include <QVariantList>
#include <optional>
#include <set>

#include "core/records/RecordTypes.h"

class EditorWindow;
class KeyRow;
enum class EditorCommand;
struct DeviceRange;
struct EditorSpec;
struct TableSchema;

// What an editor sends to the panel and fetches from it.
class RecordTransfers {
 public:
  RecordTransfers(EditorWindow& window, const KeyRow& keys, const EditorSpec& spec, const TableSchema& schema)
      : window_(window), keys_(keys), spec_(spec), schema_(schema) {}

  bool CanUpDownLoad() const;  // while this record is shown

  // The panel learns of a change; queued in the change's own transaction.
  void DownloadSavedRecord(const QVariantList& key);
  void recordDeleted(const QVariantList& key);

  // Upload or Download. The operator is asked, starting at the shown record.
  void UpDownLoadDialog(EditorCommand command);

 private:
  // A key as requests name it.
  struct Address {
    int panel;
    int master;
    int number;
  };
  Address addressOf(const QVariantList& key) const;
  bool travels(const Address& record) const;
  bool isNoneHere(int panel) const;
  std::set<int> losesUnseen(const DeviceRange& range) const;  // the panels that a download would take it from
  void keepToRecordType(DeviceRange& range) const;
  NumberRange numbersOf(int panel) const;  // that the panel holds
  std::optional<NumberRange> numbersInUse() const;
  bool hasMaster() const;
  bool isOnePerPanel() const;

  EditorWindow& window_;
  const KeyRow& keys_;
  const EditorSpec& spec_;
  const TableSchema& schema_;
};
