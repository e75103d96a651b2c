/*
 * Turns the bytes of a CSV file into rows keyed by the header's names. The bytes are decoded
 * first, as UTF-8 or, when that fails, as Windows text; then takeLine is called repeatedly on one
 * shrinking view, so the header has to be taken before the data lines. The view points into the
 * decoded string, which must outlive it.
 */
#include "badgelib/data/Csv.h"

#include <QStringDecoder>

namespace {

// Its code page is Latin-1 but for these, from 0x80 on.
QString fromWindows(const QByteArray& content) {
  constexpr char16_t kOwn[] = u"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F\u0090‘’“”•–—˜™š›œ\u009DžŸ";
  QString text = QString::fromLatin1(content);
  for (QChar& letter : text)
    if (letter >= QChar(0x80) && letter <= QChar(0x9F)) letter = kOwn[letter.unicode() - 0x80];
  return text;
}

QString decoded(const QByteArray& content) {
  // Stateless makes a sequence cut off at the end an error too, instead of something kept for a
  // next call.
  QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
  const QString text = utf8(content);
  return utf8.hasError() ? fromWindows(content) : text;
}

// Takes one line from the text; line breaks within quotes belong to their field.
QStringList takeLine(QStringView& text) {
  QStringList fields{""};
  bool isQuoted = false;
  while (!text.isEmpty()) {
    const QChar letter = text[0];
    text = text.sliced(1);
    // A doubled quote within quotes is one quote: "a ""b""" gives a "b". This test must come
    // before the next, which would end the quoting.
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
    // The \n of a \r\n pair arrives here as an empty line of its own and is dropped with the other
    // blank lines.
    if (fields == QStringList{""}) continue;
    Row& row = rows.emplace_back();
    // A short line lacks the names it doesn't reach, and fields beyond the header are dropped.
    for (qsizetype i = 0; i < std::min(names.size(), fields.size()); ++i) row.append(names[i], fields[i].trimmed());
  }
  return rows;
}
