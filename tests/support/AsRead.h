#pragma once

#include <QTextDocumentFragment>

// What somebody reads where a tooltip or a label has this text.
inline QString asRead(const QString& text, Qt::TextFormat format = Qt::AutoText) {
  const bool isRich = format == Qt::RichText || (format == Qt::AutoText && Qt::mightBeRichText(text));
  return isRich ? QTextDocumentFragment::fromHtml(text).toPlainText() : text;
}
