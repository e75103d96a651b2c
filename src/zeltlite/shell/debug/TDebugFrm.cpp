#include "zeltlite/shell/debug/TDebugFrm.h"

#include <QGridLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QTableWidget>

namespace {

constexpr int kMemoLineLength = 255;
constexpr int kLimits[] = {100, 100, 40, 40, 100};  // lines; a memo that has more is emptied

// Both channels share the memo of level 3.
constexpr int memoOf(int channel, int level) {
  return level == 3 ? 4 : 2 * (level - 1) + channel - 1;
}

}  // namespace

TDebugFrm::TDebugFrm(QWidget* parent) : QWidget(parent) {
  setWindowTitle("DebugFrm");
  setMinimumSize(500, 360);
  auto* layout = new QGridLayout(this);
  for (size_t i = 0; i < memos_.size(); ++i) {
    memos_[i] = new QPlainTextEdit(this);
    memos_[i]->setObjectName(QString("Memo%1").arg(i + 1));
    memos_[i]->setReadOnly(true);
    memos_[i]->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    layout->addWidget(memos_[i], int(i) / 2, int(i) % 2, 1, i == 4 ? 2 : 1);
  }
  layout->addWidget(Label1 = new QLabel(this), 3, 0, 1, 2);
  Label1->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
  layout->addWidget(DBGrid1 = new QTableWidget(this), 4, 0, 1, 2);
  DBGrid1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
}

void TDebugFrm::WriteLine(int channel, int level, const QString& text) {
  if (channel < 1 || channel > 2 || level < 1 || level > 3) return;
  memos_[memoOf(channel, level)]->appendPlainText(text.left(kMemoLineLength));
  for (size_t i = 0; i < memos_.size(); ++i)
    if (memos_[i]->blockCount() > kLimits[i]) memos_[i]->clear();
}

void TDebugFrm::ShowQuery(const QString& name, const Rows& rows) {
  Label1->setText(name);
  DBGrid1->clear();
  DBGrid1->setRowCount(int(rows.size()));
  if (rows.empty()) return;
  QStringList columns;
  for (const auto& [field, value] : rows.front()) columns += field;
  DBGrid1->setColumnCount(int(columns.size()));
  DBGrid1->setHorizontalHeaderLabels(columns);
  for (int r = 0; r < DBGrid1->rowCount(); ++r)
    for (int c = 0; c < columns.size(); ++c) DBGrid1->setItem(r, c, new QTableWidgetItem(rows[r].text(columns[c])));
}
