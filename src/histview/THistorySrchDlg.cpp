/*
 * Builds the dialog for a history query: a range of dates and times, and three rows of filters
 * joined by AND, OR and Not. setValues fills the controls and values reads them back; accept tries
 * to make a selection from them and closes the dialog only if that works. A change of a row's type
 * empties its two references and decides whether they can be edited or picked from a list, so the
 * type has to be set before the references.
 */
#include "histview/THistorySrchDlg.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

#include "windows/dialogs/TMessageForm.h"
#include "windows/lists/PickList.h"
#include "windows/program/Box.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/bound/TED_DateTime.h"

namespace {

// Gives back the same pointer with its own type, so a widget can be made, named, stored in a
// member and added to a layout in one expression.
template <class Widget>
Widget* named(const QString& name, Widget* widget) {
  widget->setObjectName(name);
  return widget;
}

// As wide as the longest reference, and not as a line of text.
struct ReferenceEdit : TVEdit {
  QSize sizeHint() const override {
    return {fontMetrics().horizontalAdvance("000.0000.00000") + 44, TVEdit::sizeHint().height()};
  }
};

}  // namespace

THistorySrchDlg::THistorySrchDlg(TMyDatabase& site, QWidget* parent) : QDialog(parent), site_(site) {
  setWindowTitle("History Query Form");
  offerHelp(this, kHistoryHelp);
  auto* all = new QVBoxLayout(this);
  all->addWidget(dateRange());
  all->addWidget(filters());
  all->addStretch();

  auto* buttons = dialogButtons(this, QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help);
  buttons->addButton(pushButton("Clear All", this, [this] { setValues({}); }), QDialogButtonBox::ResetRole);
  connect(buttons, &QDialogButtonBox::helpRequested, this, [this] { showHelp(this, kHistoryHelp); });
  all->addWidget(buttons);

  // setValues writes all the date and time edits, so today's date has to come after it.
  setValues({});
  setToday();
  EFromDate->setFocus();  // with its date selected when the dialog opens
}

QWidget* THistorySrchDlg::dateRange() {
  auto* box = new QGroupBox("Date and Time");
  auto* grid = new QGridLayout(box);
  // Captures only this: the edits don't exist yet, and the members are read when the button is
  // clicked.
  const auto clear = [this] {
    for (QLineEdit* edit : {EFromDate, EFromTime, EToDate, EToTime}) edit->clear();
  };
  grid->addWidget(new QLabel("(dd/mm/yyyy)"), 0, 1);
  grid->addWidget(new QLabel("(hh:mm:ss)"), 0, 2);
  grid->addWidget(new QLabel("From"), 1, 0);
  grid->addWidget(EFromDate = named("EFromDate", new TED_DateTime(DF_Date)), 1, 1);
  grid->addWidget(EFromTime = named("EFromTime", new TED_DateTime(DF_Time)), 1, 2);
  grid->addWidget(new QLabel("To"), 2, 0);
  grid->addWidget(EToDate = named("EToDate", new TED_DateTime(DF_Date)), 2, 1);
  grid->addWidget(EToTime = named("EToTime", new TED_DateTime(DF_Time)), 2, 2);
  grid->addWidget(pushButton("All", this, clear), 1, 3);
  grid->addWidget(pushButton("Today", this, [this] { setToday(); }), 2, 3);
  grid->setColumnStretch(4, 1);
  return box;
}

QWidget* THistorySrchDlg::filters() {
  auto* box = new QGroupBox("Events");
  auto* grid = new QGridLayout(box);
  int column = 0;
  for (const char* title : {"Type", "From/Only", "To", "Text"}) grid->addWidget(new QLabel(title), 0, column++);
  for (int number = 1; number <= std::ssize(rows_); ++number) addRow(grid, number);
  grid->setColumnStretch(3, 1);
  grid->setColumnMinimumWidth(3, fontMetrics().averageCharWidth() * 30);
  return box;
}

// Radio buttons exclude each other within one parent, so each pair gets a widget of its own. In a
// shared parent, a choice in one row would undo the choice in another.
QWidget* THistorySrchDlg::connector(RowControls& row, int number) {
  auto* group = named(QString("AndOr%1").arg(number), new QWidget);
  auto* line = new QHBoxLayout(group);
  line->setContentsMargins({});
  line->addWidget(row.isAnd = new QRadioButton("AND"));
  line->addWidget(row.isOr = new QRadioButton("OR"));
  line->addSpacing(16);
  line->addWidget(row.isNot = named(QString("NotSelector%1").arg(number), new QCheckBox("Not")));
  line->addStretch();
  return group;
}

void THistorySrchDlg::addRow(QGridLayout* grid, int number) {
  RowControls& row = rows_[number - 1];
  if (number > 1) grid->addWidget(connector(row, number - 1), grid->rowCount(), 0, 1, 4);
  const int line = grid->rowCount();
  const QString digit = QString::number(number);
  grid->addWidget(row.type = named("TypeComboBox" + digit, new QComboBox), line, 0);
  grid->addWidget(row.from = named("EFrom" + digit, new ReferenceEdit), line, 1);
  grid->addWidget(row.to = named("ETo" + digit, new ReferenceEdit), line, 2);
  grid->addWidget(row.text = named("EText" + digit, new QLineEdit), line, 3);
  row.text->setMaxLength(kLongestText);
  for (TVEdit* edit : {row.from, row.to}) edit->setToolTip("System.Drovanteer.Number, as in 1.2.17");
  for (const DeviceType& type : kDeviceTypes) row.type->addItem(type.name);
  row.type->setMaxVisibleItems(row.type->count());
  // The reference to the row stays good because rows_ is an array inside the dialog and its
  // elements don't move.
  connect(row.type, &QComboBox::currentIndexChanged, this, [this, &row] { typeChanged(row); });
  // Arrow keys go on through the types; a choice from the open list goes on to the device.
  const auto isChoosing = std::make_shared<bool>();
  connect(row.type, &QComboBox::highlighted, this, [=, &row] { *isChoosing = row.type->view()->isVisible(); });
  // The flag is taken back as it is read, so a choice from the list doesn't make a later arrow key
  // move the focus. Both handlers share it through the pointer, which outlives this method.
  connect(row.type, &QComboBox::activated, this, [=, &row] {
    if (std::exchange(*isChoosing, false) && row.from->isEnabled()) row.from->setFocus();
  });
  // The first type became current while the items were added, before the signal was connected, so
  // the row's first state is set here.
  typeChanged(row);
}

// References belong to the type they were entered for, so both edits are emptied at each change.
// Event descriptions have no device and their edits are disabled; a type without a list gets an
// empty function and so nothing to pick from.
void THistorySrchDlg::typeChanged(const RowControls& row) {
  const SearchListInfo* list = kDeviceTypes.at(row.type->currentIndex()).list;
  for (TVEdit* edit : {row.from, row.to}) {
    edit->clear();
    edit->setEnabled(row.type->currentIndex() != kEventDescription);
    edit->setPick(list ? [=, this] { RangeClick(edit, *list); } : std::function<void()>());
  }
}

// open() returns at once, so the choice arrives through the signal and the form deletes itself
// when closed. With the edit as the receiver, the connection ends if the edit is destroyed. If
// several rows are chosen the last one stays in the edit; if none, its text is left as it was.
void THistorySrchDlg::RangeClick(TVEdit* edit, const SearchListInfo& list) {
  auto* form = new TGenSrchLstobjFrm(site_, system_, list, 0, this);
  form->setAttribute(Qt::WA_DeleteOnClose);
  connect(form, &QDialog::accepted, edit, [form, edit] {
    for (const SearchRow& row : form->chosen())
      edit->setText(DeviceReference{row.system, row.panel, row.device}.text());
  });
  form->open();
}

void THistorySrchDlg::setToday() {
  today_ = QDate::currentDate().toString("dd/MM/yyyy");
  for (QLineEdit* edit : {EFromDate, EToDate}) edit->setText(today_);
}

// In a window that has stayed open overnight, an end that was yesterday's "today" becomes today.
void THistorySrchDlg::showEvent(QShowEvent* event) {
  const QString today = QDate::currentDate().toString("dd/MM/yyyy");
  // today_ moves on to the new day even if the end was something else. Only the end follows: a
  // start of yesterday stays, and the range then covers both days.
  if (EToDate->text() == std::exchange(today_, today)) EToDate->setText(today);
  QDialog::showEvent(event);
}

void THistorySrchDlg::setValues(const QueryValues& values) {
  EFromDate->setText(values.fromDate);
  EFromTime->setText(values.fromTime);
  EToDate->setText(values.toDate);
  EToTime->setText(values.toTime);
  for (size_t i = 0; i < rows_.size(); ++i) {
    const FilterRow& row = values.rows[i];
    // Must come before the references, because a new type makes typeChanged empty them.
    rows_[i].type->setCurrentIndex(row.type);
    rows_[i].from->setText(row.from);
    rows_[i].to->setText(row.to);
    rows_[i].text->setText(row.text);
    // The first row has no connector, so its isAnd, isOr and isNot are null. In the other rows,
    // checking one radio button unchecks its partner, so it is enough to pick the one to check.
    if (i == 0) continue;
    (row.isOr ? rows_[i].isOr : rows_[i].isAnd)->setChecked(true);
    rows_[i].isNot->setChecked(row.isNot);
  }
}

// Dates, times and references lose the spaces around them, but the text is kept as typed, since
// spaces may be part of what is searched for. In the first row the null buttons read as false.
QueryValues THistorySrchDlg::values() const {
  const auto typed = [](const QLineEdit* edit) { return edit->text().trimmed(); };
  QueryValues values{typed(EFromDate), typed(EFromTime), typed(EToDate), typed(EToTime)};
  std::ranges::transform(rows_, values.rows.begin(), [&](const RowControls& row) {
    return FilterRow{.type = row.type->currentIndex(),
                     .from = typed(row.from),
                     .to = typed(row.to),
                     .text = row.text->text(),
                     .isOr = row.isOr && row.isOr->isChecked(),
                     .isNot = row.isNot && row.isNot->isChecked()};
  });
  return values;
}

void THistorySrchDlg::accept() {
  // Enter leaves the keyboard in an edit. If that is refused, what is typed next takes its place.
  if (auto* edit = qobject_cast<QLineEdit*>(focusWidget())) edit->selectAll();
  try {
    // Called for its exceptions alone and its result is dropped. Each handler returns before
    // QDialog::accept, so the dialog stays open with the values as they were typed.
    selectionOf(values(), system_);
  } catch (const InvalidDateSeparator& error) {
    return ShowMessageModal(this, error.what());
  } catch (const InvalidQuery& error) {
    return showBox(this, QMessageBox::Critical, QString("Error: ") + error.what());
  }
  QDialog::accept();
}
