/*
 * The window of the event history: it runs a query in the background, fills the grid while events
 * are found, and can search a backup instead of the site's log. Conditions from the dialog or the
 * command line go to SetAndExecuteQuery(), and queryEnded() settles what is shown afterwards.
 * Opening a backup is a second job, whose end swaps the source of the events and then queries all
 * of them. Each start and end of a job is followed by showState(), which disables the buttons that
 * could start something else meanwhile. The calling program is told when the window is shown or
 * closed and when a query starts or ends.
 */
#include "histview/THistQryFrm.h"

#include <QBoxLayout>
#include <QCloseEvent>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QScrollBar>
#include <QStatusBar>

#include "core/work/InputHelp.h"
#include "core/work/launchhistoryreport.h"
#include "histview/EventGrid.h"
#include "histview/TEventReport.h"
#include "histview/THistQryThread.h"
#include "histview/THistorySrchDlg.h"
#include "machine/files/Folders.h"
#include "windows/WithinScreen.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/TActionFrm.h"
#include "windows/program/Box.h"
#include "windows/program/BringToFront.h"
#include "windows/program/Help.h"
#include "windows/program/MorvaApplication.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/Labels.h"

namespace {
constexpr int kGaugeSteps = 1000;
}

// The other members here are built from request_, so it has to be declared before them. A bad
// command line or a database that can't be used throws before any of the window's contents exist.
THistQryFrm::THistQryFrm(const QStringList& arguments)
    : request_(HistoryRequest::of(arguments)),
      site_(request_.database()),
      events_({site_.alias(), {request_.system}}),
      conditions_(new THistorySrchDlg(site_, this)) {
  setWindowTitle("History Custom Form");
  offerHelp(this, kHistoryHelp);
  setCentralWidget(new QWidget);
  auto* all = new QVBoxLayout(centralWidget());
  all->addWidget(boldLabel("Event Log History"));
  all->addLayout(grid(), 1);
  all->addLayout(buttons());
  sourceName_ = new QLabel;
  sourceName_->setObjectName("StatusBar1");
  sourceName_->setTextFormat(Qt::PlainText);
  // With its width ignored, the long path of a backup can't force the window to grow.
  sourceName_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
  statusBar()->addWidget(sourceName_, 1);
  resizeWithinScreen(*this, {960, 600});
  move(screen()->availableGeometry().center() - rect().center());

  connect(conditions_, &QDialog::accepted, this, [this] { SetAndExecuteQuery(conditions_->values()); });
  for (LongJob* job : {&query_, &opening_}) connect(job, &LongJob::progressed, this, &THistQryFrm::showProgress);
  connect(&query_, &LongJob::finished, this, &THistQryFrm::queryEnded);
  connect(&opening_, &LongJob::finished, this, &THistQryFrm::openingEnded);
  connect(&messages_, &WindowMessages::received, this, &THistQryFrm::received);
  if (const auto* program = MorvaApplication::instance())
    connect(program, &MorvaApplication::sessionEnds, this, &THistQryFrm::endSession);
  // The model emits this while the grid is being painted. Queued, the message box opens only after
  // the painting is over.
  connect(
      &events_, &EventGridModel::failed, this, [this](const QString& error) { tellError("Error: " + error); },
      Qt::QueuedConnection);

  conditions_->setSystem(request_.system);
  showState();
  bRestrict->setFocus();
  if (!request_.preset) return;
  // The dialog gets the preset too, so that Restrict starts from the query that is shown.
  conditions_->setValues(*request_.preset);
  SetAndExecuteQuery(*request_.preset);
}

// Left to Qt, the children would go in the base class's destructor, when the members they refer to
// are already destroyed.
THistQryFrm::~THistQryFrm() {
  delete conditions_;      // an open pick list goes before its database
  delete centralWidget();  // and the grid before its events
}

QLayout* THistQryFrm::grid() {
  DBGrid1 = new EventGrid(events_);
  hint_ = new EmptyHint("Restrict chooses the events to show. Open shows those of a backup.", DBGrid1);
  connect(DBGrid1, &QTableView::doubleClicked, this, &THistQryFrm::DBGrid1DblClick);
  auto* line = new QHBoxLayout;
  line->setSpacing(0);
  line->addWidget(DBGrid1);
  line->addWidget(DBGrid1->scrollBar());
  return line;
}

QLayout* THistQryFrm::buttons() {
  auto* line = new QHBoxLayout;
  line->addWidget(InfoLabel = new QLabel("Record Count :"), 1);
  InfoLabel->setObjectName("InfoLabel");
  line->addWidget(Gauge1 = new QProgressBar, 1);
  Gauge1->setRange(0, kGaugeSteps);
  const auto add = [&](const char* name, const QString& text, std::function<void()> clicked) {
    QPushButton* button = pushButton(text, this, std::move(clicked));
    button->setObjectName(name);
    line->addWidget(button);
    return button;
  };
  bOpen = add("bOpen", "&Open", [this] { bOpenClick(); });
  bRestrict = add("bRestrict", "&Restrict", [this] { conditions_->open(); });
  bPrint = add("bPrint", "&Print", [this] { bPrintClick(); });
  bClose = add("bClose", "&Close", [this] { bCloseClick(); });
  // Not kept in a member, since Help stays enabled while a job runs.
  add("HelpBtn", "&Help", [this] { showHelp(this, kHistoryHelp); });
  return line;
}

void THistQryFrm::showState() {
  const bool busy = isBusy();
  if (busy) DBGrid1->setFocus();  // or it would pass from a grey button to Cancel
  // With these off, no second job can be started from the window, and a list that is still growing
  // can't be printed.
  for (QPushButton* button : {bOpen, bRestrict, bPrint}) button->setEnabled(!busy);
  bClose->setText(busy ? "&Cancel" : "&Close");
  DBGrid1->setCursor(busy ? Qt::BusyCursor : Qt::ArrowCursor);
  Gauge1->setValue(0);
  Gauge1->setVisible(busy);
  const QString shown =
      events_.source().isLive() ? QString("Event log of system %1").arg(request_.system) : events_.source().backup;
  sourceName_->setText(opening_.isRunning() ? "Opening " + openingFile_ : shown);
}

void THistQryFrm::showProgress(const LongJob::Progress& progress) {
  // Scaled to the fixed range of the gauge: 400 of 1600 gives 250. A total of 0 leaves the gauge
  // alone and avoids a division by zero.
  if (progress.total > 0) Gauge1->setValue(int(progress.done * kGaugeSteps / progress.total));
}

void THistQryFrm::SetAndExecuteQuery(const QueryValues& values) {
  THistQryThread thread{.selections = {}, .found = [this](int system, const QList<int>& numbers) {
                          events_.append(system, numbers);
                          InfoLabel->setText(QString("Record Count : %1").arg(events_.rowCount()));
                        }};
  // Comes before any change, because selectionOf() throws for values that it can't use. The events
  // on show and their conditions then stay as they were. The log gives one selection, a backup one
  // for each of its systems.
  for (const int system : events_.source().systems) thread.selections += selectionOf(values, system);

  // Print describes the query by this copy, as the dialog may hold other values by then.
  shown_ = values;
  events_.clear();
  InfoLabel->setText("Record Count : 0");
  hint_->setText("Searching...");
  // The name may be taken, since every run of the main program counts its ids from 0. The query runs all the same.
  queryRuns_.emplace(QString("CustHistRpt_%1").arg(request_.instance));
  // Posted before the job starts, so that the caller hears of the start before the end.
  tellCaller(CHR_QUERY_STARTED, request_.instance);
  query_.start(events_.source().database, thread);
  showState();
}

void THistQryFrm::queryEnded(const LongJob::Outcome& outcome) {
  // An error counts more than a cancel. Only a whole result is printed without the note that it is
  // incomplete.
  result_ = outcome.error ? Result::Failed : outcome.cancelled ? Result::Cancelled : Result::Whole;
  QString count = QString::number(events_.rowCount());
  hint_->setText(result_ == Result::Whole ? "No event matches." : "");
  if (result_ == Result::Cancelled) count += " (incomplete, the query was cancelled)";
  // A cancelled query keeps the events found so far, but a failed one shows none, so that a part
  // isn't taken for the result.
  if (result_ == Result::Failed) {
    events_.clear();
    count = "none, the query has failed";
  }
  InfoLabel->setText("Record Count : " + count);
  // The name is given up before the caller is told that the query has finished.
  queryRuns_.reset();
  tellCaller(CHR_QUERY_FINISHED, request_.instance);
  showState();
  if (isMinimized()) showNormal();
  raise();
  // Comes last, when the window already shows the state after the failure.
  if (outcome.error) tellError("EXCEPTION: Query Thread: " + outcome.error->message());
}

void THistQryFrm::bOpenClick() {
  // A backup that is open suggests its own folder for the next one.
  const QString folder = events_.source().isLive() ? dataFolder() : QFileInfo(events_.source().backup).path();
  auto* dialog = new FileDialog(this, "Open", folder);
  // This hides the last brackets of a filter, which hold its patterns. The first brackets of the
  // backup filter remain for the operator to read.
  dialog->setOption(QFileDialog::HideNameFilterDetails);
  dialog->setNameFilters({"Backup Files (*.db, *.zip) (*.db *.zip *.DB *.ZIP)", "All Files (*)"});
  dialog->setFileMode(QFileDialog::ExistingFile);
  // open() returns at once, so the dialog must outlive this method and deletes itself when it is
  // closed.
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  connect(dialog, &QFileDialog::fileSelected, this, &THistQryFrm::openBackup);
  dialog->open();
}

// What is shown stays until the whole backup has been read.
void THistQryFrm::openBackup(const QString& file) {
  // Kept for the status bar while the job runs and for the error text at its end.
  openingFile_ = file;
  opening_.start([this, file](LongJob::Worker& worker) {
    // The copy is made while the capture is evaluated, on the worker and before anything is
    // posted. When that throws, opened_ stays empty.
    worker.post([this, source = EventSource::ofBackup(worker, file)] { opened_ = source; });
  });
  showState();
}

void THistQryFrm::openingEnded(const LongJob::Outcome& outcome) {
  // Emptied as it is taken, so that a later opening that fails or is cancelled can't find this
  // source.
  const std::optional<EventSource> source = std::exchange(opened_, {});
  showState();
  if (outcome.error) {
    const QString reason = outcome.error->message();
    // The file is put before the reason only when the reason doesn't name it already.
    return tellError("The backup can't be opened.\n" +
                     (reason.contains(openingFile_) ? reason : openingFile_ + ": " + reason));
  }
  // Nothing was opened, as after a cancel: the old source and its events remain.
  if (!source) return;
  events_.setSource(*source);
  // The dialog gets the first system of the backup, or 0 when the backup has no events.
  conditions_->setSystem(source->systems.value(0));
  conditions_->setValues({});  // of today it has nothing
  // Empty values ask for every event, so a backup is shown whole at first.
  SetAndExecuteQuery({});
}

void THistQryFrm::bPrintClick() {
  if (events_.rowCount() == 0) return showBox(this, QMessageBox::Warning, "No events selected to print.");
  const QString query = wordsOf(shown_);
  // The list is shared with the model, and a new query gives the model another one. Pages still
  // being made keep theirs.
  PageJob job = TEventReport(events_.source(), events_.events(), query, result_ == Result::Whole);
  job.failed = [this](const DatabaseError& error) { tellError("THistoryQryFrm.bPrintClick - " + error.message()); };
  request_.preview ? pages_.preview(job) : pages_.printOrPreview(job);
}

void THistQryFrm::bCloseClick() {
  // While a job runs this button reads Cancel: the window stays open, and only the job is asked to
  // stop. Its end then comes through queryEnded() or openingEnded().
  if (!isBusy()) close();
  query_.cancel();
  opening_.cancel();
}

// An input's help is today's, and the input of that number may have been another one when a backup was made.
void THistQryFrm::DBGrid1DblClick() {
  const int row = DBGrid1->current();
  // Without events the current row is -1, and during a job the list may still change.
  if (isBusy() || row < 0) return;
  try {
    const Row event =
        events_.read(row, {"SYSTEMNO", "DROVANTEERNO", "DEVTYPE", "DEVNO", "ALARMDATE", "ALARMDETAILS", "ACTION"});
    if (event.isEmpty()) return showBox(this, QMessageBox::Information, "This event is no longer in the log.");
    auto* action = new TActionFrm(event, events_.source().isLive() ? inputHelp(site_, event) : QString(), this);
    action->setAttribute(Qt::WA_DeleteOnClose);
    action->open();
  } catch (const DatabaseError& error) {
    tellError("THistQryFrm.DBGrid1DblClick - " + error.message());
  }
}

void THistQryFrm::keyPressEvent(QKeyEvent* event) {
  const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  // Enter presses the button that has the focus. With the focus elsewhere, as on the grid, it
  // opens the details of the current event.
  auto* button = qobject_cast<QPushButton*>(focusWidget());
  // An Escape that is held down cancels, and doesn't go on to close.
  if (event->key() == Qt::Key_Escape && !event->isAutoRepeat())
    bCloseClick();
  else if (isEnter)
    button ? button->click() : DBGrid1DblClick();
  else
    QMainWindow::keyPressEvent(event);
}

void THistQryFrm::showEvent(QShowEvent* event) {
  QMainWindow::showEvent(event);
  // Qt sends this event each time the window is shown again, but the caller is told only of the
  // first.
  if (!std::exchange(wasShown_, true)) tellCaller(CHR_FORM_SHOWN, WindowMessages::ownHandle());
}

void THistQryFrm::closeEvent(QCloseEvent* event) {
  // Three ways out: a running job refuses the close, a print still being delivered only hides the
  // window, and otherwise it closes.
  event->setAccepted(!isBusy());
  if (isBusy()) return showBox(this, QMessageBox::Warning, "Unable to close.\nHistory query still in progress.");
  pages_.closeAll();
  if (pages_.isDelivering()) {  // then it closes by itself
    event->ignore();
    hide();
    // The end of the delivery calls close() again, so the caller hears of the closing only then.
    return void(connect(&pages_, &PageWindows::delivered, this, &QWidget::close));
  }
  tellCaller(CHR_FORM_CLOSED, WindowMessages::ownHandle());
}

// The operator has logged off, or the computer goes down.
void THistQryFrm::endSession() {
  // Doesn't ask closeEvent(), which would refuse while a query is running. Pages that are being
  // delivered are still waited for, with the window already hidden.
  const auto end = [] { MorvaApplication::instance()->end(); };
  pages_.closeAll();
  hide();
  pages_.isDelivering() ? void(connect(&pages_, &PageWindows::delivered, this, end)) : end();
}

void THistQryFrm::received(qint64 message, qint64, qint64 lParam) {
  if (message != WM_CUSTHISTCMD) return;
  if (lParam == CHR_SHOW_REQUEST) bringToFront(this);
  if (lParam != CHR_CLOSE_REQUEST) return;
  // From here on tellCaller() has nobody to tell. That holds for the closing, and also for the end
  // of a query that is still running and makes closeEvent() refuse.
  request_.caller = 0;
  close();
}

void THistQryFrm::tellCaller(int what, qint64 about) const {
  WindowMessages::post(request_.caller, WM_CUSTHISTRPT, what, about);
}

void THistQryFrm::tellError(const QString& text) {
  showBox(this, QMessageBox::Critical, text);
}
