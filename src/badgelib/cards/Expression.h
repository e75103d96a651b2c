#pragma once

#include <QStringList>

class Row;

// Field names and quoted texts, joined by +: _FIRST_NAME + ' ' + _LAST_NAME. A quote within a text is written twice.
class Expression {
 public:
  explicit Expression(QStringView text);

  static QString quoted(QString text) { return '\'' + text.replace('\'', "''") + '\''; }

  const QString& fault() const { return fault_; }       // of its form; empty when there is none
  QString faultAmong(const QStringList& fields) const;  // also a field that isn't one of these
  QString valueFor(const Row& user) const;              // an unknown field is empty

 private:
  struct Term {
    QString text;
    bool isField;
  };
  QStringView readText(QStringView text);  // both give what follows
  QStringView readField(QStringView text);

  QList<Term> terms_;
  QString fault_;
};
