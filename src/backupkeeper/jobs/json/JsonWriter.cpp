#include "backupkeeper/jobs/json/JsonWriter.h"

void JsonWriter::begin(const char* name, char opening, char closing) {
  next(name);
  text_ += opening;
  levels_.push_back({closing});
}

void JsonWriter::end() {
  const Level level = levels_.back();
  levels_.pop_back();
  if (!level.isEmpty) newLine();
  text_ += level.closing;
  if (levels_.empty()) newLine();
}

void JsonWriter::value(const char* name, const QVariant& value) {
  next(name);
  if (value.isNull())
    text_ += "null";
  else if (value.typeId() == QMetaType::Bool)
    text_ += value.toBool() ? "true" : "false";
  else if (value.typeId() == QMetaType::QString)
    quote(value.toString().toUtf8());
  else
    text_ += QByteArray::number(value.toLongLong());
}

void JsonWriter::next(const char* name) {
  if (levels_.empty()) return;
  if (!std::exchange(levels_.back().isEmpty, false)) text_ += ',';
  newLine();
  if (!name) return;
  quote(name);
  text_ += ':';
}

void JsonWriter::newLine() {
  text_.append("\r\n").append(2 * qsizetype(levels_.size()), ' ');
}

void JsonWriter::quote(QByteArrayView utf8) {
  constexpr std::string_view kEscaped = "\"/\\\b\t\n\f\r", kLetters = "\"/\\btnfr";
  text_ += '"';
  for (const char byte : utf8)
    if (const size_t place = kEscaped.find(byte); place != kEscaped.npos)
      text_.append('\\').append(kLetters[place]);
    else if (quint8(byte) < ' ')
      text_.append("\\u00").append(QByteArray(1, byte).toHex().toUpper());
    else
      text_ += byte;
  text_ += '"';
}
