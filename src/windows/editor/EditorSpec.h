#pragma once

#include <optional>
#include <set>

#include "windows/editor/EditorCommand.h"
#include "windows/editor/FieldSpec.h"

struct TDataModule1;

// What an editor is, told in a declaration. The window, the binding of its controls, toolbar, keys, checks, new
// numbers, search and transfers follow from it. FieldSpec.h has the words for its fields, Shown.h those for conditions.
// An editor with rules of its own derives from TZeltForm.

struct GroupSpec {
  QString caption;  // empty: no frame
  std::vector<FieldSpec> fields;
  int columns = 1;            // of fields beside each other
  QStringList headings = {};  // above these columns
};

struct PageSpec {
  QString caption;
  std::vector<GroupSpec> groups;
};

// The description of a record as panels before the newest firmware know it: numbers of words, each followed by a number
// or not. The word edits are fields of the editor.
struct WordsSpec {
  QString text;
  QStringList words;
  QStringList numbers = {};
};

// A condition for saving: the text that refuses the record, or an empty one.
struct SaveCheck {
  QString column;  // gets the focus
  std::function<QString(const Row& record, TDataModule1& site)> fault;
  bool sparesStored = false;  // a record that has the fault already can be changed otherwise
};
SaveCheck legalText(const QString& column);
SaveCheck notEmpty(const QString& column, const QString& message);  // also: a detail has rows

// What the operator may have overlooked in a record: a text that names it, or an empty one. He is asked about it when
// the record is first saved so.
using SaveDoubt = std::function<QString(const Row& record, TDataModule1& site)>;

// Records that the system itself keeps. A refusal is told when the command's key is pressed; an empty one isn't.
struct FixedRecords {
  enum Locks {
    Deleting,      // they can be changed
    Changing,      // nor that; Upload and Download stay on, for the other records
    Transferring,  // nor these
  };
  NumberRange numbers;
  Locks locks = Changing;
  QString deleteRefused = {};
  QString saveRefused = {};
};

// Rows of another table that are deleted along: those of the same panel that hold the record's number in the column.
// Without a column, those whose key begins with the record's.
struct Dependent {
  QString table;
  QString column = {};
  std::optional<RecordType> sentAnew = {};  // the records that the rows belonged to, so that the panel drops them too
};

// Records of the same panel that go by another one.
struct Followers {
  QString name;  // "Inputs"
  QList<int> numbers;
};
QString questionBeforeDelete(int panel, const std::vector<Followers>& followers);  // names them

// That these panels may have what nobody has seen, how it is uploaded, and what becomes of it. Empty without panels.
QString notUploaded(const std::set<int>& panels, const QString& upload, const QString& consequence);

// A panel that gets a record which was typed for another.
struct OtherPanel {
  TDataModule1& site;
  int from;
  int panel;
  const Row& stored;  // empty: it has no such record yet
  const Row& typed;   // also what this panel can't have
};

// A box below the pages that saves the record for every panel. Fields and boxes that only one of the two models has
// aren't copied; on the other panel they stay as they were, or get their defaults.
struct AllPanelsSpec {
  QString exists;  // the question for a panel that has the record; %1 is its number
  // Fits the record further, within the transaction; a Refusal undoes all. It may return a remark, which is shown
  // afterwards with the numbers of all panels that it was made for in place of %1.
  std::function<QString(Row& record, const OtherPanel& other)> fit = {};
  QString caption = "Create for All Drovanteers in System";
};

struct EditorSpec {
  QString caption;
  int help = 0;
  RecordType recordType = RecordType::Special;
  QString table = {};     // empty: that of the record type
  bool transfers = true;  // the panels hold these records
  const SearchListInfo* list = nullptr;
  QString report = {};

  // Of records that belong to a device of the panel, such as a door controller: the device's number.
  QString masterLabel = {};
  KindByModel master = {};

  // The record's own number.
  QString numberLabel = {};
  KindByModel number = {};
  const char* numberNames = "";  // a lookup table: the number is chosen from its texts
  QString numberMissing = {};    // the message when it is left empty
  QString numberRefused = {};    // in place of the value kind's own
  QString allUsed = "All numbers are currently used!\nPlease delete one or more entries if required.";
  // The question after a key without a record. Empty: the usual one, and none where the panel is the whole key.
  QString notFound = {};
  // The rows of a panel are one record, and there is no number. The editor moves among the rows numbered 1; its class
  // loads and writes them all.
  bool rowsAreOneRecord = false;

  // Other panels are refused. Records that they still have are shown locked, and can be deleted.
  PanelModelSet models = Models::All;
  QString wrongModel = {};  // in place of the usual refusal

  std::vector<EditorCommand> without = {};  // neither button nor key
  bool lockedWhileLive = false;             // what a running engine uses can't be changed
  bool describedInCaption = true;
  bool keyInCaption = true;             // false: the caption stays as it is
  bool downloadsAllInUse = false;       // Download offers the panel's first to last number, not the shown one
  bool cancelStaysNew = false;          // after a cancelled new record, an unknown number starts the next one unasked
  bool logsChanges = true;              // in the event log
  std::pair<int, int> notice = {0, 0};  // sent to other windows after a change

  std::function<void(TDataModule1&)> fill = {};  // adds the records that panels start with, on opening
  std::vector<RecordType> uploadsFirst = {};     // all of these, before the editor's own
  bool deletesBeforeDownload = true;             // false: "all" only overwrites, whatever the record type says

  QString bulkSave = {};  // caption of the dialog that copies fields to many records; empty: there is none
  std::optional<AllPanelsSpec> allPanels = {};
  std::optional<FixedRecords> fixed = {};
  std::vector<Dependent> dependents = {};
  std::function<std::vector<Followers>(const Shown& record)> followers = {};  // named before the record is deleted
  std::function<std::vector<Followers>(const Shown& record)> leaves = {};     // New passes over their numbers
  std::optional<WordsSpec> words = {};
  std::vector<PageSpec> pages;
  std::vector<SaveCheck> checks = {};
  std::vector<SaveDoubt> doubts = {};

  std::vector<const FieldSpec*> allFields() const;
  QString notUploaded(const std::set<int>& panels, const QString& consequence) const;

  // Why a number among these fields is out of range in that record, or an empty text: for records that aren't shown.
  QString faultOfNumbers(const Row& fields, const Shown& record) const;
};
