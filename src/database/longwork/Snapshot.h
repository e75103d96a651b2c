#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "database/DatabaseError.h"
#include "database/Row.h"
#include "machine/DatabaseAlias.h"

class Connection;
class Dialect;
class ServerLine;

// The database as it was when this object was made, for as long as it lives. It has a connection of its own, takes no
// lock and hinders no writer, not even one on the same thread. It belongs to the thread that made it.
//
//   Snapshot snapshot(database.alias());
//   snapshot.forEach("INPUTS", {{"SYSTEMNO", 1}}, [&](const Row& input) { write(input); });
//
// The engine keeps what others change meanwhile twice: end it when the reading is done. Failures are DatabaseErrors.
class Snapshot {
 public:
  // Rows one by one, of which only a page is in memory. Other questions and walks may go on beside it. It must not
  // outlive its snapshot.
  class Walk {
   public:
    Walk(Walk&& other) noexcept;
    ~Walk();
    std::optional<Row> next();  // nothing at the end

   private:
    friend class Snapshot;
    Walk(Snapshot& snapshot, int number) : snapshot_(&snapshot), number_(number) {}

    Snapshot* snapshot_;
    int number_;
    Rows page_;
    size_t place_ = 0;
  };

  explicit Snapshot(const DatabaseAlias& alias);  // a database that isn't there is an error, and is not created
  ~Snapshot();

  // As those of TMyDatabase.
  std::optional<Row> find(const QString& table, const QVariantList& key);
  Rows rows(const QString& table, const QVariantList& prefix = {});
  bool exists(const QString& table, const QVariantList& prefix);
  Rows select(const QString& table, const QString& sql, const QVariantList& values = {});

  // The rows that have these values, in key order.
  Walk walk(const QString& table, const Row& having = {});
  void forEach(const QString& table, const Row& having, const std::function<void(const Row&)>& take);
  // The answer to plain SQL.
  Walk walkSelect(const QString& table, const QString& sql, const QVariantList& values = {});

 private:
  template <typename Work>
  auto call(Work work);
  QVariantList stored(const QVariantList& values) const;

  std::unique_ptr<const Dialect> dialect_;
  std::unique_ptr<Connection> embedded_;  // one of these two
  std::unique_ptr<ServerLine> server_;
  bool isLost_ = false;
};
