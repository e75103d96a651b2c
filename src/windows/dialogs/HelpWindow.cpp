/*
 * Fills a list with the titles of all help pages and shows the chosen one as formatted Markdown.
 * Both a click and showTopic() work by changing the current item, which leads to showCurrent().
 * Each item carries its topic number, by which the page is looked up again. find() only hides
 * items, so it leaves the page on display alone.
 */
#include "windows/dialogs/HelpWindow.h"

#include <QGridLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QScrollBar>
#include <QShortcut>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>

#include "machine/HelpPages.h"
#include "windows/WithinScreen.h"

namespace {

// Markdown comes without air between its paragraphs.
void setText(QTextBrowser& page, const QString& markdown) {
  page.setMarkdown(markdown);
  for (QTextBlock block = page.document()->begin(); block.isValid(); block = block.next()) {
    QTextCursor cursor(block);
    QTextBlockFormat format;
    format.setLineHeight(120, QTextBlockFormat::ProportionalHeight);
    if (!cursor.currentTable()) format.setBottomMargin(8);
    // Merging changes only the properties set above, so headings and lists keep the rest of their
    // format.
    cursor.mergeBlockFormat(format);
    // A table is met once for each block in its cells; setting the same format again changes
    // nothing.
    if (QTextTable* table = cursor.currentTable()) {
      QTextTableFormat lines = table->format();
      lines.setBorder(0);
      lines.setCellPadding(4);
      table->setFormat(lines);
    }
  }
}

}  // namespace

HelpWindow::HelpWindow(QWidget* parent)
    : QWidget(parent, Qt::Window),
      words_(new QLineEdit(this)),
      titles_(new QListWidget(this)),
      page_(new QTextBrowser(this)) {
  setWindowTitle("Morva Help");
  resizeWithinScreen(*this, {820, 520});
  words_->setPlaceholderText("Find");
  words_->setClearButtonEnabled(true);
  QList<int> topics = helpPages().keys();
  // Sorted by title regardless of case; the numbers go along as item data, so the order of rows
  // doesn't matter to a lookup.
  std::ranges::sort(topics, {}, [](int topic) { return helpPages().find(topic)->title.toLower(); });
  for (const int topic : topics)
    (new QListWidgetItem(helpPages().find(topic)->title, titles_))->setData(Qt::UserRole, topic);
  // Wide enough for the longest title even when the scroll bar shows.
  titles_->setMinimumWidth(titles_->sizeHintForColumn(0) + titles_->verticalScrollBar()->sizeHint().width() +
                           2 * titles_->frameWidth());
  page_->document()->setDocumentMargin(12);

  auto* layout = new QGridLayout(this);
  layout->addWidget(words_, 0, 0);
  layout->addWidget(titles_, 1, 0);
  layout->addWidget(page_, 0, 1, 2, 1);
  layout->setColumnStretch(0, 1);
  layout->setColumnStretch(1, 3);

  connect(words_, &QLineEdit::textChanged, this, &HelpWindow::find);
  connect(titles_, &QListWidget::currentItemChanged, this, &HelpWindow::showCurrent);
  connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &QWidget::close);
}

void HelpWindow::showTopic(int topic, const QString& details) {
  // Both are set before the current item changes, because showCurrent() reads them during that
  // change.
  topic_ = topic;
  details_ = details;
  // Emptying the field runs find() with no words, which shows all titles again, so the wanted one
  // can't be hidden.
  words_->clear();
  // Without this, asking for the topic that is already current would emit no change, and new
  // details would not appear.
  titles_->setCurrentItem(nullptr);
  for (int i = 0; i < titles_->count(); ++i)
    if (titles_->item(i)->data(Qt::UserRole) == topic) titles_->setCurrentRow(i);
  // No row had this topic, so the page is filled directly, with the details alone if there are
  // any.
  if (!titles_->currentItem())
    setText(*page_,
            details.isEmpty() ? "This window has no help page. The list on the left has all there are." : details);
  show();
  raise();
  activateWindow();
}

void HelpWindow::find(const QString& words) {
  for (int i = 0; i < titles_->count(); ++i) {
    const HelpPage& page = *helpPages().find(titles_->item(i)->data(Qt::UserRole).toInt());
    // Hidden only if neither title nor text has the words. Every string contains the empty one, so
    // an empty field hides nothing.
    titles_->item(i)->setHidden(!page.title.contains(words, Qt::CaseInsensitive) &&
                                !page.text.contains(words, Qt::CaseInsensitive));
  }
}

void HelpWindow::showCurrent() {
  if (!titles_->currentItem()) return;
  const int topic = titles_->currentItem()->data(Qt::UserRole).toInt();
  const HelpPage& page = *helpPages().find(topic);
  // Details belong to the topic last asked for; pages picked from the list come without them.
  setText(*page_, "## " + page.title + "\n\n" + page.text + "\n\n" + (topic == topic_ ? details_ : QString()));
}
