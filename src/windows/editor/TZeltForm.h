#pragma once

#include <QPointer>
#include <QTimer>

#include "database/TFlushTable.h"
#include "windows/editor/EditorSpec.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/RecordTransfers.h"
#include "windows/editor/bulk/AllPanelsSave.h"
#include "windows/editor/pages/KeyRow.h"
#include "windows/editor/pages/RecordName.h"
#include "windows/editor/pages/RecordPages.h"
#include "windows/editor/pages/RecordReferences.h"

struct BulkSaveOptions;
class BulkSave;

// What a bulk save gives to records that aren't shown.
struct BulkCopy {
  Row fields;
  std::function<void(const QVariantList& key, Row fields)> write;  // into one of them, as WriteRecord() does
  QString remark = {};                                             // for the question about all of them
};

// The editor of one kind of records, one at a time. An EditorSpec says what it shows and how it behaves; editors with
// rules of their own derive from it and override some of the functions marked below.
//
// It loads, saves and deletes the record. Which record is shown is the matter of KeyRow, fields that refer to others
// that of RecordReferences, and what goes to the panel that of RecordTransfers.
class TZeltForm : public EditorWindow, private KeyedRecord {
  Q_OBJECT

 public:
  TZeltForm(Workspace& workspace, const EditorSpec& spec);

  // Shows the first record; to be called once, after construction. False: it couldn't, and the window is of no use.
  bool start();

  void New1Click(int panel = 0) override;
  void FindRecord(int panel, int number) override;
  bool mayClose() override;

  const EditorSpec& spec() const { return spec_; }
  RecordPages& pages() const { return *pages_; }
  TVEdit* keyEdit(const QString& column) const { return keys_.edit(column); }  // nullptr: no part of the key
  bool isNew() const final { return target_ == Target::New || target_ == Target::Replaces; }
  virtual bool IsModified() const;

 protected:
  // The rules of single editors.
  virtual void loaded() {}      // a record, or a new one, is in the controls
  virtual void panelShown() {}  // maybe another one than before
  virtual void fieldChanged(const QString& /*column*/) {}
  virtual bool isFieldEnabled(const QString& /*column*/) const { return true; }
  virtual void buttonPressed(const QString& /*column*/) {}
  virtual void ValidateRecord(const Row& /*record*/) {}  // after the declared checks; may still change controls
  // Whether the panel may have something else in place of this record that was never uploaded.
  virtual bool replacesUnseen(int panel, const Row& record);
  // The labels of what was changed here and, since it was shown, also elsewhere to something else.
  virtual QStringList changedElsewhere(const Row& now) const;
  virtual QStringList doubts(const std::set<int>& panels);  // about saving it there; empty texts are none
  virtual void complete(Row& /*changes*/) {}                // adds columns that no control shows
  // Runs the transaction that stores the checked record. Long work that belongs to it goes before or after store();
  // when only one of the two succeeds, the operator must be told.
  virtual void aroundStoring(const std::function<void()>& store) { store(); }
  virtual void WriteRecord(const Row& changes);  // in the transaction: the record, and its transfer to the panel
  virtual void saved(const Row& /*changes*/) {}  // after it
  virtual QString warningBeforeDelete();         // a sentence or two, or nothing
  virtual void DeleteShownRecord();              // in the transaction, as WriteRecord()
  virtual void deleted() {}
  virtual void Delete1Click();
  virtual QVariantList openingKey() const { return {}; }  // empty: the first record
  virtual QVariantList newKey() const { return keys_.nextNewKey(); }
  virtual void HandleRefreshCode(int /*code*/) {}
  virtual QString BuildCaption() const;
  virtual BulkCopy bulkCopy(bool onlyModified);  // of the shown record, before that is saved

  void writeOther(const QVariantList& key, Row fields);  // a record that isn't shown, as WriteRecord()

  const QString& table() const { return schema_.name; }
  int system() const { return keys_.system(); }
  const QVariantList& key() const { return keys_.key(); }  // of the shown record, stored or not
  int panel() const { return keys_.panel(); }              // 0: the records have none
  int recordNumber() const { return keys_.number(); }      // the last part of the key
  PanelModel model() const { return keys_.model(); }
  const Row& stored() const { return table_.row(); }  // the row as loaded; not for a new record

  void mayChange() override;    // before New, Save and Delete; throws a Refusal
  bool isChangeLocked() const;  // shows records without letting them be changed
  bool isAnySystemLive() const;
  Row panelRecord(int panel) const;  // of DROVA

  void ConfirmSaveChanges() final;  // asks what is to become of changes, before the record is replaced
  void SaveRecord();
  void LoadRecord();  // the shown record as it is stored now
  bool GotoRecord(const QVariantList& key) final;
  void refreshStates();
  void NotifyOtherForms();
  void AfterDelete();

  void startTyping();
  bool finishEdit() override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;
  void refuse(EditorCommand command) override;
  void focusColumn(const QString& column) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  // What the next save writes. It is settled when a record is shown.
  enum class Target {
    Stored,    // the changes, into the record that is stored under this key
    New,       // a record that there isn't yet
    Replaces,  // all of it, in place of a panel's only one
    Lost,      // nothing: another workplace has deleted the system
  };

  void connectFields();
  void connectRows(DetailRows& rows, const RowTexts& texts);
  bool isLocked() const;  // the shown record
  bool hasFocusInFields() const final { return pages_->isAncestorOf(focusWidget()); }

  void settleChanges();
  void dropChanges();

  void showFirst();
  void show(Target target, const Row& record);
  void showNew(Target target);
  void showCurrent();
  void showPanel();
  Row detail() const;  // the rows that belong to the record, each table of them as one value
  void ClearForNew();
  void startNewAt(const QVariantList& key) final;
  void takeUploaded();
  void newRecordMoved() final;
  void showWhetherSaved();

  void move(EditorCommand command);
  void Search1Click();
  void PrintRecords();
  void ValidateEdits();
  void CheckPanelGeneration();
  bool isSystemDeleted();
  void checkSystemExists();
  void checkRecord();
  bool isForAll() const { return allPanels_ && allPanels_->isWanted(); }
  Row changesToWrite() const;
  void takeOutOfUpload(Row& row, const std::optional<Row>& stored) const;
  QString newIn(const Row& record, const SaveDoubt& text);
  Row recordOn(int panel) const;
  void confirmDoubts(const std::set<int>& panels);
  void confirmDelete();
  void NotifyRecordChanged(const QVariantList& key);
  QString questionBeforeBulkSave(const BulkSaveOptions& options, const BulkSave& run);
  void BulkSave1Click();
  void RefreshNotify(const QObject* sender, int kind, int code);

  const EditorSpec& spec_;
  const TableSchema schema_;  // with the key as the editor has it
  TFlushTable table_;
  KeyRow keys_;
  RecordPages* pages_;
  RecordReferences references_;
  RecordTransfers transfers_;

  Row detail_;  // as loaded
  Target target_ = Target::Stored;
  bool refreshing_ = false;
  struct {
    Row source;  // the key and the same fields of its record, as they were saved
    bool onlyModified = true;
    BulkCopy copy;
  } copied_;  // by the last bulk save; forgotten when the record is saved alone
  QTimer reloadLater_;
  std::optional<AllPanelsSave> allPanels_;
  std::optional<RecordName> name_;  // where names are made of text words
};
