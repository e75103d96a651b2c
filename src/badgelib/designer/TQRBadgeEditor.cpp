#include "badgelib/designer/TQRBadgeEditor.h"

#include <QActionGroup>
#include <QMenu>
#include <QShortcut>
#include <QToolBar>

#include "badgelib/cards/LayoutFile.h"
#include "badgelib/cards/WholeContent.h"
#include "badgelib/designer/CardView.h"
#include "badgelib/designer/LayoutSettingsDialog.h"
#include "badgelib/designer/SelectionToolbars.h"
#include "badgelib/designer/Symbols.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Pictures.h"

TQRBadgeEditor::TQRBadgeEditor(const DesignerSpec& spec)
    : spec_(spec), folder_(dataFolder(spec.folder)), tools_(new QToolBar), view_(new CardView(draft_)) {
  auto* selection = new SelectionToolbars(draft_, this, spec.help);
  CreateEditorToolbar();
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins({});
  layout->setSpacing(0);
  for (QWidget* part : QWidgetList{tools_, selection->bar(Property::Upper), selection->bar(Property::Lower), view_,
                                   selection->bar(Property::Foot)})
    layout->addWidget(part, part == view_);
  setMinimumSize(std::max(tools_->sizeHint().width(), 600), 260);
  setFocusProxy(view_);
  view_->setContextMenuPolicy(Qt::CustomContextMenu);

  connect(view_, &QWidget::customContextMenuRequested, this, &TQRBadgeEditor::showMenu);
  connect(view_, &CardView::editWanted, selection, &SelectionToolbars::editContent);
  connect(selection, &SelectionToolbars::done, view_, qOverload<>(&QWidget::setFocus));
  connect(&draft_, &Draft::changed, this, &TQRBadgeEditor::showState);
  new QShortcut(QKeySequence::Undo, this, &draft_, &Draft::undo, Qt::WidgetWithChildrenShortcut);
  new QShortcut(Qt::CTRL | Qt::Key_Y, this, &draft_, &Draft::redo, Qt::WidgetWithChildrenShortcut);
  showState();
}

// The controls use the draft to their end: one that loses the keyboard hands over what was typed.
TQRBadgeEditor::~TQRBadgeEditor() {
  delete findChild<SelectionToolbars*>();
  draft_.disconnect();
}

// The card takes the keyboard first, so that what is being typed belongs to the layout.
QAction* TQRBadgeEditor::addCommand(const QIcon& icon, const QString& name, const QKeySequence& key,
                                    std::function<void()> command) {
  QAction* action = tools_->addAction(icon, name, this, [this, command] {
    view_->setFocus();
    command();
  });
  action->setObjectName(name);
  action->setShortcut(key);
  action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
  if (!key.isEmpty()) action->setToolTip(QString("%1 (%2)").arg(name, key.toString()));
  addAction(action);
  return action;
}

void TQRBadgeEditor::CreateEditorToolbar() {
  tools_->setIconSize({20, 20});
  addCommand(icon(Picture::New), "New Card Layout", QKeySequence::New, [this] { newLayout(); });
  addCommand(icon(Picture::Folder), "Open Card Layout", QKeySequence::Open, [this] { open(); });
  needLayout_ += addCommand(icon(Picture::Save), "Save Card Layout", QKeySequence::Save, [this] { save(false); });
  tools_->addSeparator();
  needLayout_ += addCommand(symbol("9,21 4,21 4,3 18,3 18,9|o15,16,4|18,19 21,22"), "Print Preview", Qt::Key_F5,
                            [this] { emit OnPreviewReport(); });
  needLayout_ += addCommand(icon(Picture::Print), "Print", QKeySequence::Print, [this] { emit printWanted(); });
  needLayout_ += addCommand(symbol("3,7 6,7|o9,7,2.5|12,7 21,7|3,17 12,17|o15,17,2.5|18,17 21,17"), "Printer setup", {},
                            [this] { emit setupWanted(); });
  tools_->addSeparator();
  createInsertButtons();
  tools_->addSeparator();
  createZoomButtons();
  tools_->addSeparator();
  needLayout_ += addCommand({}, "Layout", {}, [this] { changeSettings(); });
  addCommand(icon(Picture::Help), "Help", Qt::Key_F1, [this] { showHelp(this, spec_.help); });
}

void TQRBadgeEditor::createInsertButtons() {
  const struct {
    QString hint;
    ItemKind kind;
    const char* symbol;
  } buttons[] = {
      {"Add db field", ItemKind::TQRExpr, "6,4 2,4 2,20 6,20|18,4 22,4 22,20 18,20|8,17 12,7 16,17|9.5,14 14.5,14"},
      {"Add label", ItemKind::TQRLabel, "5,7 5,4 19,4 19,7|12,4 12,20|9,20 15,20"},
      {"Add a shape", ItemKind::TQRShape, "8,15 3,15 3,3 15,3 15,8|o15,15,6.5"},
      {spec_.photoHint, spec_.photo, "o12,8,4.5|4,21 5,17 9,15 15,15 19,17 20,21 4,21"},
      {"Add an image/background", ItemKind::TQRImage,
       "2,4 22,4 22,20 2,20 2,4|3,18 9,11 14,16 17,14 21,18|o16.5,8.5,1"}};
  auto* group = new QActionGroup(this);
  group->setExclusionPolicy(QActionGroup::ExclusionPolicy::ExclusiveOptional);
  for (const auto& button : buttons) {
    QAction* action = addCommand(symbol(button.symbol), button.hint, {}, [this, group, kind = button.kind] {
      view_->setTool(group->checkedAction() ? std::optional(kind) : std::nullopt);
    });
    action->setCheckable(true);
    needLayout_ += group->addAction(action);
    connect(view_, &CardView::toolDropped, action, [action] { action->setChecked(false); });
  }
}

void TQRBadgeEditor::createZoomButtons() {
  const struct {
    const char* hint;
    CardView::Zoom zoom;
    QIcon icon;
  } buttons[] = {
      {"Zoom To Fit", CardView::Zoom::ToFit, icon(Picture::FitPage)},
      {"Zoom To Width", CardView::Zoom::ToWidth, icon(Picture::FitWidth)},
      {"Zoom To 100%", CardView::Zoom::TrueSize, symbol("3,8 6,6 6,18|17,8 20,6 20,18|12,10 12,10.5|12,15 12,15.5")}};
  auto* group = new QActionGroup(this);
  for (const auto& button : buttons) {
    QAction* action = addCommand(button.icon, button.hint, {}, [this, zoom = button.zoom] { view_->setZoom(zoom); });
    action->setCheckable(true);
    action->setChecked(button.zoom == CardView::Zoom::ToFit);
    needLayout_ += group->addAction(action);
  }
}

void TQRBadgeEditor::showMenu(QPoint pixel) {
  auto* menu = new QMenu(this);
  const auto add = [&](const char* text, bool isEnabled, const std::function<void()>& command) {
    // When the menu is gone, since a command may wait for an answer.
    menu->addAction(text, this, [this, command] { QTimer::singleShot(0, this, command); })->setEnabled(isEnabled);
  };
  add("Send To Back", draft_.design().hasItem(), [this] { moveItem(false); });
  add("Bring To Front", draft_.design().hasItem(), [this] { moveItem(true); });
  menu->addSeparator();
  add("&New", true, [this] { newLayout(); });
  add("&Open", true, [this] { open(); });
  add("&Save", draft_.isModified(), [this] { save(false); });
  add("&Save As..", draft_.isOpen(), [this] { save(true); });
  menu->addSeparator();
  add("&Close", draft_.isOpen(), [this] { closeLayout(); });
  menu->setAttribute(Qt::WA_DeleteOnClose);
  menu->popup(view_->viewport()->mapToGlobal(pixel));
}

void TQRBadgeEditor::showState() {
  for (QAction* action : std::as_const(needLayout_)) action->setEnabled(draft_.isOpen());
}

void TQRBadgeEditor::moveItem(bool isToFront) {
  draft_.change([isToFront](Design& design) {
    if (!design.hasItem()) return;
    const int to = isToFront ? int(design.band().items.size()) - 1 : 0;
    design.band().items.move(std::exchange(design.selected.index, to), to);
  });
}

void TQRBadgeEditor::changeSettings() {
  auto* dialog = new LayoutSettingsDialog(draft_.layout(), this);
  offerHelp(dialog, spec_.help);
  connect(dialog, &QDialog::accepted, this, [this, dialog] {
    draft_.select({});
    draft_.change([dialog](Design& design) { design.layout = dialog->chosen(); });
  });
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->open();
}

void TQRBadgeEditor::SetFileName(const QString& name, bool isNew) {
  fileName_ = name;
  isNew_ = isNew;
  isWritten_ = !isNew && QFile::exists(name);
  setWindowTitle(name.isEmpty() ? spec_.caption : spec_.namedCaption.arg(QFileInfo(name).fileName()));
}

QString TQRBadgeEditor::firstFreeName() const {
  for (int number = 1;; ++number)
    if (const QString path = dataFile(spec_.folder, QString("Layout%1.QR").arg(number)); !QFile::exists(path))
      return path;
}

bool TQRBadgeEditor::mayClose() {
  if (isAncestorOf(QApplication::focusWidget())) view_->setFocus();
  if (!draft_.isModified()) return true;
  const QPointer self(this);
  const Answer answer = askYesNoCancel(this, "Save current card layout?");
  return self && (answer == Answer::No || (answer == Answer::Yes && save(false)));
}

void TQRBadgeEditor::newLayout(const QString& fileName) {
  if (!mayClose()) return;
  draft_.open({});
  SetFileName(fileName.isEmpty() ? firstFreeName() : fileName, fileName.isEmpty());
}

void TQRBadgeEditor::closeLayout() {
  if (!mayClose()) return;
  draft_.close();
  SetFileName({}, false);
}

void TQRBadgeEditor::open() {
  if (const QString path = askFile(false); !path.isEmpty()) LoadFromFile(path);
}

// A file that can't be read costs neither the open layout nor a question. It is read again after that, since the
// answer may have saved into it.
void TQRBadgeEditor::LoadFromFile(const QString& fileName) try {
  readLayout(fileName);
  if (!mayClose()) return;
  draft_.open(readLayout(fileName));
  SetFileName(fileName, false);
  folder_ = QFileInfo(fileName).path();
} catch (const CardError& error) {
  showBox(window(), QMessageBox::Critical, QString("Error loading report\n") + error.what());
}

bool TQRBadgeEditor::save(bool asksName) try {
  if (!asksName && isWritten_ && !draft_.isModified()) return true;
  const QString path = asksName || isNew_ ? askFile(true) : fileName_;
  if (path.isEmpty()) return false;
  writeLayout(draft_.layout(), path);
  draft_.noteSaved();
  SetFileName(path, false);
  const QPointer self(this);
  emit OnSaveReport();
  return self;
} catch (const CardError& error) {
  showBox(window(), QMessageBox::Critical, QString("The card layout was not saved. ") + error.what());
  return false;
}

// Empty when it is cancelled, and when the designer has gone meanwhile.
QString TQRBadgeEditor::askFile(bool isToSave) {
  auto* dialog = new FileDialog(this, isToSave ? "Save Card Layout" : "Open Card Layout",
                                isToSave ? dataFolder(spec_.folder) : folder_, "Card layouts (*.QR)");
  dialog->setFilter(dialog->filter() & ~QDir::CaseSensitive);
  dialog->setAcceptMode(isToSave ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
  dialog->setFileMode(isToSave ? QFileDialog::AnyFile : QFileDialog::ExistingFile);
  dialog->setDefaultSuffix("QR");
  if (isToSave) dialog->selectFile(QFileInfo(fileName_).fileName());
  return chosenBy(dialog);
}
