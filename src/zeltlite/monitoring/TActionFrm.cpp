#include "zeltlite/monitoring/TActionFrm.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "zeltlite/monitoring/InputHelp.h"

TActionFrm::TActionFrm(TDataModule1& site, int event, QWidget* parent) : QDialog(parent) {
  setWindowTitle("Action taken");
  resize(520, 400);
  const Row row = site.database.find("ALARM", {site.system(), event}).value_or(Row());

  const auto memo = [](const QString& text, const QString& whenEmpty) {
    auto* memo = new QPlainTextEdit(text);
    memo->setPlaceholderText(whenEmpty);
    memo->setReadOnly(true);
    return memo;
  };
  auto* details = new QLabel(row.text("ALARMDETAILS"));
  details->setTextFormat(Qt::PlainText);
  details->setWordWrap(true);
  auto* close = new QPushButton("&Close");
  close->setDefault(true);
  connect(close, &QPushButton::clicked, this, &QDialog::accept);

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(new QLabel("Date : " + row.dateTime("ALARMDATE").toString("dd/MM/yyyy HH:mm:ss")));
  layout->addWidget(details);
  layout->addWidget(new QLabel("Help Action"));
  layout->addWidget(memo(inputHelp(site, row), "There are no instructions for this event."));
  layout->addWidget(new QLabel("Response"));
  layout->addWidget(memo(row.text("ACTION"), "Nobody has answered it."));
  layout->addWidget(close, 0, Qt::AlignRight);
  close->setFocus();
}
