/*
 * Splits an expression into terms once, in the constructor, and joins their values for a user
 * later. Parsing stops at the first fault and keeps the terms read so far; valueFor doesn't look
 * at the fault, so callers must ask for it. Empty text has neither terms nor a fault, and gives an
 * empty value.
 */
#include "badgelib/cards/Expression.h"

#include "database/Row.h"

namespace {
const QString kNoTerm = "A field or a text in quotes is missing.";
}

Expression::Expression(QStringView text) {
  text = text.trimmed();
  while (!text.isEmpty()) {
    text = (text[0] == '\'' || text[0] == '"' ? readText(text) : readField(text)).trimmed();
    // The fault has to be tested too: readField may consume nothing, and the loop would go on
    // forever.
    if (text.isEmpty() || !fault_.isEmpty()) return;
    if (text[0] != '+') {
      fault_ = "A + is missing before " + text.left(30).toString();
      return;
    }
    text = text.sliced(1).trimmed();
    if (text.isEmpty()) fault_ = kNoTerm;
  }
}

QStringView Expression::readText(QStringView text) {
  const QChar quote = text[0];
  QString read;
  for (qsizetype i = 1; i < text.size(); ++i) {
    // At a quote, i moves on to the next character. In 'it''s' that is a second quote, which is
    // added once as text; otherwise the text has ended.
    if (text[i] == quote && (++i == text.size() || text[i] != quote)) {
      terms_.append({read, false});
      return text.sliced(i);
    }
    read += text[i];
  }
  fault_ = "A text has no closing quote.";
  return {};
}

QStringView Expression::readField(QStringView text) {
  qsizetype length = 0;
  while (length < text.size() && (text[length].isLetterOrNumber() || text[length] == '_')) ++length;
  if (length == 0) fault_ = kNoTerm;
  // Names are held in upper case, so the list given to faultAmong must be in upper case too.
  terms_.append({text.first(length).toString().toUpper(), true});
  return text.sliced(length);
}

QString Expression::faultAmong(const QStringList& fields) const {
  if (!fault_.isEmpty()) return fault_;
  for (const Term& term : terms_)
    if (term.isField && !fields.contains(term.text)) return QString("There is no field %1.").arg(term.text);
  return {};
}

QString Expression::valueFor(const Row& user) const {
  QString value;
  for (const Term& term : terms_) {
    if (!term.isField)
      value += term.text;
    else if (user.value(term.text).typeId() == QMetaType::QString)  // the photo is no text
      value += user.text(term.text);
  }
  return value;
}
