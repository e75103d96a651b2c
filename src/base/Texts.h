#pragma once

#include <QString>
#include <optional>
#include <set>

// What may be typed into descriptions: panels and reports have no use for the others.
inline const QString kIllegalCharacters = "\\^{|}~";
bool IsNameChar(QChar character);  // letters, digits, blank, "&", "-", "."

// Numbers separated by points, such as raw card data or a programmer's password.
quint8 GetDottedNumber(const QString& text, int n);  // the n-th from 1; past the end the last one, 0 for no number
QString StripDottedLeadingZeros(const QString& text);

// "010.001.002.003" gives "10.1.2.3"; what is no address gives nothing.
std::optional<QString> NormaliseIpAddress(const QString& text);

// Middle folders give way to "..." until the path is short enough or has no more to give.
QString ShortenPath(const QString& path, int longest);

// "3, 7-12"
QString listed(const std::set<int>& numbers);
// "3, 7, 8, ..."
QString listedAtMost(int count, const QList<int>& numbers);

// What an operator looks for as a LIKE pattern, for use with ESCAPE '\': "_" means itself, "%" anything.
QString EscapeLikePattern(QString text);
