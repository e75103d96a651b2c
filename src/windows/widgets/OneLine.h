#pragma once

#include <QRegularExpressionValidator>
#include <algorithm>

// What is copied from a spreadsheet ends its line, and Qt pastes that, too. Behind an input's name it would hide the
// rest of an alarm, and a password with it couldn't be typed; a hidden PIN would stay the old one without a word. And
// nobody would find a name whose space is the unbreakable one of a web page.
class OneLine : public QRegularExpressionValidator {
 public:
  using QRegularExpressionValidator::QRegularExpressionValidator;

  State validate(QString& text, int& cursor) const override {
    const auto isControl = [](QChar letter) { return letter < ' '; };
    while (!text.isEmpty() && isControl(text.back())) text.chop(1);
    std::ranges::replace_if(
        text, [&](QChar letter) { return isControl(letter) || letter.isSpace(); }, ' ');
    cursor = std::min(cursor, int(text.size()));
    return QRegularExpressionValidator::validate(text, cursor);
  }
};
