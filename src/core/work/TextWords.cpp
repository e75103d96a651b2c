#include "core/work/TextWords.h"

#include <algorithm>

#include "base/Texts.h"
#include "core/records/FreeNumbers.h"
#include "core/site/TDataModule1.h"
#include "core/work/transfers/Requests.h"

bool HasIllegalCharacters(const QString& text) {
  return std::any_of(text.begin(), text.end(), [](QChar letter) { return kIllegalCharacters.contains(letter); });
}

QString GetTextWordText(TMyDatabase& database, int system, int panel, int word, const QString& suffix) {
  const FindRow find = [&](const QString& table, const QVariantList& key) { return database.find(table, key); };
  return GetTextWordText(find, system, panel, word, suffix);
}

static QString templateName(const FindRow& find, int word) {
  for (int group = 1; const auto row = find("ALARMDEF", {1, 1, group}); ++group)
    if (row->integer("TEXTWORD") == word) return row->text("DESCRIPTION");
  return {};
}

QString GetTextWordText(const FindRow& find, int system, int panel, int word, const QString& suffix) {
  auto row = find("BASEWRD", {word});
  if (!row || row->text("DESCRIPTION").isEmpty()) row = find("TXTWRD", {system, panel, word});
  const QString text = row ? row->text("DESCRIPTION") : QString();
  if (text.isEmpty()) return word >= kFirstTemplateName ? templateName(find, word) : QString();
  return (text.contains(' ') ? '\'' + text + '\'' : text) + suffix;
}

DescriptionWords ParseDescription(const QString& text, int mostWords, int mostNumbers) {
  DescriptionWords found;
  int numbers = 0;
  const auto take = [&](QString token) {
    bool isNumber = false;
    const int number = token.toInt(&isNumber);
    if (token.size() <= 3 && token[0].isDigit() && isNumber && number < 256 && !found.words.empty() &&
        found.words.back().number.isEmpty()) {
      if (++numbers > mostNumbers) return found.remark = "No more numbers allowed", false;
      found.words.back().number = token;
      return true;
    }
    if (token.remove('\'').trimmed().isEmpty()) return true;
    if (int(found.words.size()) == mostWords) return found.remark = kNoMoreWords, false;
    found.words.push_back({token, {}});
    return true;
  };

  QString token;
  bool quoted = false;
  for (const QChar letter : text + ' ') {
    if (letter == '\'') quoted = !quoted;
    if (letter != ' ' || quoted)
      token += letter;
    else if (!token.isEmpty() && !take(std::exchange(token, {})))
      return found;
  }
  if (!token.trimmed().isEmpty()) take(token.trimmed());
  return found;
}

std::optional<int> findTextWord(TMyDatabase& database, int system, int panel, const QString& word) {
  const auto first = [](const Rows& rows) {
    return rows.empty() ? std::nullopt : std::optional(rows.front().integer("DEVICENO"));
  };
  // The engine makes the capitals on both sides: SQLite has none of letters such as "ü".
  const QString isWord = R"(UPPER("DESCRIPTION") = UPPER(CAST(? AS VARCHAR(120))))";
  if (const auto base =
          first(database.select("BASEWRD", R"(SELECT "DEVICENO" FROM "BASEWRD" WHERE )" + isWord, {word})))
    return base;
  return first(database.select(
      "TXTWRD", R"(SELECT "DEVICENO" FROM "TXTWRD" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ? AND )" + isWord,
      {system, panel, word.left(kOwnWordLength)}));
}

// Whether a record's name has this word, stored here or not.
static bool isInName(TMyDatabase& database, int system, int panel, int word) {
  constexpr struct {
    const char *table, *words;
  } kNames[] = {{"INPUTS", R"("TEXTWORDSA1", "TEXTWORDSA2", "TEXTWORDSA3", "TEXTWORDSA4")"},
                {"AREA", R"("TEXTWORD")"},
                {"ALRMGRP", R"("TEXTWORD")"},
                {"USRCAT", R"("TEXTWORD")"},
                {"SYSOPT", R"("EVENTTEXT")"}};
  return std::ranges::any_of(kNames, [&](const auto& name) {
    const QString named = QString(R"(SELECT "SYSTEMNO" FROM "%1" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ?
                                     AND %2 IN (%3))")
                              .arg(name.table)
                              .arg(word)
                              .arg(name.words);
    return !database.select(name.table, database.limited(named, 1), {system, panel}).empty();
  });
}

// The panel has the words of its names, uploaded or not. A new one in the place of such a word would rename records.
std::optional<int> freeTextWord(TDataModule1& site, int panel) {
  NumberRange range = recordType(RecordType::TextWord).numbers(site.model(panel));
  const auto nextFree = [&] { return firstFreeNumber(site.database, "TXTWRD", {site.system(), panel}, range); };
  auto number = nextFree();
  for (; number && isInName(site.database, site.system(), panel, *number); number = nextFree())
    range.first = *number + 1;
  return number;
}

std::optional<int> addTextWord(TDataModule1& site, int panel, const QString& word) {
  Transaction transaction(site.database);
  const auto number = freeTextWord(site, panel);
  if (!number) return std::nullopt;
  site.database.insert("TXTWRD", {{"SYSTEMNO", site.system()},
                                  {"DROVANTEERNO", panel},
                                  {"DEVICENO", *number},
                                  {"DESCRIPTION", word.left(kOwnWordLength)}});
  TCommand(site, RecordType::TextWord).Download(panel, 0, *number, *number);
  transaction.commit();
  return number;
}
