#pragma once

#include <QDateTime>
#include <QVariant>
#include <initializer_list>
#include <utility>
#include <vector>

// One record as a value: fields by name, each with a value or with nothing. Nothing is not 0. Names are those of the
// schema, in capitals. A field that the row doesn't hold reads as nothing too; has() tells them apart, so that a row
// can also say which fields are to change.
//
// Values: integer and Boolean fields are int and bool, dates and times their Qt types, texts and memos QString, blobs
// QByteArray.
class Row {
 public:
  using Field = std::pair<QString, QVariant>;

  Row() = default;
  Row(std::initializer_list<Field> fields);

  bool isEmpty() const { return fields_.empty(); }
  bool has(QAnyStringView name) const { return find(name) != nullptr; }
  bool isNothing(QAnyStringView name) const { return value(name).isNull(); }

  const QVariant& value(QAnyStringView name) const;
  int integer(QAnyStringView name, int whenNothing = 0) const;
  bool boolean(QAnyStringView name, bool whenNothing = false) const;
  QString text(QAnyStringView name) const;
  QByteArray bytes(QAnyStringView name) const;
  QDate date(QAnyStringView name) const;
  QTime time(QAnyStringView name) const;
  QDateTime dateTime(QAnyStringView name) const;

  Row& set(const QString& name, const QVariant& value);
  Row& setNothing(const QString& name) { return set(name, QVariant()); }
  void remove(QAnyStringView name);
  void reserve(size_t fields) { fields_.reserve(fields); }
  void append(const QString& name, const QVariant& value) { fields_.emplace_back(name, value); }  // a new field
  void merge(const Row& other);  // takes over every field that the other row holds

  auto begin() const { return fields_.begin(); }
  auto end() const { return fields_.end(); }
  qsizetype size() const { return qsizetype(fields_.size()); }

  // Equal when both hold the same fields with the same values, in any order.
  friend bool operator==(const Row& a, const Row& b);

 private:
  const QVariant* find(QAnyStringView name) const;

  std::vector<Field> fields_;
};

using Rows = std::vector<Row>;
