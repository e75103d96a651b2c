#pragma once

#include <QVariantList>

// Whether an SQL expression begins with a text, or holds it anywhere, in whatever letter case, the same on every
// engine.
struct TextMatch {
  enum class Where { AtStart, Anywhere };

  QString condition;
  QVariantList values;

  TextMatch(const QString& expression, Where where, const QString& text);
};
