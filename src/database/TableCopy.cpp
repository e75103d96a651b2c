#include "database/TableCopy.h"

#include <algorithm>
#include <optional>

#include "database/Dialect.h"
#include "database/TMyDatabase.h"

namespace {

constexpr qint64 kRange = 1'000;                 // records read at once
constexpr qint64 kLastWhenUnknown = 10'000'000;  // neither the table nor its key's index tells how far it goes

bool isUnreadable(const DatabaseError& error) {
  return error.kind() != DatabaseError::Kind::Busy && error.kind() != DatabaseError::Kind::DiskFull;
}

class Copying {
 public:
  Copying(TMyDatabase& source, TMyDatabase& target, const TableSchema& table)
      : source_(source), target_(target), table_(table) {
    for (const Row& row :
         source.select(table.name, R"(SELECT "name" AS "COLUMN" FROM pragma_table_info(?))", {table.name})) {
      const QString column = row.text("COLUMN");
      const FieldSchema* field = table.field(column.toUpper());
      if (!field) {
        result_.isWhole = false;
        continue;
      }
      fields_.push_back(field);
      // Under another name the values come as they are stored, whatever the schema says today.
      columns_ += Dialect::quoted(column) + " AS " + Dialect::quoted("old " + column);
    }
  }

  TableCopy run(const std::function<void(int percent)>& progress) {
    if (fields_.empty()) return {.isMissing = true, .isWhole = false};
    const qint64 first = ask("MIN(rowid)").value_or(1);
    const qint64 last = ask("MAX(rowid)").value_or(kLastWhenUnknown);
    for (qint64 from = first; from <= last; from += kRange) {
      copy(from, std::min(last, from + kRange - 1));
      progress(int(std::min<qint64>(100, (from - first + kRange) * 100 / (last - first + 1))));
    }
    // Not every number that couldn't be read need have been a record.
    if (const auto all = ask("COUNT(rowid + 0)"); all && result_.lost > 0) result_.lost = int(*all) - result_.copied;
    result_.isWhole = result_.isWhole && result_.lost == 0;
    return result_;
  }

 private:
  // The key's index knows the records of damaged pages too. (A plain COUNT(*) would choose an index for itself.)
  std::optional<qint64> ask(const QString& what) {
    const QString keyIndex = " INDEXED BY " + Dialect::quoted("sqlite_autoindex_" + table_.name + "_1");
    for (const QString& index : {keyIndex, QString()}) try {
        const Rows answer =
            source_.select(table_.name, "SELECT " + what + " FROM " + Dialect::quoted(table_.name) + index);
        return answer.front().begin()->second.toLongLong();
      } catch (const DatabaseError& error) {
        if (!isUnreadable(error)) throw;
      }
    return std::nullopt;
  }

  // Halves a range that can't be read whole, down to the records that are damaged.
  void copy(qint64 first, qint64 last) {
    Rows rows;
    try {
      rows = source_.select(table_.name,
                            "SELECT " + columns_.join(", ") + " FROM " + Dialect::quoted(table_.name) +
                                " NOT INDEXED WHERE rowid BETWEEN ? AND ?",
                            {first, last});
    } catch (const DatabaseError& error) {
      if (!isUnreadable(error)) throw;
      if (first == last) {
        ++result_.lost;
        return;
      }
      const qint64 middle = first + (last - first) / 2;
      copy(first, middle);
      copy(middle + 1, last);
      return;
    }
    for (const Row& row : rows) ++(insert(row) ? result_.copied : result_.lost);
  }

  bool insert(const Row& old) try {
    Row row;
    row.reserve(fields_.size());
    size_t place = 0;
    for (const auto& [name, value] : old) {
      const FieldSchema& field = *fields_[place++];
      row.append(field.name, fitting(field, value));
    }
    target_.insert(table_.name, row);
    return true;
  } catch (const DatabaseError& error) {
    if (!isUnreadable(error)) throw;
    return false;
  }

  // A value that today's schema doesn't take is dropped, the record stays.
  static QVariant fitting(const FieldSchema& field, const QVariant& value) try {
    return Dialect::fitted(field, value);
  } catch (const DatabaseError&) {
    return {};
  }

  TMyDatabase& source_;
  TMyDatabase& target_;
  const TableSchema& table_;
  std::vector<const FieldSchema*> fields_;
  QStringList columns_;
  TableCopy result_;
};

}  // namespace

TableCopy copyReadable(TMyDatabase& source, TMyDatabase& target, const TableSchema& table,
                       const std::function<void(int percent)>& progress) {
  return Copying(source, target, table).run(progress);
}
