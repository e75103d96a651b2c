#pragma once

#include <QVariantList>
#include <vector>

#include "windows/editor/EditorSpec.h"

class EditorWindow;
class QHBoxLayout;
class TComboBox_M;
class TVEdit;
struct TableSchema;

// What the rules of the key ask of the editor that shows the record.
class KeyedRecord {
 public:
  virtual bool isNew() const = 0;
  virtual bool hasFocusInFields() const = 0;
  virtual void mayChange() = 0;
  virtual void ConfirmSaveChanges() = 0;
  virtual bool GotoRecord(const QVariantList& key) = 0;  // the first that begins so; false when there is none
  virtual void startNewAt(const QVariantList& key) = 0;
  virtual void newRecordMoved() = 0;  // it has another key now, and keeps what was typed into it

 protected:
  ~KeyedRecord() = default;
};

// The key of an editor's record, the row of edits that shows it, and what follows when the operator types or picks
// another. A typed key says where to go, never where to save: it becomes the key only when its record is shown.
class KeyRow {
 public:
  KeyRow(EditorWindow& window, KeyedRecord& record, const EditorSpec& spec, const TableSchema& schema);

  // The key of the shown record, stored or not. A part that the records don't have is 0.
  const QVariantList& key() const { return key_; }
  int system() const { return system_; }
  int value(const QString& column) const;
  int panel() const { return value("DROVANTEERNO"); }
  int number() const { return key_.isEmpty() ? 0 : key_.back().toInt(); }  // the last part
  PanelModel model() const;
  bool isAdmitted() const { return spec_.models.testFlag(model()); }
  bool isFixed(FixedRecords::Locks locked) const;  // one of the records that the system itself keeps, at least so far
  bool isOnePerPanel() const;                      // the panel is the whole key, and the record isn't the panel's own
  Row asRow() const;
  void setKey(const QVariantList& key) { key_ = key; }
  QVariantList keyOf(int panel, int number) const;

  QHBoxLayout* layout() const { return layout_; }  // for the window to take
  const std::vector<TVEdit*>& edits() const { return edits_; }
  TVEdit* edit(const QString& column) const;  // nullptr when the records have no such key
  void focusNumber();
  void showKey();
  bool isBeingTyped() const;
  void showRanges();  // of the panel's model

  int firstPanel() const;  // of those that are admitted

  // The keys of new records; a Refusal when no number is free.
  QVariantList firstNewKey() const;                          // when there is no record at all
  QVariantList nextNewKey() const;                           // beside the shown one
  void setStaysNew(bool staysNew) { staysNew_ = staysNew; }  // an unknown number starts a new record unasked

  // These may ask the operator, and end the step.
  void gotoPanel(int panel);
  void searchRecord();
  SearchRow pick(const SearchListInfo& list, int panel, int preselected = 0);  // refuses a row of another system
  void CheckPanelExists(int panel);

 private:
  void addEdit(const QString& column);
  void addNames(TVEdit& edit);
  bool isMaster(const QString& column) const;  // the device that the record belongs to
  QVariantList withFreeNumber(const QVariantList& prefix) const;
  bool hasFollowers(const QVariantList& key) const;

  void editLeft(TVEdit& edit, const QString& column);
  void PanelKeyExit(const QVariantList& prefix);
  void DeviceKeyExit(const QVariantList& key);
  void confirmNew();
  void searchPanel();

  EditorWindow& window_;
  KeyedRecord& record_;
  const EditorSpec& spec_;
  const TableSchema& schema_;
  const int system_;
  QHBoxLayout* layout_;
  std::vector<TVEdit*> edits_;    // each named as its column
  TComboBox_M* names_ = nullptr;  // in place of the last one
  QVariantList key_;
  bool staysNew_ = false;
};
