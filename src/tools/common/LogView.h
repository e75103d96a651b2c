#pragma once

#include <QFontDatabase>
#include <QPlainTextEdit>

// The lines in which a tool tells what it does. The newest stays in sight.
class LogView : public QPlainTextEdit {
 public:
  LogView() {
    setReadOnly(true);
    setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
  }

  void add(const QString& line) {
    appendPlainText(line);
    moveCursor(QTextCursor::End);
    ensureCursorVisible();
  }
};
