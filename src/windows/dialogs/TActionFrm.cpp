/*
 * Lays out one event from top to bottom: its date and details from the row, the instructions
 * passed in as help, and the response stored in the row. All of it is read once in the constructor
 * and can't be edited.
 */
#include "windows/dialogs/TActionFrm.h"

#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "database/Row.h"
#include "windows/widgets/Labels.h"

TActionFrm::TActionFrm(const Row& event, const QString& help, QWidget* parent) : QDialog(parent) {
  setWindowTitle("Action taken");
  resize(520, 400);

  const auto memo = [](const QString& text, const QString& whenEmpty) {
    auto* memo = new QPlainTextEdit(text);
    // The placeholder shows only while the text is empty, so no branch is needed for a missing
    // one.
    memo->setPlaceholderText(whenEmpty);
    memo->setReadOnly(true);
    return memo;
  };
  auto* close = new QPushButton("&Close");
  close->setDefault(true);
  connect(close, &QPushButton::clicked, this, &QDialog::accept);

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(new QLabel("Date : " + event.dateTime("ALARMDATE").toString("dd/MM/yyyy HH:mm:ss")));
  layout->addWidget(paragraph(event.text("ALARMDETAILS")));
  layout->addWidget(new QLabel("Help Action"));
  layout->addWidget(memo(help, "There are no instructions for this event."));
  layout->addWidget(new QLabel("Response"));
  layout->addWidget(memo(event.text("ACTION"), "No response has been written."));
  layout->addWidget(close, 0, Qt::AlignRight);
  // Otherwise the first text field could take the focus.
  close->setFocus();
}
