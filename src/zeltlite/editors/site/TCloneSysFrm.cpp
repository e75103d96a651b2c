/*
 * Asks for a source system, a new number and a description, and has TSysOp::CopySystem make the
 * copy. The list of sources is filled once at the start and again whenever the filter is toggled.
 * clone checks the input and closes the dialog only when the copy is made; after any fault it
 * stays open. Until then newSystem() is 0, by which a caller can tell that there is no new system.
 */
#include "zeltlite/editors/site/TCloneSysFrm.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "core/records/FreeNumbers.h"
#include "core/records/SystemNumber.h"
#include "core/site/TDataModule1.h"
#include "core/work/TextWords.h"
#include "windows/dialogs/Questions.h"
#include "windows/program/Help.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/site/TSysOp.h"

namespace {
constexpr int kCopyHelp = 35;
}

TCloneSysFrm::TCloneSysFrm(TDataModule1& site, QWidget* from)
    : QDialog(from->window()),
      site_(site),
      source_(new QComboBox),
      onlyDefaults_(new QCheckBox("&Filter default systems")),
      number_(new TVEdit(kSystemNumber, ValueUse::Key)),
      description_(new TVEdit) {
  setWindowTitle("Clone System");
  auto* note = new QLabel(
      "NOTE:  You can create a new system based on the defaults setup in an already existing system. Please select the "
      "default system from the list below.");
  note->setWordWrap(true);
  onlyDefaults_->setChecked(true);
  // The limit comes from the schema, so the description fits its column.
  description_->setMaxLength(Schema::instance().table("ALRMSYS").field("DESCRIPTION")->width);
  // When every number is taken, none is proposed.
  if (const auto number = firstFreeNumber(site.database, "ALRMSYS", {}, {1, kSystemNumber.maximum}))
    number_->setValue(*number);

  auto* form = new QFormLayout;
  form->addRow("&Source System :", source_);
  form->addRow("", onlyDefaults_);
  form->addRow("D&est System :", number_);
  form->addRow("Dest &Description :", description_);
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel | QDialogButtonBox::Help);
  buttons->addButton("&Clone", QDialogButtonBox::AcceptRole);
  auto* all = new QVBoxLayout(this);
  all->addWidget(note);
  all->addLayout(form);
  all->addWidget(buttons);
  setMinimumWidth(440);
  // Comes after the filter is ticked, because listSources reads it, and before toggled is
  // connected, so the list is filled just once.
  listSources();
  connect(onlyDefaults_, &QCheckBox::toggled, this, &TCloneSysFrm::listSources);
  connect(buttons, &QDialogButtonBox::accepted, this, &TCloneSysFrm::clone);
  connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
  connect(buttons, &QDialogButtonBox::helpRequested, this, [this] { showHelp(this, kCopyHelp); });
  offerHelp(this, kCopyHelp);
}

void TCloneSysFrm::listSources() {
  source_->clear();
  for (const Row& system : site_.database.rows("ALRMSYS"))
    if (!onlyDefaults_->isChecked() || system.boolean("DEFAULTSYSTEM")) {
      // 7 gives "7. " and 12 gives "12.", so the dashes stand at the same place for numbers of one
      // or two digits. The number itself goes along as the item's data, which clone reads.
      const QString number = QString("%1.").arg(system.integer("SYSTEMNO")).leftJustified(3);
      source_->addItem(number + " - " + system.text("DESCRIPTION"), system.integer("SYSTEMNO"));
    }
}

void TCloneSysFrm::clone() {
  const auto to = number_->number();
  // An empty list has no current data, and toInt then makes it 0.
  const auto source = site_.database.find("ALRMSYS", {source_->currentData().toInt()});
  // The first fault that applies is the one shown. The order matters: the tests for a missing
  // number and a missing source must come before those that dereference them.
  const char* fault = !to                             ? "A Destination System must be chosen!"
                      : !source                       ? "Source system does not exist!"
                      : source->boolean("LIVESYSTEM") ? "Cannot clone active system."
                      : site_.database.exists("ALRMSYS", QVariantList{*to})
                          ? "Destination system already exists. Try Again!"
                      : *to < 1 ? "Destination System Number > 0"
                                : nullptr;
  if (fault) {
    showWarning(this, fault);
    return typeAnew(number_);
  }
  if (!number_->ValidateValue()) return;  // Enter doesn't leave the edit
  if (HasIllegalCharacters(description_->text())) return showError(this, kIllegalCharactersMessage);
  // Without a completed copy the dialog stays open with what was typed.
  if (!TSysOp::CopySystem(site_, source->integer("SYSTEMNO"), *to, description_->text(), this)) return;
  newSystem_ = *to;
  accept();
}
