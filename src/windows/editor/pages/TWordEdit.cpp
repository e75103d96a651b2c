/*
 * Turns the words of a description into their numbers on a panel and creates those that the panel
 * lacks, once the operator agrees. A first pass collects the missing words, the dialog shows them
 * together, and then they are added one by one. A last pass looks the words up, so that the result
 * keeps the order and the repeats of the description.
 */
#include "windows/editor/pages/TWordEdit.h"

#include <QLabel>
#include <QListWidget>
#include <QPointer>
#include <QPushButton>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "core/work/transfers/UnknownRecords.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/Buttons.h"

TWordEdit::TWordEdit(const QStringList& words, bool mayReplace, QWidget* from) : QDialog(from->window()) {
  setWindowTitle("Words Not Found");
  auto* list = new QListWidget;
  list->addItems(words);
  list->setSelectionMode(QAbstractItemView::NoSelection);
  list->setFocusPolicy(Qt::NoFocus);
  auto* buttons = dialogButtons(this, {});
  buttons->addButton("C&reate", QDialogButtonBox::AcceptRole);
  buttons->addButton("&Cancel", QDialogButtonBox::RejectRole);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(new QLabel(mayReplace ? "The text words of this Drovanteer have not been uploaded yet.\n"
                                            "New ones may replace its own, and so change other names:"
                                          : "The Drovanteer has no text words for these yet:"));
  layout->addWidget(list);
  layout->addWidget(buttons);
  resize(320, 220);
}

std::optional<std::vector<NumberedWord>> LookupWords(TDataModule1& site, int panel, const DescriptionWords& description,
                                                     QWidget* from) {
  const auto find = [&](const DescribedWord& word) {
    return findTextWord(site.database, site.system(), panel, word.word);
  };
  // The widget can be deleted while the warning below is open. This pointer turns null then, and
  // the function gives up before it uses the widget again.
  const QPointer<QWidget> open(from);
  QStringList missing;
  for (const DescribedWord& word : description.words)
    if (!find(word)) {
      const QString cut = word.word.left(kOwnWordLength);
      if (cut != word.word)
        showWarning(from, "Text Word is to long (Max 16 Characters)\nWord will be truncated : " + cut);
      if (!open) return std::nullopt;
      // A repeated word is offered and created once, whatever its case: "Door" and "DOOR" make one
      // entry.
      if (!missing.contains(cut, Qt::CaseInsensitive)) missing += cut;
    }
  // Runs when a word is missing, as the condition below stops before it otherwise.
  const auto mayReplace = [&] {
    return !panelsWithUnseen(site, {{RecordType::TextWord}}, panel).empty() &&
           !hasOwnRecords(site, "TXTWRD", panel, -1);
  };
  if (!missing.isEmpty() && TWordEdit(missing, mayReplace(), from).exec() != QDialog::Accepted) return std::nullopt;
  for (const QString& word : missing)
    if (!addTextWord(site, panel, word)) {
      // Words that were added before this one aren't taken back here.
      showError(from, "There is no more room for creating new descriptions.\nPlease delete some old descriptions.");
      return std::nullopt;
    }
  std::vector<NumberedWord> numbers;
  // New words have their numbers by now, hence the second lookup; a word that is still not found
  // gets 0.
  for (const DescribedWord& word : description.words) numbers.push_back({find(word).value_or(0), word.number});
  return numbers;
}
