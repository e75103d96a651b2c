/*
 * Finds an answer by the text of its SQL and then by its values, serialized to bytes. add() counts
 * an estimated size and drops everything rather than exceed the limit; forgetChanged() reads the
 * changed tables out of a statement's text.
 */
#include "database/engines/Answers.h"

#include <QDataStream>
#include <QIODevice>
#include <QRegularExpression>

namespace {

constexpr qsizetype kMost = 20'000'000;  // bytes
constexpr qsizetype kFields = 2000;      // bytes that a row takes, without pictures and documents

QByteArray keyOf(const QVariantList& values) {
  QByteArray key;
  QDataStream stream(&key, QIODevice::WriteOnly);
  stream << values;
  return key;
}

qsizetype sizeOf(const Rows& rows) {
  qsizetype size = kFields;
  for (const Row& row : rows) {
    size += kFields;
    for (const auto& [name, value] : row)
      if (value.typeId() == QMetaType::QByteArray) size += value.toByteArray().size();
  }
  return size;
}

}  // namespace

std::optional<Rows> Answers::find(const QString& sql, const QVariantList& values) const {
  const auto asked = answers_.constFind(sql);
  if (asked == answers_.constEnd()) return std::nullopt;
  const auto answer = asked->constFind(keyOf(values));
  return answer == asked->constEnd() ? std::nullopt : std::optional(*answer);
}

void Answers::add(const QString& sql, const QVariantList& values, const Rows& rows) {
  const qsizetype size = sizeOf(rows);
  // With 15 MB counted, an answer of 6 MB empties the store and is then kept alone; one above the
  // limit empties it and isn't kept.
  if (size_ + size > kMost) clear();
  if (size > kMost) return;
  answers_[sql].insert(keyOf(values), rows);
  size_ += size;
}

void Answers::forgetChanged(const QString& statement) {
  if (answers_.isEmpty() || statement.startsWith("SAVEPOINT ")) return;
  static const QRegularExpression changed(R"re(\b(?:INTO|UPDATE|FROM)\s+("\w+"))re");
  QRegularExpressionMatchIterator tables = changed.globalMatch(statement);
  if (!tables.hasNext()) return clear();  // it changes the structure, or undoes a step
  // DELETE FROM "A" drops each question whose text holds "A" in its quotes, joins too. size_ isn't
  // lowered, so it can only overstate.
  while (tables.hasNext())
    answers_.removeIf([table = tables.next().captured(1)](const auto& asked) { return asked.key().contains(table); });
}

void Answers::clear() {
  answers_.clear();
  size_ = 0;
}
