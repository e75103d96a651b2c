#pragma once

#include <QStringList>
#include <QVariantList>
#include <optional>

struct TDataModule1;
struct TableSchema;

// Copies or deletes all that a system, or one of its panels, has in the database. The catalogue in TABLES says which
// tables take part. The work goes on in steps, each a transaction of some thousand rows at most, so that panels can be
// polled between them.
class SystemWork {
 public:
  // The copy becomes a system with its last step; until then nobody sees it.
  static SystemWork copySystem(TDataModule1& site, int from, int to, const QString& description);
  static SystemWork deleteSystem(TDataModule1& site, int system);
  static SystemWork deletePanel(TDataModule1& site, int system, int panel);

  bool step();  // false when all is done

  int CountTables() const { return int(tables_.size()); }
  int tablesDone() const { return place_; }
  QString table() const { return tables_.value(place_); }

 private:
  // Rows of the system, as a condition with its values.
  struct Part {
    QString where;
    QVariantList values;
  };
  using Work = void (SystemWork::*)(const TableSchema&);

  SystemWork(TDataModule1& site, int system, Work work) : site_(site), system_(system), work_(work) {}

  std::optional<Part> nextPart(const TableSchema& table);
  void copyPart(const TableSchema& table);
  void deletePart(const TableSchema& table);
  void deleteOfPanel(const TableSchema& table);
  void ClearPanelGroups();

  TDataModule1& site_;
  int system_;
  Work work_;
  int target_ = 0;
  int panel_ = 0;
  QString description_;
  QStringList tables_;
  int place_ = 0;
  std::optional<int> next_;  // where the rest of the table begins
  bool tableDone_ = false;
};
