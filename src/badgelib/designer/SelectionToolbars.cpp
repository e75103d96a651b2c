/*
 * Builds a control for each row of properties() and keeps them in step with the Draft. The
 * constructor makes each control once, as a widget with a function that shows a value;
 * showSelection() then hides or fills them by the kind selected. Input goes to apply(), on to
 * Draft::change, and comes back by the changed signal to showSelection(). isShowing_ breaks that
 * circle while values are put into the controls. Dialogs answer later by signal, and their answers
 * pass through apply() too.
 */
#include "badgelib/designer/SelectionToolbars.h"

#include <QCheckBox>
#include <QColorDialog>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFontDatabase>
#include <QMenu>
#include <QRegularExpressionValidator>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QToolButton>

#include "badgelib/cards/WholeContent.h"
#include "badgelib/designer/ExpressionWizard.h"
#include "badgelib/designer/LayoutSettingsDialog.h"
#include "badgelib/designer/Symbols.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"

namespace {

QWidget* rowOf(const QWidgetList& widgets, int spacing = 2) {
  auto* row = new QWidget;
  auto* layout = new QHBoxLayout(row);
  layout->setContentsMargins({});
  layout->setSpacing(spacing);
  for (QWidget* widget : widgets) layout->addWidget(widget);
  return row;
}

QToolButton* toolButton(const QString& name, const QIcon& icon = {}) {
  auto* button = new QToolButton;
  button->setObjectName(name);
  button->setText(name);
  button->setIcon(icon);
  button->setIconSize({20, 20});
  button->setAutoRaise(!icon.isNull());
  if (!icon.isNull()) button->setToolTip(name);
  return button;
}

QComboBox* editableBox(const QString& name, const QStringList& choices, int letters) {
  auto* box = new QComboBox;
  box->setToolTip(name);
  box->setEditable(true);
  box->setInsertPolicy(QComboBox::NoInsert);
  box->addItems(choices);
  box->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  box->setMinimumContentsLength(letters);
  box->setIconSize({0, 0});
  return box;
}

// The box must be editable already, as lineEdit() is null otherwise.
void onChoice(QComboBox* box, const std::function<void()>& chosen) {
  QObject::connect(box, &QComboBox::activated, box, chosen);
  QObject::connect(box->lineEdit(), &QLineEdit::returnPressed, box, chosen);
}

}  // namespace

SelectionToolbars::SelectionToolbars(Draft& draft, QWidget* designer, int help)
    : QObject(designer), draft_(draft), designer_(designer), help_(help) {
  for (QWidget*& bar : bars_) bar = rowOf({}, 1);
  for (const Property& property : properties()) {
    const Control control = controls_.emplace_back(&property, make(property)).second;
    // check, text and measure name the inner box or edit themselves. The row around it then goes
    // without, so that a search by name finds the control that takes the input.
    if (!control.widget->findChild<QWidget*>(property.name)) control.widget->setObjectName(property.name);
    const bool isWide = property.control == Property::Words || property.control == Property::Formula;
    static_cast<QBoxLayout*>(bars_[property.bar]->layout())->addWidget(control.widget, isWide);
  }
  for (QWidget* bar : bars_) {
    static_cast<QBoxLayout*>(bar->layout())->addStretch();
    bar->layout()->setContentsMargins(6, 2, 6, 2);
    // A fixed height keeps the bars steady while controls come and go. A font 15 high gives 31,
    // raised to 32; one 20 high gives 36.
    bar->setFixedHeight(std::max(bar->fontMetrics().height() + 16, 32));
  }
  connect(&draft, &Draft::changed, this, &SelectionToolbars::showSelection);
  showSelection();
}

void SelectionToolbars::showSelection() {
  // Filling a spin box emits valueChanged, which would otherwise write the shown value back: 27.46
  // is shown with one decimal and would return as 27.5.
  const QScopedValueRollback showing(isShowing_, true);
  Design design = draft_.design();
  // 0 matches no row, so a closed draft hides every control.
  const unsigned kind = draft_.isOpen() ? kindOf(design) : 0;
  // design is a copy, so the measures can show the place that the item really takes without the
  // draft being touched.
  if (kind && design.hasItem()) design.item().place = draft_.placeOf(design.item());
  // Hiding comes first, so that a bar need not make room for old and new controls together.
  for (const auto& [property, control] : controls_)
    if (!(property->kinds & kind)) control.widget->hide();
  for (const auto& [property, control] : controls_) {
    if (!(property->kinds & kind)) continue;
    if (property->access.get) control.show(property->access.get(design));
    control.widget->show();
  }
}

// An answer may come when something else has been selected meanwhile.
void SelectionToolbars::apply(const Property& property, const QVariant& value, const QString& gesture) {
  if (isShowing_) return;
  draft_.change(
      [&](Design& design) {
        // A value for a kind that is no longer selected is dropped, since the setter would reach
        // into an item or band that it was not meant for.
        if (property.kinds & kindOf(design)) property.access.set(design, value);
      },
      gesture);
}

void SelectionToolbars::editContent() {
  for (const auto& [property, control] : controls_) {
    // isHidden tells what showSelection set on the widget itself, whether or not the window around
    // it is visible. A shape has neither a text nor a picture control, so nothing happens for it.
    if (control.widget->isHidden()) continue;
    if (property->control == Property::ImageFile) return choosePicture(*property);
    if (property->control != Property::Words && property->control != Property::Formula) continue;
    auto* edit = control.widget->findChild<QLineEdit*>();
    edit->setFocus();
    edit->selectAll();
  }
}

SelectionToolbars::Control SelectionToolbars::make(const Property& property) {
  switch (property.control) {
    case Property::Caption:
      return caption(property);
    case Property::Button:
      return button(property);
    case Property::Check:
      return check(property);
    case Property::Colour:
    case Property::Fill:
      return colour(property);
    case Property::FontName:
      return fontName(property);
    case Property::FontSize:
      return fontSize(property);
    case Property::Words:
    case Property::Formula:
      return text(property);
    case Property::ImageFile:
      return picture(property);
    case Property::Measure:
      break;
  }
  return measure(property);
}

SelectionToolbars::Control SelectionToolbars::caption(const Property& property) {
  auto* label = new QLabel(property.name);
  label->setContentsMargins(property.access.get ? 16 : 0, 0, 8, 0);
  return {label, [label](const QVariant& value) { label->setText(value.toString()); }};
}

SelectionToolbars::Control SelectionToolbars::button(const Property& property) {
  QToolButton* button = toolButton(property.name, symbol(property.symbol, property.faint));
  button->setCheckable(true);
  // setChecked in the function below does not emit clicked, so showing a value applies nothing.
  connect(button, &QToolButton::clicked, this, [this, &property](bool isDown) { apply(property, isDown); });
  return {button, [button](const QVariant& value) { button->setChecked(value.toBool()); }};
}

SelectionToolbars::Control SelectionToolbars::check(const Property& property) {
  auto* box = new QCheckBox(property.name);
  box->setObjectName(property.name);
  box->setToolTip(property.hint);
  box->setFocusPolicy(Qt::TabFocus);
  connect(box, &QCheckBox::clicked, this, [this, &property](bool isOn) { apply(property, isOn); });
  QWidget* row = rowOf({box});
  row->layout()->setContentsMargins(8, 0, 0, 0);
  return {row, [box](const QVariant& value) { box->setChecked(value.toBool()); }};
}

SelectionToolbars::Control SelectionToolbars::colour(const Property& property) {
  QToolButton* button = toolButton(property.name, colourSymbol(property.symbol, {}));
  connect(button, &QToolButton::clicked, this, [this, &property] { chooseColour(property); });
  if (property.control == Property::Fill) {
    button->setMenu(new QMenu(button));
    button->setPopupMode(QToolButton::MenuButtonPopup);
    // An invalid QColor is the colour that is none; chooseColour then starts its dialog at white.
    button->menu()->addAction("Transparent", this, [this, &property] { apply(property, QColor()); });
  }
  return {button, [button, &property](const QVariant& value) {
            button->setIcon(colourSymbol(property.symbol, value.value<QColor>()));
          }};
}

SelectionToolbars::Control SelectionToolbars::fontName(const Property& property) {
  QComboBox* box = editableBox(property.name, QFontDatabase::families(), 13);
  onChoice(box, [this, box, &property] {
    // MatchFixedString ignores case, so arial finds Arial. An unknown name gives -1, and the box
    // returns to the item's font.
    const int known = box->findText(box->currentText(), Qt::MatchFixedString);
    known < 0 ? showSelection() : apply(property, box->itemText(known));
    emit done();
  });
  return {box, [box](const QVariant& value) {
            // A font that is not installed is shown by the family that Qt takes instead. The index
            // is set before the text, since an index of -1 clears the edit.
            const QString actual = QFontInfo(QFont(value.toString())).family();
            box->setCurrentIndex(box->findText(actual));
            box->setEditText(actual);
            box->lineEdit()->setCursorPosition(0);
          }};
}

SelectionToolbars::Control SelectionToolbars::fontSize(const Property& property) {
  QComboBox* box = editableBox(property.name, QString("8 9 10 11 12 14 16 18 20 22 24 26 28 36 48 72").split(' '), 3);
  // A completer would fill in an entry of the list while another size is being typed, turning 2
  // into 20 for instance.
  box->setCompleter(nullptr);
  box->setValidator(new QRegularExpressionValidator(QRegularExpression("\\d{0,3}"), box));
  onChoice(box, [this, box, &property] {
    // An empty text converts to 0 and meets the same range check. A size out of range is dropped
    // and the present one shown again.
    const double points = box->currentText().toInt();
    const bool isSize = points >= CardItem::kLeastPoints && points <= CardItem::kMostPoints;
    isSize ? apply(property, points) : showSelection();
    emit done();
  });
  return {box, [box](const QVariant& value) {
            box->setCurrentIndex(box->findText(value.toString()));
            box->setEditText(value.toString());
          }};
}

// What was typed also counts when the operator goes on elsewhere, unless it is a faulty expression.
SelectionToolbars::Control SelectionToolbars::text(const Property& property) {
  auto* edit = new QLineEdit;
  edit->setObjectName(property.name);
  edit->setMaxLength(CardItem::kLongestText);
  QToolButton *ok = toolButton("OK"), *cancel = toolButton("Cancel");
  QWidget* row = rowOf({new QLabel(property.name + QString(' ')), edit, ok, cancel});
  const auto accept = [this, edit, &property] { applyText(property, edit->text()); };
  // The modified mark is cleared first. With it set, the edit would keep the typed text while it
  // has the focus, and editingFinished could still apply it.
  const auto restore = [this, edit] {
    edit->setModified(false);
    showSelection();
    emit done();
  };
  connect(ok, &QToolButton::clicked, this, accept);
  connect(edit, &QLineEdit::returnPressed, this, accept);
  connect(cancel, &QToolButton::clicked, this, restore);
  connect(new QShortcut(Qt::Key_Escape, edit, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
          restore);
  // editingFinished also comes when the focus leaves. A faulty expression is then passed over in
  // silence, while OK and Enter report it through applyText.
  connect(edit, &QLineEdit::editingFinished, this, [this, edit, &property] {
    if (edit->isModified() && (property.control == Property::Words || draft_.faultOf(edit->text()).isEmpty()))
      apply(property, edit->text());
  });
  if (property.control == Property::Formula) {
    QToolButton* wizard = toolButton("Expression Wizard");
    row->layout()->addWidget(wizard);
    connect(wizard, &QToolButton::clicked, this, [this, edit, &property] { chooseExpression(property, edit->text()); });
  }
  // A button beside the edit takes no keyboard, and must not cost what was typed there.
  return {row, [edit, shown = Selection(), this](const QVariant& value) mutable {
            // The remembered selection is replaced at each call. Typed text survives only while
            // the selection is the same and the edit is modified and focused, for instance when
            // Bold is clicked midway. In other cases setText puts in the stored value and clears
            // the modified mark.
            const bool isSame = std::exchange(shown, draft_.selected()) == draft_.selected();
            if (!isSame || !edit->isModified() || !edit->hasFocus()) edit->setText(value.toString());
          }};
}

void SelectionToolbars::applyText(const Property& property, const QString& text) {
  const QString fault = property.control == Property::Formula ? draft_.faultOf(text) : QString();
  if (!fault.isEmpty()) return showBox(designer_->window(), QMessageBox::Critical, fault);
  // done goes first: if a receiver takes the focus from the edit, the apply that follows can show
  // the stored value there, such as (none) for a blank label.
  emit done();
  apply(property, text);
}

SelectionToolbars::Control SelectionToolbars::picture(const Property& property) {
  QToolButton* button = toolButton(property.name);
  connect(button, &QToolButton::clicked, this, [this, &property] { choosePicture(property); });
  return {button};
}

SelectionToolbars::Control SelectionToolbars::measure(const Property& property) {
  QDoubleSpinBox* box = millimetreBox(0, CardLayout::kLargest);
  box->setObjectName(property.name);
  // Typing 12.5 then sends one value when the entry is finished, and not 1 and 12 on the way.
  box->setKeyboardTracking(false);
  // With the name as gesture, steps in a row count as one: five clicks from 20 to 22.5 are undone
  // together.
  connect(box, &QDoubleSpinBox::valueChanged, this,
          [this, &property](double value) { apply(property, value, property.name); });
  QWidget* row = rowOf({new QLabel(property.name), box}, 4);
  row->layout()->setContentsMargins(0, 0, 8, 0);
  return {row, [box](const QVariant& value) { box->setValue(value.toDouble()); }};
}

void SelectionToolbars::ask(QDialog* dialog) {
  // open() returns at once and the answer comes by signal, so the dialog must be made with new and
  // delete itself when closed.
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->open();
}

void SelectionToolbars::chooseColour(const Property& property) {
  Design design = draft_.design();
  const auto now = property.access.get(design).value<QColor>();
  auto* dialog = new QColorDialog(now.isValid() ? now : Qt::white, designer_);
  dialog->setWindowTitle(property.name);
  // QColor compares how a colour is stored as well as what it is. One picked as HSV is therefore
  // rebuilt as RGB, so that picking the same colour again makes no change.
  connect(dialog, &QColorDialog::colorSelected, this,
          [this, &property](const QColor& colour) { apply(property, QColor(colour.rgb())); });
  ask(dialog);
}

// Starts from the text in the edit, applied or not. The result goes through applyText and is
// checked there like typed text.
void SelectionToolbars::chooseExpression(const Property& property, const QString& typed) {
  auto* wizard = new ExpressionWizard(draft_, typed, designer_);
  connect(wizard, &QDialog::accepted, this, [this, wizard, &property] { applyText(property, wizard->expression()); });
  offerHelp(wizard, help_);
  ask(wizard);
}

void SelectionToolbars::choosePicture(const Property& property) {
  auto* dialog = new FileDialog(designer_, "Load Image", pictureFolder_,
                                "All (*.bmp *.jpg *.jpeg);;JPEG Image File (*.jpg *.jpeg);;Bitmaps (*.bmp)");
  // Without case sensitivity the patterns also match names such as PHOTO.JPG.
  dialog->setFilter(dialog->filter() & ~QDir::CaseSensitive);
  connect(dialog, &QFileDialog::fileSelected, this,
          [this, &property](const QString& path) { loadPicture(property, path); });
  ask(dialog);
}

// A failed check throws to the handler below before the folder is remembered or the design
// touched. The picture's bytes are applied, not its path, so the layout holds the image itself.
void SelectionToolbars::loadPicture(const Property& property, const QString& path) try {
  const QFileInfo file(path);
  if (!QStringList{"bmp", "jpg", "jpeg"}.contains(file.suffix().toLower()))
    throw CardError("Image not of expected type. " + path);
  if (!file.exists()) throw CardError("Image file doesn't exist. " + path);
  const CardPicture picture(wholeContent(path, CardPicture::kMostBytes));
  if (!picture.isReadable()) throw CardError("Image can't be read, or is too large. " + path);
  pictureFolder_ = file.path();
  apply(property, picture.bytes());
} catch (const CardError& error) {
  showBox(designer_->window(), QMessageBox::Critical, error.what());
}
