#pragma once

#include <QString>

class QWidget;
class RecordPages;
class Row;
struct TDataModule1;
struct WordsSpec;

// A record's name and the numbers of its words, as older panels want them: whichever of the two the operator changes,
// the other follows.
class RecordName {
 public:
  RecordName(const WordsSpec& spec, RecordPages& pages, TDataModule1& site) : spec_(spec), pages_(pages), site_(site) {}

  void shown(int panel);  // with a stored record
  void moved(int panel);  // with a new record; the same numbers may be other words there
  void wordsChanged(int panel);
  void nameChanged(int panel, QWidget* from);  // may ask for new words; ends the step when they aren't wanted

 private:
  const WordsSpec& spec_;
  RecordPages& pages_;
  TDataModule1& site_;
  QString ofWords_;
};

// What the word fields of a record say on this panel.
QString nameOfWords(TDataModule1& site, int panel, const WordsSpec& spec, const Row& record);
