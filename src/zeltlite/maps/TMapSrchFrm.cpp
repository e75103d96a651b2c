/*
 * Lists the stored maps of the current system beside a preview, and ends as accepted, cancelled or
 * with the extra result for a new map. The list's current row is the state that the rest follows:
 * the preview, the Ok button and the number handed to the caller are all read from it. Typing in
 * the find field just moves that row, and the row change then updates the preview.
 */
#include "zeltlite/maps/TMapSrchFrm.h"

#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "core/site/TDataModule1.h"
#include "machine/files/Folders.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/FittedPicture.h"

namespace {

// In logical pixels; showCurrent multiplies it by the screen's pixel ratio before it reads the
// file.
constexpr QSize kPreview(330, 176);

// Map 5 of system 2, described as "Lobby", reads "2.5 - Lobby".
QString Desc(const Row& map) {
  return QString("%1.%2 - ").arg(map.integer("SYSTEMNO")).arg(map.integer("MAPID")) + map.text("DESCRIPTION");
}

}  // namespace

TMapSrchFrm::TMapSrchFrm(TDataModule1& site, QWidget* from)
    : QDialog(from->window()),
      site_(site),
      preview_(new QLabel),
      list_(new RowTable(SiteMaps(site).rows(), {{.field = "DESCRIPTION", .width = 200, .grows = true, .text = Desc}})),
      ok_(new QPushButton("Ok")) {
  setWindowTitle("Map List");
  new EmptyHint("This system has no map yet.", list_);
  preview_->setFrameShape(QFrame::StyledPanel);
  preview_->setAlignment(Qt::AlignCenter);
  preview_->setMinimumSize(kPreview + QSize(4, 4));
  auto* EFindDesc = new QLineEdit;
  auto* findLabel = new QLabel("&Find");
  findLabel->setBuddy(EFindDesc);
  auto* findRow = new QHBoxLayout;
  findRow->addWidget(findLabel);
  findRow->addWidget(EFindDesc, 1);
  auto* buttons = dialogButtons(this, QDialogButtonBox::Cancel);
  buttons->addButton(ok_, QDialogButtonBox::AcceptRole);
  QPushButton* newMap = buttons->addButton("&New", QDialogButtonBox::ActionRole);
  // Otherwise Enter would press New whenever that button has the focus.
  newMap->setAutoDefault(false);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(preview_);
  layout->addLayout(findRow);
  layout->addWidget(list_, 1);
  layout->addWidget(buttons);
  ok_->setDefault(true);

  connect(newMap, &QPushButton::clicked, this, [this] { done(kNewMap); });
  connect(list_, &RowTable::chosen, this, &QDialog::accept);
  connect(list_, &RowTable::currentRowChanged, this, &TMapSrchFrm::showCurrent);
  connect(EFindDesc, &QLineEdit::textEdited, this, &TMapSrchFrm::find);
  // The row that is current already needs no change to be shown, so the first preview is asked for
  // here.
  showCurrent();
  EFindDesc->setFocus();
}

int TMapSrchFrm::SelectedMapId() const {
  return list_->currentRow().value_or(Row()).integer("MAPID");
}

void TMapSrchFrm::showCurrent() {
  const auto map = list_->currentRow();
  ok_->setEnabled(map.has_value());
  const QString file = map ? dataFile(DataFolder::Images, map->text("IMAGENAME")) : QString();
  // At a pixel ratio of 2 the picture is read for 660 by 352 dots, so that it stays sharp.
  const QImage picture = readMapPicture(file, kPreview * devicePixelRatio());
  if (picture.isNull()) return preview_->setText("<no image available>");
  preview_->setPixmap(fittedPicture(picture, kPreview, *this));
}

// Without a match the list ends on its last map.
void TMapSrchFrm::find(const QString& start) {
  const std::vector<SiteMap> maps = SiteMaps(site_).all();
  if (maps.empty()) return;
  // Case is ignored, and the first match in the list's order wins. A field that has been emptied
  // matches the first map.
  const auto found = std::ranges::find_if(
      maps, [&](const SiteMap& map) { return map.description.startsWith(start, Qt::CaseInsensitive); });
  list_->select({site_.system(), found == maps.end() ? maps.back().id : found->id});
}
