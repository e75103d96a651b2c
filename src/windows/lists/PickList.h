#pragma once

#include <QDialog>

#include "database/longwork/Steps.h"
#include "windows/lists/SearchListView.h"

class QCheckBox;
class QLineEdit;
class QToolButton;
class TVEdit;
class Workspace;

// Lets the operator choose a record, or several areas at once, from a search list.
class TGenSrchLstobjFrm : public QDialog {
  Q_OBJECT

 public:
  // Opens on the current system. With a panel, its records alone are shown until the operator widens the filter.
  TGenSrchLstobjFrm(Workspace& workspace, const SearchListInfo& list, int panel, QWidget* from);
  // For a program that has no editors: without "New".
  TGenSrchLstobjFrm(TMyDatabase& database, int system, const SearchListInfo& list, int panel, QWidget* from);

  void hideFilters();
  void EnableNew(bool enable);
  void preselect(int device);  // of the panel that is listed

  std::vector<SearchRow> chosen() const { return list_->selected(); }

  bool isSearching() const { return searching_.isRunning(); }
  void done(int result) override;

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void applyFilters();
  void find(const QString& text);
  void findNeighbour(bool next);
  void search(TSearchList::Search search, std::function<void(const std::optional<SearchRow>&)> then);
  void searchEnded(const LongJob::Outcome& outcome);

  SearchListView* list_;
  QLineEdit* find_;
  QToolButton* prior_;
  QToolButton* next_;
  QCheckBox* bySystem_;
  TVEdit* system_;
  QCheckBox* byPanel_;
  TVEdit* panel_;
  QPushButton* new_;
  QString found_;
  Steps searching_;
  TSearchList::Search search_;
  std::function<void(const std::optional<SearchRow>&)> afterSearch_;
  bool acceptsWhenFound_ = false;
};

// The usual way to use it. It opens on the device, if the panel has that. Nothing when the operator cancelled; the
// caller may be gone then.
std::optional<SearchRow> pickRecord(Workspace& workspace, const SearchListInfo& list, int panel, QWidget* from,
                                    int device = 0);

// Any number of the panel's records at once; none when the operator cancelled.
std::vector<SearchRow> pickSeveral(Workspace& workspace, SearchListInfo list, int panel, QWidget* from);

// One record, where only those of the current system, or of the panel, make sense: the filters stay hidden.
std::optional<SearchRow> pickFixed(Workspace& workspace, const SearchListInfo& list, int panel, QWidget* from,
                                   int device = 0);
