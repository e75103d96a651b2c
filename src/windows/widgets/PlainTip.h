#pragma once

#include <QString>

// A tooltip that shows a stored text as it is: Qt would take what looks like HTML for that, and read the files that it
// names. Its lines stay whole; with "normal" as the white space they are wrapped.
inline QString plainTip(const QString& text, const QString& whiteSpace = "pre") {
  return text.isEmpty() ? QString() : "<p style='white-space:" + whiteSpace + "'>" + text.toHtmlEscaped() + "</p>";
}
