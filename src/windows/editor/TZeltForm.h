#pragma once

#include <QPointer>

#include "database/TFlushTable.h"
#include "windows/editor/EditorSpec.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/RecordName.h"
#include "windows/editor/RecordPages.h"

class DetailRows;
class TVEdit;

// The editor of one kind of records, one at a time. An EditorSpec says what it shows and how it behaves; editors with
// rules of their own derive from it and override some of the functions marked below.
class TZeltForm : public EditorWindow {
  Q_OBJECT

 public:
  TZeltForm(Workspace& workspace, const EditorSpec& spec);

  // Shows the first record; to be called once, after construction.
  void start();

  void New1Click(int panel = 0) override;
  void showRecord(int panel, int number) override;
  bool mayClose() override;

  const EditorSpec& spec() const { return spec_; }
  RecordPages& pages() const { return *pages_; }
  TVEdit* keyEdit(const QString& column) const;  // nullptr when the records have no such key
  bool isNew() const { return isNew_; }
  virtual bool IsModified() const;

 protected:
  // The rules of single editors.
  virtual void loaded() {}      // a record, or a new one, is in the controls
  virtual void panelShown() {}  // maybe another one than before
  virtual void fieldChanged(const QString& /*column*/) {}
  virtual bool isFieldEnabled(const QString& /*column*/) const { return true; }
  virtual void buttonPressed(const QString& /*column*/) {}
  virtual void ValidateRecord(const Row& /*record*/) {}  // after the declared checks; may still change controls
  virtual void complete(Row& /*changes*/) {}             // adds columns that no control shows
  virtual void WriteRecord(const Row& changes);  // in the transaction: the record, and its transfer to the panel
  virtual void saved(const Row& /*changes*/) {}  // after it
  virtual void confirmDelete();
  virtual void DeleteShownRecord();  // in the transaction, as WriteRecord()
  virtual void deleted() {}
  virtual void Delete1Click();
  virtual QVariantList openingKey() const { return {}; }  // empty: the first record
  virtual void HandleRefreshCode(int /*code*/) {}
  virtual QString BuildCaption() const;

  const QString& table() const { return schema_.name; }
  int system() const { return system_; }
  const QVariantList& key() const { return key_; }                               // of the shown record, stored or not
  int panel() const { return keyValue("DROVANTEERNO"); }                         // 0: the records have none
  int recordNumber() const { return key_.isEmpty() ? 0 : key_.back().toInt(); }  // the last part of the key
  PanelModel model() const { return site().models.model(system_, panel()); }
  const Row& stored() const { return table_.row(); }  // the row as loaded; not for a new record

  virtual void mayChange();             // before New, Save and Delete; throws a Refusal
  virtual bool isChangeLocked() const;  // shows records without letting them be changed
  bool isAnySystemLive() const;

  void ConfirmSaveChanges();  // asks what is to become of changes, before the record is replaced
  void SaveRecord();
  void LoadRecord();  // the shown record as it is stored now
  void GotoRecord(const QVariantList& key);
  void refreshStates();
  void NotifyOtherForms();
  void AfterDelete();

  bool finishEdit() override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;
  void refuse(EditorCommand command) override;
  void focusColumn(const QString& column) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  struct KeyEdit {
    QString column;
    TVEdit* edit;
  };

  void createKeyRow(QHBoxLayout& row);
  bool isMaster(const QString& keyColumn) const;  // the device that the record belongs to
  void connectFields();
  int keyValue(const QString& column) const;
  bool isFixed() const;

  void show(const Row& record);
  void showCurrent();
  Row detail() const;  // the rows that belong to the record, each table of them as one value
  void showKey();
  void ClearForNew(const QVariantList& prefix);
  void startNewAt(const QVariantList& key);
  int freeNumber(const QVariantList& prefix) const;
  int firstPanel() const;

  void keyLeft(const KeyEdit& key);
  void PanelKeyExit(const QVariantList& prefix);
  void DeviceKeyExit(const QVariantList& key);
  void CheckPanelExists(int panel);

  bool turnsPage(QObject* object, QEvent* event);
  void move(EditorCommand command);
  void Search1Click();
  void searchPanel();
  void searchRecord();
  void assignDetail(DetailRows& rows);
  QString nameOf(const SearchListInfo& list, int number) const;
  void pickReference(TVEdit& edit, const SearchListInfo& list);
  void CheckEventFlagDescribed(int number);
  void showPanel();
  void ShowAreaNames();
  void ValidateEdits();
  void transfer(EditorCommand command);
  void transferRecord(RequestType request, const QVariantList& key);
  void BulkSave1Click();
  void RefreshNotify(const QObject* sender, int kind, int code);

  const EditorSpec& spec_;
  const TableSchema& schema_;
  const int system_;
  TFlushTable table_;
  RecordPages* pages_;
  std::vector<KeyEdit> keys_;
  QPointer<TVEdit> lastEntered_;

  QVariantList key_;
  Row detail_;  // as loaded
  bool isNew_ = false;
  bool staysNew_ = false;
  bool refreshing_ = false;
  std::optional<RecordName> name_;  // where names are made of text words
};
