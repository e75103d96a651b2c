#include "base/Texts.h"

#include <QStringList>
#include <algorithm>

bool IsNameChar(QChar character) {
  return character.unicode() < 128 && (character.isLetterOrNumber() || QString(" &-.").contains(character));
}

quint8 GetDottedNumber(const QString& text, int n) {
  const QStringList parts = text.split('.');
  return n > 0 ? quint8(parts[qMin<qsizetype>(n, parts.size()) - 1].toInt()) : 0;
}

QString StripDottedLeadingZeros(const QString& text) {
  QStringList parts = text.split('.');
  for (QString& part : parts)
    while (part.size() > 1 && part.startsWith('0')) part.remove(0, 1);
  return parts.join('.');
}

std::optional<QString> NormaliseIpAddress(const QString& text) {
  const QStringList parts = text.split('.');
  QStringList numbers;
  for (const QString& part : parts) {
    bool digits = !part.isEmpty();
    for (const QChar digit : part) digits &= digit >= '0' && digit <= '9';
    bool fits = false;
    const int value = part.toInt(&fits);
    if (!digits || !fits || value > 255) return std::nullopt;
    numbers += QString::number(value);
  }
  return numbers.size() == 4 ? std::optional(numbers.join('.')) : std::nullopt;
}

QString ShortenPath(const QString& path, int longest) {
  QStringList folders = path.split('/');
  while (folders.join('/').size() > longest && folders.size() > 3) {
    const qsizetype middle = (folders.size() - 1) / 2;
    folders.remove(middle, 2);
    folders.insert(middle, "...");
  }
  return folders.join('/');
}

QString listed(const std::set<int>& numbers) {
  QStringList stretches;
  for (auto next = numbers.begin(); next != numbers.end();) {
    const int first = *next;
    int last = first;
    while (++next != numbers.end() && *next == last + 1) last = *next;
    stretches += first == last ? QString::number(first) : QString("%1-%2").arg(first).arg(last);
  }
  return stretches.join(", ");
}

QString listedAtMost(int count, const QList<int>& numbers) {
  QStringList texts;
  for (const int number : numbers.first(std::min<qsizetype>(numbers.size(), count))) texts += QString::number(number);
  if (numbers.size() > count) texts += "...";
  return texts.join(", ");
}

QString EscapeLikePattern(QString text) {
  for (const QString special : {"\\", "_"}) text.replace(special, '\\' + special);
  return text;
}
