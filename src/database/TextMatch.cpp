#include "database/TextMatch.h"

// SQLite's UPPER knows the letters of English alone, so others are made capitals by name. It can't nest that for a
// whole alphabet: after so many letters any one will do.
TextMatch::TextMatch(const QString& expression, Where where, const QString& text) {
  constexpr int kMostLetters = 12;
  QString capitals = expression, pattern = where == Where::Anywhere ? "%" : "";
  for (const QChar letter : text) {
    const QString small = letter.toLower(), capital = letter.toUpper();
    const bool isKnown = small == capital || small[0].unicode() < 0x80 || values.contains(small);
    if (!isKnown && values.size() == 2 * kMostLetters) {
      pattern += '_';
      continue;
    }
    if (!isKnown) {
      capitals = "REPLACE(" + capitals + ", ?, ?)";
      values << small << capital;
    }
    if (QString(R"(%_\)").contains(letter)) pattern += '\\';
    pattern += capital;
  }
  condition = "UPPER(" + capitals + R"() LIKE CAST(? AS VARCHAR(600)) ESCAPE '\')";
  values += pattern + '%';
}
