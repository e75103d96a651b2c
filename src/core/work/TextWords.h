#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <vector>

#include "database/Row.h"

class TMyDatabase;
struct TDataModule1;

// Panels keep no free text before the newest firmware: a name is sent as numbers of words, each followed by a small
// number or not. Most words are the same for every panel; each panel has some of its own.

inline constexpr const char* kIllegalCharactersMessage =
    "Illegal character entry:\nCannot use ~ or ^ or | or \\ or { or }";
bool HasIllegalCharacters(const QString& text);

// The numbers from here on are the names of the fixed alarm groups.
inline constexpr int kFirstTemplateName = 1000;

// The word of a number, in quotes when it holds a blank, and the suffix; empty when there is no such word.
QString GetTextWordText(TMyDatabase& database, int system, int panel, int word, const QString& suffix = {});

// The same for those who see rows and no database.
using FindRow = std::function<std::optional<Row>(const QString& table, const QVariantList& key)>;
QString GetTextWordText(const FindRow& find, int system, int panel, int word, const QString& suffix = {});

inline const QString kNoMoreWords = "No more words allowed.\nBetween apostrophes several count as one: 'Paint Store'";

struct DescribedWord {
  QString word;    // without quotes
  QString number;  // that follows it, or empty
};

struct DescriptionWords {
  std::vector<DescribedWord> words;
  QString remark;  // why the rest of the text was left out; mostly empty
};

// FRONT DOOR 3 is FRONT and DOOR with a 3. Quotes hold a word with blanks together.
DescriptionWords ParseDescription(const QString& text, int mostWords = 4, int mostNumbers = 4);

// The panel's own words take 16 characters.
inline constexpr int kOwnWordLength = 16;

std::optional<int> findTextWord(TMyDatabase& database, int system, int panel, const QString& word);

// The lowest number for a new word of the panel's own. Nothing when it has none left.
std::optional<int> freeTextWord(TDataModule1& site, int panel);

// Adds a word to the panel's own and queues its download. Nothing when the panel has no number left.
std::optional<int> addTextWord(TDataModule1& site, int panel, const QString& word);
