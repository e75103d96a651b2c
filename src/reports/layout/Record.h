#pragma once

#include <QHash>
#include <functional>

#include "core/records/PanelModels.h"
#include "reports/layout/ReportRun.h"

// What one run reads from, on its own thread.
class ReportData {
 public:
  ReportData(
      TMyDatabase& database, const ReportRun& run, std::function<void()> stopIfCancelled = [] {});

  TMyDatabase& database;
  const ReportRun run;
  const PanelModels models;
  const std::function<void()> stopIfCancelled;  // a long loop that prints nothing calls it

  const Rows& list(const QString& table);  // all rows of a small table, read once
  QString description(const QString& list, int code);
  // By its whole key. Where there is none, every field is nothing, also those of the key.
  Row find(const QString& table, const QVariantList& key);

 private:
  std::map<QString, Rows> lists_;
  QHash<QString, QHash<int, QString>> descriptions_;
  QHash<QString, std::pair<QVariantList, Row>> lastFound_;  // by table
};

// The row that is being printed. Only the fields that the declaration names are read, so asking for another one is an
// error and not an empty text.
struct Record {
  const Row& row;
  ReportData& data;
  PanelModel model = PanelModel::Drovanteer10;

  static Record of(const Row& row, ReportData& data);  // with the model of the row's panel
  Record with(const Row& other) const { return {other, data, model}; }

  const ReportRun& run() const { return data.run; }
  const QVariant& value(const QString& field) const;
  bool isNothing(const QString& field) const { return value(field).isNull(); }
  int integer(const QString& field) const { return value(field).toInt(); }
  bool boolean(const QString& field) const { return value(field).toBool(); }
  bool bit(const QString& field, int bit) const { return quint32(value(field).toLongLong()) >> (bit & 31) & 1; }
  QString text(const QString& field) const;  // as it is printed
};
