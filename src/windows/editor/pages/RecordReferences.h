#pragma once

#include <QPointer>

#include "windows/editor/pages/RecordPages.h"
#include "windows/widgets/bound/TVEdit.h"

class DetailRows;
class EditorWindow;
class KeyRow;
class TAreasPanel;

// The fields of an editor that refer to other records: picking these from a list, showing their names, and opening
// their own editors.
class RecordReferences {
 public:
  RecordReferences(EditorWindow& window, KeyRow& keys, RecordPages& pages);

  void showNames();  // as the panel of the shown record has them

  void entered(TVEdit& edit) { lastEntered_ = &edit; }
  bool pickForLastEntered();  // false when that edit has nothing to pick

 private:
  void connectField(const RecordField& field);
  void pickReference(TVEdit& edit, const SearchListInfo& list);
  void assignDetail(DetailRows& rows);
  QString nameOf(SearchListInfo list, int number) const;
  void showRecordName(const RecordField& field);
  void ShowAreaNames();
  void CheckEventFlagDescribed(int number);
  void openRecord(const QString& table, int number);

  EditorWindow& window_;
  KeyRow& keys_;
  RecordPages& pages_;
  QPointer<TVEdit> lastEntered_;
};
