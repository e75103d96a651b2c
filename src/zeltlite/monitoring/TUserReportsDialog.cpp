/*
 * Searches the movements of users between two times and shows them as a text report, with the
 * passages of the last result in a grid above it. search() checks the criteria and starts a job;
 * the worker gathers lines and posts them in batches to the two Lines models, which only the
 * posted functions touch. searchEnded() then gives the buttons back and reports errors. start_,
 * end_ and searched_ keep what was searched, so that print() can head the collected lines
 * correctly even if the fields have changed since.
 */
#include "zeltlite/monitoring/TUserReportsDialog.h"

#include <QAbstractTableModel>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QShortcut>
#include <QTableView>

#include "core/site/TDataModule1.h"
#include "reports/layout/ReportLayout.h"
#include "windows/Workspace.h"
#include "windows/lists/PickList.h"
#include "windows/lists/RowTable.h"
#include "windows/program/Box.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/TypeAnew.h"
#include "windows/widgets/bound/TED_DateTime.h"

// Lines of text, with a tab between columns. Unlike a text edit it takes a million of them without a pause.
class TUserReportsDialog::Lines : public QAbstractTableModel {
 public:
  // The number of titles fixes the number of columns. The report passes a single empty one and so
  // shows its lines whole.
  Lines(const QStringList& titles, QObject* parent) : QAbstractTableModel(parent), titles_(titles) {}

  const QStringList& all() const { return lines_; }
  void clear() {
    beginResetModel();
    lines_.clear();
    endResetModel();
  }
  void append(const QStringList& lines) {
    if (lines.isEmpty()) return;
    // The last row is inclusive: 50 lines after 100 are rows 100 to 149. An empty list would put
    // the last row before the first, hence the return above.
    beginInsertRows({}, rowCount({}), rowCount({}) + int(lines.size()) - 1);
    lines_ += lines;
    endInsertRows();
  }

  // A table has no rows below a row, so a valid parent gets 0.
  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(lines_.size()); }
  int columnCount(const QModelIndex&) const override { return int(titles_.size()); }
  QVariant data(const QModelIndex& index, int role) const override {
    // A line is split when a cell is drawn, not when it is added, which keeps appending cheap. A
    // line with too few tabs gives empty cells.
    return index.isValid() && role == Qt::DisplayRole
               ? lines_[index.row()].section('\t', index.column(), index.column())
               : QVariant();
  }
  QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? titles_[section] : QVariant();
  }

  QTableView* view(const QString& name) {
    // Has no parent yet; the caller must put it into a layout, which takes it over.
    auto* view = new QTableView;
    view->setObjectName(name);
    view->setModel(this);
    view->setSelectionBehavior(QAbstractItemView::SelectRows);
    // Keeps the selection in one block, on which copying relies: it sets the clipboard anew for
    // each range.
    view->setSelectionMode(QAbstractItemView::ContiguousSelection);
    // Tab moves on to the next control instead of wandering through the cells.
    view->setTabKeyNavigation(false);
    view->setWordWrap(false);
    view->verticalHeader()->hide();
    // Without this the style's minimum could keep the rows higher than a line of text.
    view->verticalHeader()->setMinimumSectionSize(0);
    view->verticalHeader()->setDefaultSectionSize(lineHeight());
    view->horizontalHeader()->setStretchLastSection(true);
    view->horizontalHeader()->setHighlightSections(false);
    view->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft);
    const auto copy = [this, view] {
      // Copies whole lines with their tabs, whichever columns are seen. Without a selection the
      // clipboard stays as it was.
      for (const QItemSelectionRange& range : view->selectionModel()->selection())
        QApplication::clipboard()->setText(lines_.mid(range.top(), range.height()).join('\n'));
    };
    // Limited to its own view, as the window has two of them and the same key for both would be
    // ambiguous.
    connect(new QShortcut(QKeySequence::Copy, view, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
            copy);
    return view;
  }

 private:
  const QStringList titles_;
  QStringList lines_;
};

namespace {

const QString kFirstTime = "12:00:00";

// Thrown by the three readers below and caught in search(), which needs the field to return to and
// the word for the message.
struct BadCriterion {
  QLineEdit* edit;
  const char* wanted;
};

QDate dateIn(TED_DateTime* edit) {
  return edit->value().isNull() ? throw BadCriterion{edit, "date"} : edit->value().toDate();
}

// Text that is no time is an error; a valid field without a value means that no time was given,
// which readCriteria takes as the whole day.
std::optional<QTime> timeIn(TED_DateTime* edit) {
  if (!edit->isValid()) throw BadCriterion{edit, "time"};
  return edit->value().isNull() ? std::nullopt : std::optional(edit->value().toTime());
}

// An empty field isn't a number either, so it throws too. A caller with an optional field must
// test for empty text first.
int numberIn(QLineEdit* edit) {
  bool isNumber = false;
  const int number = edit->text().toInt(&isNumber);
  return isNumber ? number : throw BadCriterion{edit, "user number"};
}

TED_DateTime* timeEdit(const QString& name, DateFormatType format, const QString& text) {
  auto* edit = new TED_DateTime(format);
  edit->setObjectName(name);
  edit->setText(text);
  return edit;
}

// The lines are padded with blanks to these columns, which a printer's font wouldn't keep below each other.
void layLine(const Record& record, report::Sheet& sheet) {
  constexpr double kLetterWidth = 2;
  const QString line = record.text("LINE");
  Band& band = sheet.bands.emplace_back(Band{.height = PageFont().lineHeight()});
  int start = 0;
  for (const int column : {5, 25, 35}) {
    // A column starts a new piece if a letter stands there after two blanks; otherwise the text
    // runs on across it. In "12   Front" the F is at 5 after blanks at 3 and 4, so "12" is set at
    // 0 with a width of 10 and the rest begins at 10. The length is tested first, as it guards the
    // index.
    if (line.size() <= column || line[column] == ' ' || line.mid(column - 2, 2) != "  ") continue;
    band.addText({start * kLetterWidth, 0}, (column - start) * kLetterWidth, line.mid(start, column - start).trimmed());
    start = column;
  }
  // What remains after the last break runs to the sheet's edge. A line without any break is set
  // here in one piece.
  band.addText({start * kLetterWidth, 0}, sheet.width - start * kLetterWidth, line.mid(start));
}

PageJob TTextReportForm2(const QString& title, const QStringList& lines, const DatabaseAlias& database) {
  // Captures copies, since the pages are made later by a worker that can't rely on the dialog's
  // lists.
  const auto make = [=](LongJob::Worker& worker, PageFile& pages) {
    const report::Layout layout{
        .heading = title, .paper = Paper::Letter, .generatedBy = false, .record = {{report::uses({"LINE"}), layLine}}};
    ReportData data(worker.database(), {}, [&] { worker.stopIfCancelled(); });
    report::Composer composer(layout, data, pages);
    for (const QString& line : lines) composer.add({{"LINE", line}});
    composer.finish();
  };
  return {.title = title, .database = database, .make = make};
}

// The tabs must match the titles of events_: date, region, details.
QStringList gridLines(const Passages& passages) {
  QStringList lines;
  for (const Passage& passage : passages)
    lines += passage.time.toString("dd/MM/yyyy HH:mm:ss\t") + QString::number(passage.region) + '\t' + passage.details;
  return lines;
}

}  // namespace

TUserReportsDialog::TUserReportsDialog(Workspace& workspace)
    : workspace_(workspace),
      RecordCountLabel(new QLabel("Event Count :")),
      SearchButton(pushButton("&Search", this, [this] { job_.isRunning() ? job_.cancel() : search(); })),
      PrintButton(pushButton("&Print", this, [this] { print(); })),
      events_(new Lines({"Date", "Region", "Details"}, this)),
      report_(new Lines({""}, this)),
      pages_(dynamic_cast<QWidget*>(&workspace)) {
  setWindowTitle("User Reports");
  QTableView *DBGrid1 = events_->view("DBGrid1"), *Memo1 = report_->view("Memo1");
  DBGrid1->setColumnWidth(0, 150);
  DBGrid1->setColumnWidth(1, 60);
  Memo1->horizontalHeader()->hide();
  Memo1->setShowGrid(false);
  Memo1->setFont(QFont("Liberation Mono", font().pointSize()));

  // The form can also sit inside another window, and then that one has to close.
  QPushButton* CloseButton = pushButton("&Close", this, [this] { (isWindow() ? this : parentWidget())->close(); });
  auto* buttons = new QHBoxLayout;
  buttons->addWidget(RecordCountLabel, 1);
  for (QPushButton* button : {SearchButton, PrintButton, CloseButton}) buttons->addWidget(button);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(DBGrid1, 1);
  layout->addLayout(criteria());
  layout->addLayout(buttons);
  layout->addWidget(Memo1, 2);
  EUserFrom->setFocus();

  // Must follow the layouts above: the fields become children of this form, and so can be found,
  // when their layout is added to its own.
  for (QLineEdit* edit : findChildren<QLineEdit*>()) {
    connect(edit, &QLineEdit::returnPressed, edit, &QLineEdit::selectAll);  // for the next user's number
    connect(edit, &QLineEdit::returnPressed, this, &TUserReportsDialog::search);
  }
  connect(&job_, &LongJob::finished, this, &TUserReportsDialog::searchEnded);
}

QLayout* TUserReportsDialog::criteria() {
  ReportTypeMenu = new QComboBox;
  ReportTypeMenu->addItems({"User by Movement", "User by Region", "User on Site"});
  EFromDate = timeEdit("EFromDate", DF_Date, "1/1/1990");
  EFromTime = timeEdit("EFromTime", DF_Time, kFirstTime);
  EToDate = timeEdit("EToDate", DF_Date, {});
  EToTime = timeEdit("EToTime", DF_Time, {});
  endNow();
  // Whoever types a day means the whole of it, not up to the time that the window was opened at.
  connect(EFromDate, &QLineEdit::textEdited, this, [this] {
    // Clears the time just while it is the preset one; a time that the user has typed stays.
    // textEdited is not sent for setText, so presetting the fields doesn't get here.
    if (EFromTime->text() == kFirstTime) EFromTime->clear();
  });
  connect(EToDate, &QLineEdit::textEdited, this, [this] {
    // ends_ is the preset date followed by the preset time, so this recognizes an untouched time
    // even though the date has just been edited.
    if (ends_.endsWith(EToTime->text())) EToTime->clear();
  });
  EUserFrom = userEdit("EUserFrom");
  EUserTo = userEdit("EUserTo");
  EDepartment = new QLineEdit;
  EDepartment->setObjectName("EDepartment");

  auto* grid = new QGridLayout;
  // A null cell leaves its column free, which keeps the fields of different rows below each other.
  const auto addRow = [grid](int row, const QList<QWidget*>& cells) {
    for (int column = 0; column < cells.size(); ++column)
      if (cells[column]) grid->addWidget(cells[column], row, column);
  };
  addRow(0, {new QLabel("Report Type :")});
  grid->addWidget(ReportTypeMenu, 0, 2, 1, 2);
  addRow(1, {new QLabel("Date/Time :"), new QLabel("From"), EFromDate, EFromTime, new QLabel("To"), EToDate, EToTime});
  addRow(2,
         {new QLabel("User Report Range :"), new QLabel("From/Only"), EUserFrom, nullptr, new QLabel("To"), EUserTo});
  addRow(3, {nullptr, new QLabel("Or Department ")});
  grid->addWidget(EDepartment, 3, 2, 1, 2);
  for (const int column : {2, 3, 5, 6}) grid->setColumnStretch(column, 1);
  return grid;
}

void TUserReportsDialog::endNow() {
  const QDateTime now = QDateTime::currentDateTime();
  EToDate->setText(now.toString("dd/MM/yyyy"));
  EToTime->setText(now.toString("HH:mm:ss"));
  // Taken from the fields rather than from now, so that search() compares like with like should a
  // field word its text differently.
  ends_ = EToDate->text() + EToTime->text();
}

QLineEdit* TUserReportsDialog::userEdit(const QString& name) {
  auto* edit = new TVEdit;
  edit->setObjectName(name);
  edit->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // it would take the room of a long text
  edit->setPick([this, edit] {
    auto* list = new TGenSrchLstobjFrm(workspace_, TUsersSrchlst, 0, this);
    list->setAttribute(Qt::WA_DeleteOnClose);
    list->hideFilters();
    list->EnableNew(false);
    // With the field as context, the connection ends if the field is destroyed before the list.
    connect(list, &QDialog::accepted, edit, [list, edit] {
      for (const SearchRow& user : list->chosen()) edit->setNumber(user.device);
    });
    list->open();
  });
  return edit;
}

// Events at the very times that were typed are outside; a day without a time is whole.
MovementSearch TUserReportsDialog::readCriteria() {
  // The index becomes the report, so the menu's items, the enum and the titles in print() must
  // keep the same order.
  MovementSearch search{.report = MovementReport(ReportTypeMenu->currentIndex()),
                        .system = workspace_.site().system(),
                        .department = EDepartment->text()};
  const QDate firstDay = dateIn(EFromDate), lastDay = dateIn(EToDate);
  const std::optional<QTime> startTime = timeIn(EFromTime), endTime = timeIn(EToTime);
  // With a department the user numbers are neither read nor checked. Without one the first number
  // is required and the second may stay empty.
  if (search.department.isEmpty()) {
    search.firstUser = numberIn(EUserFrom);
    if (!EUserTo->text().isEmpty()) search.lastUser = numberIn(EUserTo);
  }
  // As the events' times they have no zone, where no hour is left out.
  start_ = QDateTime(firstDay, startTime.value_or(QTime(0, 0)), Qt::UTC);
  // The checks that can throw are done before start_ and end_ are set, so after a bad entry they
  // still belong to the report on the screen.
  end_ = QDateTime(lastDay, endTime.value_or(QTime(23, 59, 59, 999)), Qt::UTC);
  // A typed limit moves inwards by a millisecond: from 12:00:00 to 14:30:00 searches 12:00:00.001
  // to 14:29:59.999. Without times the limits stay at 00:00 and 23:59:59.999. start_ and end_ keep
  // the typed values for the printed head.
  search.from = start_.addMSecs(startTime ? 1 : 0);
  search.to = end_.addMSecs(endTime ? -1 : 0);
  return search;
}

void TUserReportsDialog::search() {
  // The window may have been open for days: an end that nobody has typed is the present.
  if (EToDate->text() + EToTime->text() == ends_) endNow();
  MovementSearch search;
  try {
    // Read before anything is cleared, so a bad entry leaves the earlier report in place.
    search = readCriteria();
  } catch (const BadCriterion& bad) {
    typeAnew(bad.edit);
    return showBox(this, QMessageBox::Critical,
                   QString("Invalid Search Data:'%1' is not a valid %2").arg(bad.edit->text(), bad.wanted));
  }
  searched_ = search.report;
  events_->clear();
  report_->clear();
  RecordCountLabel->setText("Event Count :");
  SearchButton->setText("&Stop");
  PrintButton->setEnabled(false);
  // The search is copied into the job, and the fields aren't read again while it runs.
  job_.start(workspace_.site().database.alias(), [this, search](LongJob::Worker& worker) {
    constexpr int kLinesAtOnce = 2000;
    QStringList waiting;
    Passages last;
    // The exchange moves the lines into the posted function and leaves waiting empty for the next
    // batch.
    const auto handOver = [&] { worker.post([this, lines = std::exchange(waiting, {})] { report_->append(lines); }); };
    searchMovements(
        worker.database(), search, [&] { worker.stopIfCancelled(); },
        [&](const QStringList& lines, Passages passages) {
          // Replaced with each result, so the grid gets the passages of the last one; without
          // results it stays empty.
          last = std::move(passages);
          waiting += lines;
          // Batches spare the window a message per result: 1500 lines wait, and 700 more send all
          // 2200 together.
          if (waiting.size() >= kLinesAtOnce) handOver();
        });
    // Sends what is left below a full batch, ahead of the passages.
    handOver();
    // The lines for the grid are put together on the worker, so the window merely appends them.
    worker.post([this, search, lines = gridLines(last)] {
      events_->append(lines);
      // The grid holds the last result alone, so its count says something just for a search of one
      // user.
      if (search.isOfOneUser()) RecordCountLabel->setText(QString("Event Count : %1").arg(lines.size()));
    });
  });
}

void TUserReportsDialog::searchEnded(const LongJob::Outcome& outcome) {
  SearchButton->setText("&Search");
  PrintButton->setEnabled(outcome.succeeded());
  // Also reached when the user has stopped the job; that is no error, so the method ends after
  // this remark.
  if (!outcome.succeeded()) RecordCountLabel->setText("The report is incomplete.");
  if (!outcome.error) return;
  // A damaged database goes to the shell instead of into an ordinary message box.
  if (outcome.error->kind() == DatabaseError::Kind::Damaged)
    workspace_.site().shell.DatabaseCorrupt(outcome.error->what());
  else
    showBox(this, QMessageBox::Critical, outcome.error->what());
}

void TUserReportsDialog::print() {
  static const QStringList titles{"User By Movement Report", "User By Region Report", "User On Site Report"};
  const QString format = "d/M/yyyy H:m:s";
  const QStringList head{"Start Time : " + start_.toString(format), "End Time : " + end_.toString(format), QString()};
  // Takes the title from the report that was searched, since the menu may have been moved on. The
  // empty last line of head separates it from the report.
  pages_.preview(TTextReportForm2(titles[searched_ ? int(*searched_) : ReportTypeMenu->currentIndex()],
                                  head + report_->all(), workspace_.site().database.alias()));
}
