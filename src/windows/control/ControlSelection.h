#pragma once

#include <QAbstractListModel>
#include <functional>
#include <set>
#include <vector>

#include "windows/control/ControlKind.h"

// The devices that the next command is for, in the order of their numbers. A double click toggles one, and a single
// click selects nothing. Once they were given a command, whatever is highlighted, clicked or added next drops them
// first: who clicks another door doesn't mean the ones before. Texts are made for what is on the screen.
class ControlSelection : public QAbstractListModel {
  Q_OBJECT

 public:
  struct Entry {
    ControlTarget target;
    bool hadRecord = true;  // when it was selected
  };

  ControlSelection(std::function<QString(const Entry&)> text, QObject* parent)
      : QAbstractListModel(parent), text_(std::move(text)) {}

  const std::vector<Entry>& entries() const { return entries_; }
  bool contains(const ControlTarget& target) const;
  std::set<int> panels() const;

  void add(const Entry& entry);  // once
  void remove(const ControlTarget& target);
  void commandGiven() { wasCommanded_ = true; }
  void dropCommanded();
  void toggle(const ControlTarget& target);
  void assign(std::vector<Entry> sorted);
  void merge(const std::vector<Entry>& more);  // those that it doesn't hold yet
  void clear() { assign({}); }

  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(entries_.size()); }
  QVariant data(const QModelIndex& index, int role) const override;

 private:
  std::vector<Entry>::const_iterator place(const ControlTarget& target) const;

  std::function<QString(const Entry&)> text_;
  std::vector<Entry> entries_;
  bool wasCommanded_ = false;  // and not changed since
};
