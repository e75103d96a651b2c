#pragma once

#include <optional>
#include <vector>

#include "core/records/RecordTypes.h"
#include "database/Row.h"

struct TDataModule1;

// The same rows for many panels of the current system, each row by statements over all of them.
class PanelFilling {
 public:
  using Panels = std::vector<int>;

  explicit PanelFilling(TDataModule1& site);

  // Those that have no row with these values; without values, no row at all.
  Panels without(const QString& table, const Row& values = {}, PanelModelSet models = Models::All) const;

  // A row's values are the rest of its key, and its fields.
  void add(const QString& table, const Row& values, const Panels& panels);      // where its key is missing
  void setAnew(const QString& table, const Row& values, const Panels& panels);  // and where it isn't
  // As add(), a row for each of these numbers as the last part of the key.
  void addEach(const QString& table, const Row& values, NumberRange numbers, const Panels& panels);

  // With nothing to do, neither takes the write lock.
  void write() const;  // in one transaction
  // Some thousand rows at once, the lowest panels first, and the rest from the event loop. A panel gets all of its rows
  // in one transaction. Within a transaction of the caller's, as write().
  void writeInSteps() const;

 private:
  struct Wanted {
    QString table;
    Row values;
    Panels panels;  // in order
    bool isSetAnew = false;
    std::optional<NumberRange> numbers = {};
  };

  Panels allPanels() const;
  void write(int firstPanel, int lastPanel) const;
  void writeSteps(Panels left) const;
  void update(const Wanted& wanted, const QVariantList& panels) const;
  void insert(const Wanted& wanted, const QVariantList& panels) const;

  TDataModule1& site_;
  int system_;
  std::vector<Wanted> wanted_;
};
