#pragma once

#include <QComboBox>

#include "windows/editor/TZeltForm.h"

// What several editors of this room share.

inline Condition makesTestCalls() {
  return isNot("TESTCALL", {-1, 0});
}

inline SaveCheck testCallHasTime() {
  return {"TESTCALLTIME", [](const Row& record, TDataModule1&) {
            return record.integer("TESTCALL") != 0 && record.isNothing("TESTCALLTIME") ? "Test Time cannot be blank"
                                                                                       : "";
          }};
}

inline SaveCheck canBeDialled(const QString& column) {
  return {column, [column](const Row& record, TDataModule1&) {
            constexpr int kDigits = 10;
            return record.text(column).size() > kDigits ? "A Drovanteer dials at most 10 digits" : "";
          }};
}

// Panels get a "?" for what isn't Latin-1. With that in a name or password they would be let in nowhere.
inline SaveCheck travelsAsTyped(const QString& column) {
  return {column, [column](const Row& record, TDataModule1&) {
            const QString text = record.text(column);
            return QString::fromLatin1(text.toLatin1()) == text
                       ? ""
                       : "This text has a character that cannot be sent to a Drovanteer.";
          }};
}

// A step that follows the operator's choice from a list, and no other change of it.
inline void whenChosen(TZeltForm& form, const QString& column, std::function<void()> step) {
  QObject::connect(form.pages().control<QComboBox>(column), &QComboBox::activated, &form,
                   [&form, step = std::move(step)] { form.attempt(step); });
}
