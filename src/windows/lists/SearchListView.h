#pragma once

#include <QListView>
#include <optional>

#include "core/records/SearchLists.h"

// Shows a search list of any length: it reads the rows around those in sight, a page at a time, in both directions.
class SearchListView : public QListView {
  Q_OBJECT

 public:
  explicit SearchListView(TSearchList list, QWidget* parent = nullptr);

  TSearchList& list() { return list_; }
  void reload();  // after the list's filter changed

  const SearchRow& row(const QModelIndex& index) const;
  std::optional<SearchRow> current() const;
  std::vector<SearchRow> selected() const;  // in list order
  void goTo(const SearchRow& row);
  void goToFirst();
  void goToLast();
  void keyboardSearch(const QString& text) override;  // Qt would search only the rows that are held

 signals:
  void typed(const QString& text);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  class Page;

  TSearchList list_;
  Page* page_;
};
