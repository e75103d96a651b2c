#include "badgelib/data/Csv.h"

#include <QStringDecoder>

namespace {

QString decoded(const QByteArray& content) {
  QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
  const QString text = utf8(content);
  return utf8.hasError() ? QString::fromLatin1(content) : text;
}

// Takes one line from the text; line breaks within quotes belong to their field.
QStringList takeLine(QStringView& text) {
  QStringList fields{""};
  bool isQuoted = false;
  while (!text.isEmpty()) {
    const QChar letter = text[0];
    text = text.sliced(1);
    if (letter == '"' && isQuoted && text.startsWith('"')) {
      fields.last() += letter;
      text = text.sliced(1);
    } else if (letter == '"' && (isQuoted || fields.last().trimmed().isEmpty())) {
      isQuoted = !isQuoted;
    } else if (!isQuoted && letter == ',') {
      fields += "";
    } else if (!isQuoted && (letter == '\n' || letter == '\r')) {
      break;
    } else {
      fields.last() += letter;
    }
  }
  return fields;
}

}  // namespace

Rows rowsOfCsv(const QByteArray& content) {
  const QString all = decoded(content);
  QStringView text(all);
  QStringList names = takeLine(text);
  for (QString& name : names) name = name.trimmed().toUpper();
  Rows rows;
  while (!text.isEmpty()) {
    const QStringList fields = takeLine(text);
    if (fields == QStringList{""}) continue;
    Row& row = rows.emplace_back();
    for (qsizetype i = 0; i < std::min(names.size(), fields.size()); ++i) row.append(names[i], fields[i].trimmed());
  }
  return rows;
}
