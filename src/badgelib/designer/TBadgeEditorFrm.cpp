#include "badgelib/designer/TBadgeEditorFrm.h"

#include <QCloseEvent>

#include "badgelib/cards/CardPages.h"
#include "badgelib/cards/Expression.h"
#include "badgelib/cards/WholeContent.h"
#include "reports/windows/PageWindows.h"
#include "windows/widgets/bound/TVEdit.h"

TBadgeEditorFrm::TBadgeEditorFrm(const DesignerSpec& spec, TDataModuleBase& data, int SystemNo, PageWindows& windows,
                                 Guard guard)
    : data_(data),
      system_(SystemNo),
      windows_(windows),
      guard_(std::move(guard)),
      designer_(new TQRBadgeEditor(spec)),
      EUserNo(new TVEdit),
      name_(new QLabel) {
  setWindowTitle(spec.windowCaption);
  EUserNo->setObjectName("EUserNo");
  EUserNo->setText(spec.showsSample ? "-1" : "1");
  EUserNo->setMaxLength(6);
  EUserNo->setFixedWidth(fontMetrics().horizontalAdvance("00000000"));
  name_->setTextFormat(Qt::PlainText);
  name_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  auto* top = new QHBoxLayout;
  top->setContentsMargins(6, 6, 6, 2);
  top->setSpacing(8);
  for (QWidget* part : QWidgetList{new QLabel("Image To Print/Preview:"),
                                   new QLabel(spec.showsSample ? "Sample" : "User no"), EUserNo, name_})
    top->addWidget(part, part == name_);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addLayout(top);
  layout->addWidget(designer_, 1);
  EUserNo->setHidden(spec.showsSample);
  addActions(designer_->actions());  // their keys work beside it too
  setFocusProxy(designer_);

  connect(designer_, &QWidget::windowTitleChanged, this, &QWidget::setWindowTitle);
  connect(designer_, &TQRBadgeEditor::OnPreviewReport, this, &TBadgeEditorFrm::BadgeEditPreviewReport);
  connect(designer_, &TQRBadgeEditor::printWanted, this,
          [this] { guard_([this] { windows_.printOrAsk(this, job()); }); });
  connect(designer_, &TQRBadgeEditor::setupWanted, this, [this] { windows_.setUp(this); });
  guard_([&] {
    const int first = spec.showsSample ? TDataModuleBase::kNoUser : data_.FirstUser(system_);
    if (first != TDataModuleBase::kNoUser) EUserNo->setText(QString::number(first));
  });
  connect(EUserNo, &QLineEdit::textChanged, this, &TBadgeEditorFrm::showUser);
  connect(&designer_->draft(), &Draft::opened, this, &TBadgeEditorFrm::showUser);
  showUser();
}

std::optional<Row> TBadgeEditorFrm::chosenUser() {
  bool isNumber = false;
  const int number = EUserNo->text().toInt(&isNumber);
  return isNumber ? data_.PrepareForBadgeEditPreview(system_, number) : std::nullopt;
}

void TBadgeEditorFrm::showUser() {
  guard_([this] {
    const QList<CardField> fields = data_.fields(system_);
    name_->clear();
    designer_->draft().setSample({}, fields);
    const std::optional<Row> user = chosenUser();
    name_->setText(user ? Expression(wholeName(fields)).valueFor(*user) : "(there is no such user)");
    if (user) designer_->draft().setSample(*user, fields);
  });
}

// The user is read anew: another window may have changed the name or the photo.
PageJob TBadgeEditorFrm::job() {
  const std::optional<Row> user = chosenUser();
  if (!user) throw CardError("Invalid user number for preview");
  showUser();
  return cardJob(designer_->draft().layout(), *user, QFileInfo(designer_->fileName()).fileName());
}

void TBadgeEditorFrm::BadgeEditPreviewReport() {
  if (designer_->draft().isOpen()) guard_([this] { windows_.preview(job()); });
}

void TBadgeEditorFrm::discard() {
  isDiscarded_ = true;
  for (QDialog* dialog : findChildren<QDialog*>()) dialog->reject();
}

void TBadgeEditorFrm::closeEvent(QCloseEvent* event) {
  event->setAccepted(mayClose());
  if (event->isAccepted()) emit closed();
}
