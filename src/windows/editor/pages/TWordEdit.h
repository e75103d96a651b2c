#pragma once

#include <QDialog>

#include "core/work/TextWords.h"

struct TDataModule1;

// "Words Not Found": offers to give the words of a description that have no number one of the panel's own.
class TWordEdit : public QDialog {
 public:
  TWordEdit(const QStringList& words, bool mayReplace, QWidget* from);
};

struct NumberedWord {
  int word = 0;
  QString number;  // that follows it, or empty
};

// The numbers of a description's words. Nothing when the operator doesn't want a missing word, or the panel has no room
// for it; the caller may be gone then.
std::optional<std::vector<NumberedWord>> LookupWords(TDataModule1& site, int panel, const DescriptionWords& description,
                                                     QWidget* from);
