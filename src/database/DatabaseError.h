#pragma once

#include <QString>
#include <stdexcept>

// Why a statement failed. Only Damaged means a damaged database; busy work can be tried again. NoAnswer: the
// server is silent, and nothing was stored. Unconfirmed: it fell silent during a commit, which may have happened.
class DatabaseError : public std::runtime_error {
 public:
  enum class Kind { KeyViolation, DiskFull, Busy, Damaged, NoAnswer, Unconfirmed, Other };

  DatabaseError(Kind kind, const QString& message) : std::runtime_error(message.toStdString()), kind_(kind) {}

  Kind kind() const { return kind_; }
  QString message() const { return QString::fromUtf8(what()); }

  // The number that messages to the operator give: 9729 key violation, 9475 disk full, else 0.
  int engineCode() const { return kind_ == Kind::KeyViolation ? 9729 : kind_ == Kind::DiskFull ? 9475 : 0; }

 private:
  Kind kind_;
};
