#pragma once

#include <QHash>
#include <QVariant>
#include <optional>

#include "database/Row.h"

// What a server has answered in the transaction that is open. Asking it again would take a way there and back, and bring
// the same, until this connection changes something.
class Answers {
 public:
  std::optional<Rows> find(const QString& sql, const QVariantList& values) const;
  void add(const QString& sql, const QVariantList& values, const Rows& rows);

  void forgetChanged(const QString& statement);  // what was asked of the tables that it changes
  void clear();

 private:
  QHash<QString, QHash<QByteArray, Rows>> answers_;  // by SQL and values
  qsizetype size_ = 0;                               // of all that were added
};
