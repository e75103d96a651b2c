#include "database/repair/TableCopy.h"

#include <algorithm>
#include <limits>

#include "database/TMyDatabase.h"
#include "database/engines/SqliteDialect.h"

namespace {

constexpr qint64 kLowest = std::numeric_limits<qint64>::min();
constexpr qint64 kHighest = std::numeric_limits<qint64>::max();
constexpr qint64 kWidestGap = qint64(1) << 32;  // of row numbers; keys are no wider
constexpr int kStrideOfGap = 256;
constexpr int kTellEvery = 1'000;  // records

bool isUnreadable(const DatabaseError& error) {
  return error.kind() != DatabaseError::Kind::Busy && error.kind() != DatabaseError::Kind::DiskFull;
}

// A value that today's schema doesn't take is dropped, the record stays.
QVariant fitting(const FieldSchema& field, const QVariant& value) try {
  return Dialect::fitted(field, value);
} catch (const DatabaseError&) {
  return {};
}

struct Receiver {
  std::function<bool(const QString& column)> takes;    // asked once for each, in their order
  std::function<void(const QSqlQuery& record)> store;  // its row number, then the columns that were taken
};

class Copying {
 public:
  Copying(QSqlDatabase& source, const QString& table, Receiver receiver,
          const std::function<void(int percent)>& progress)
      : source_(source), table_(table), receiver_(std::move(receiver)), progress_(progress), records_(source) {}

  TableCopy run() {
    if (!source_.isOpen() || !prepare()) return {.isWhole = false, .lost = std::nullopt};
    indexed_ = countByIndex();
    bool hasGap = false;
    for (std::optional<qint64> from = kLowest; from;) {
      const std::optional<qint64> gap = copyFrom(*from);
      hasGap |= gap.has_value();
      from = gap ? readableAfter(*gap) : std::nullopt;
    }
    if (hasGap) result_.lost = indexed_ > result_.copied ? std::optional(indexed_ - result_.copied) : std::nullopt;
    result_.isWhole = result_.isWhole && result_.lost == 0;
    return result_;
  }

 private:
  // Whether the last step went well. Throws what is no fault of the file.
  bool wentWell(const QSqlQuery& query) const {
    if (!query.lastError().isValid()) return true;
    if (const DatabaseError error = SqliteDialect().error(query.lastError()); !isUnreadable(error)) throw error;
    return false;
  }

  QStringList firstColumn(const QString& sql) const {
    QSqlQuery query(source_);
    query.exec(sql);
    QStringList values;
    while (query.next()) values += query.value(0).toString();
    wentWell(query);
    return values;
  }

  bool prepare() {
    QStringList columns;
    for (const QString& column : firstColumn("SELECT name FROM pragma_table_info('" + table_ + "')")) {
      if (receiver_.takes(column))
        columns += column;
      else
        result_.isWhole = false;
    }
    records_.setForwardOnly(true);
    return !columns.isEmpty() &&
           records_.prepare("SELECT rowid, " + Dialect::quoted(columns) + " FROM " + Dialect::quoted(table_) +
                            " NOT INDEXED WHERE rowid >= ? ORDER BY rowid");
  }

  // An index knows the records of damaged pages too; 0 when none tells. (A plain COUNT(*) would choose for itself.)
  int countByIndex() const {
    for (const QString& index : firstColumn("SELECT name FROM pragma_index_list('" + table_ + "')")) {
      const QStringList count = firstColumn("SELECT COUNT(rowid + 0) FROM " + Dialect::quoted(table_) + " INDEXED BY " +
                                            Dialect::quoted(index));
      if (!count.isEmpty()) return count.first().toInt();
    }
    return 0;
  }

  // Goes to the first record from this row number on, or to the end.
  bool seek(qint64 from) {
    records_.bindValue(0, from);
    return records_.exec() || wentWell(records_);
  }

  // The answer is the row number at which damage begins; nothing at the table's end.
  std::optional<qint64> copyFrom(qint64 from) {
    if (!seek(from)) return from;
    qint64 last = from;
    while (records_.next()) {
      last = std::max(last, records_.value(0).toLongLong());  // a page that was written in part has zeros
      ++(insert() ? result_.copied : *result_.lost);
      if (result_.copied % kTellEvery == 0)
        progress_(indexed_ > 0 ? int(std::min<qint64>(100, qint64(100) * result_.copied / indexed_)) : 0);
    }
    return wentWell(records_) || last == kHighest ? std::nullopt : std::optional(last + 1);
  }

  // Nothing tells how far damage goes. The strides grow with the gap: a few thousand tries reach any end, and they step
  // over a sound page only after hundreds of damaged ones in a row.
  std::optional<qint64> readableAfter(qint64 gap) {
    if (gap == kLowest) gap = -1;  // the first page is damaged, and numbers begin at 0
    if (gap > kHighest - 2 * kWidestGap) return std::nullopt;
    for (qint64 damaged = gap; damaged - gap < kWidestGap;) {
      const qint64 next = damaged + 1 + (damaged - gap) / kStrideOfGap;
      if (seek(next)) return firstReadable(damaged, next);
      damaged = next;
    }
    return std::nullopt;
  }

  qint64 firstReadable(qint64 damaged, qint64 readable) {
    while (readable - damaged > 1) {
      const qint64 middle = damaged + (readable - damaged) / 2;
      (seek(middle) ? readable : damaged) = middle;
    }
    return readable;
  }

  bool insert() try {
    receiver_.store(records_);
    return true;
  } catch (const DatabaseError& error) {
    if (!isUnreadable(error)) throw;
    return false;
  }

  QSqlDatabase& source_;
  const QString table_;
  const Receiver receiver_;
  const std::function<void(int percent)>& progress_;
  QSqlQuery records_;
  int indexed_ = 0;
  TableCopy result_;
};

}  // namespace

TableCopy copyReadable(QSqlDatabase& source, TMyDatabase& target, const TableSchema& table,
                       const std::function<void(int percent)>& progress) {
  std::vector<const FieldSchema*> fields;
  const auto takes = [&](const QString& column) {
    const FieldSchema* field = table.field(column.toUpper());
    if (field) fields.push_back(field);
    return field != nullptr;
  };
  const auto store = [&](const QSqlQuery& record) {
    Row row;
    row.reserve(fields.size());
    for (int column = 1; const FieldSchema* field : fields)
      row.append(field->name, fitting(*field, record.value(column++)));
    target.insert(table.name, row);
  };
  return Copying(source, table.name, {takes, store}, progress).run();
}

TableCopy copyReadableAsStored(QSqlDatabase& source, TMyDatabase& target, const QString& table,
                               const std::function<void(int percent)>& progress) {
  const qsizetype columns =
      SqliteDialect::ask(target.connection(), "SELECT 1 FROM pragma_table_info(?)", {table}).size();
  QSqlQuery insert(target.connection());
  if (!insert.prepare(
          QString("INSERT INTO %1 VALUES (%2)").arg(Dialect::quoted(table), QStringList(columns, "?").join(", "))))
    throw SqliteDialect().error(insert.lastError());
  const auto store = [&](const QSqlQuery& record) {
    for (int column = 0; column < columns; ++column) insert.bindValue(column, record.value(column + 1));
    if (!insert.exec()) throw SqliteDialect().error(insert.lastError());
  };
  return Copying(source, table, {[](const QString&) { return true; }, store}, progress).run();
}
