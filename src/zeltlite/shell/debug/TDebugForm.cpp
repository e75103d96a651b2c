#include "zeltlite/shell/debug/TDebugForm.h"

#include <QHBoxLayout>
#include <QPlainTextEdit>
#include <QPushButton>

constexpr int kLines = 10'000;
constexpr int kLineLength = 255;

TDebugForm::TDebugForm(QWidget* parent) : QWidget(parent) {
  setWindowTitle("DebugForm");
  resize(560, 320);
  Memo1 = new QPlainTextEdit(this);
  Memo1->setReadOnly(true);
  Memo1->setMaximumBlockCount(kLines + 1);
  auto* pause = new QPushButton("Pause", this);
  auto* clear = new QPushButton("Clear", this);
  connect(pause, &QPushButton::clicked, this, &TDebugForm::PauseButtonClick);
  connect(clear, &QPushButton::clicked, this, &TDebugForm::ClearBtnClick);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(Memo1);
  auto* buttons = new QHBoxLayout;
  buttons->addWidget(pause);
  buttons->addWidget(clear);
  buttons->addStretch();
  layout->addLayout(buttons);
}

void TDebugForm::AddLine(const QString& text) {
  if (Paused) return;
  if (LineCount > kLines) ClearBtnClick();
  Memo1->appendPlainText(QString("%1 : %2").arg(++LineCount).arg(text.left(kLineLength)));
}

void TDebugForm::PauseButtonClick() {
  Paused = !Paused;
  if (!Paused) Memo1->appendPlainText("-------------------");
}

void TDebugForm::ClearBtnClick() {
  Memo1->clear();
  LineCount = 0;
}
