#include "zeltlite/monitoring/TBackupForm.h"

#include <QApplication>
#include <QCheckBox>
#include <QCloseEvent>
#include <QDateTimeEdit>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QSlider>

#include "core/site/TDataModule1.h"
#include "windows/dialogs/Questions.h"
#include "zeltlite/monitoring/DiskQuestions.h"

namespace {

// Who may read the log may not therefore erase it, or any other file.
const QString kSystemMaintenance = "SystemCopy1";

template <class Control>
Control* named(const char* name, Control* control) {
  control->setObjectName(name);
  return control;
}

QPushButton* button(const char* name, const QString& caption, const QString& hint = {}) {
  auto* button = named(name, new QPushButton(caption));
  button->setToolTip(hint);
  return button;
}

QString selecting(const HistorySelection& range) {
  return QString("Selecting Records from %1 to %2").arg(dateTimeText(range.from), dateTimeText(range.to));
}

}  // namespace

TBackupForm::TBackupForm(Workspace& workspace) : workspace_(workspace), choices_(new QWidget) {
  setWindowTitle("Backup Log ");
  auto* choices = new QVBoxLayout(choices_);
  choices->setContentsMargins({});
  choices->addWidget(new QLabel("Select Start and End Date for Backup."));
  choices->addLayout(makeRange());
  choices->addLayout(makeOptions());
  choices->addLayout(makePlace());

  auto* layout = new QVBoxLayout(this);
  layout->addWidget(choices_);
  layout->addStretch();
  layout->addWidget(gauge_ = new QProgressBar);
  layout->addLayout(makeButtons());
  layout->addWidget(status_ = named("sbInfo", new QLabel));
  status_->setTextFormat(Qt::PlainText);
  status_->setFrameStyle(QFrame::StyledPanel | QFrame::Sunken);
  status_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // a long path doesn't widen the window

  connect(&job_, &LongJob::progressed, this, &TBackupForm::showProgress);
  connect(&job_, &LongJob::finished, this, &TBackupForm::finished);
  showWholeLog();
  SetDefaultFileName();
  setDoing(Doing::Nothing);
}

QSize TBackupForm::sizeHint() const {
  return QWidget::sizeHint().expandedTo({600, 0});  // for the texts of the status line
}

TBackupForm::~TBackupForm() {
  if (job_.isRunning()) workspace_.site().refresh.Send();
}

QLayout* TBackupForm::makeRange() {
  auto* grid = new QGridLayout;
  const auto addRow = [grid](int row, const QString& caption, QDateEdit* date, QTimeEdit* time) {
    date->setDisplayFormat("dd/MM/yyyy");
    date->setCalendarPopup(true);
    time->setDisplayFormat("HH:mm:ss");
    grid->addWidget(new QLabel(caption), row, 0);
    grid->addWidget(date, row, 1);
    grid->addWidget(new QLabel("Time :"), row, 2);
    grid->addWidget(time, row, 3);
  };
  addRow(0, "From Date :", fromDate_ = named("cSDate", new QDateEdit), fromTime_ = named("cSTime", new QTimeEdit));
  addRow(1, "To Date :", toDate_ = named("cEDate", new QDateEdit), toTime_ = named("cETime", new QTimeEdit));
  grid->setColumnStretch(4, 1);
  return grid;
}

QLayout* TBackupForm::makeOptions() {
  auto* format = new QGroupBox("Backup Format");
  auto* formats = new QVBoxLayout(format);
  formats->addWidget(asTable_ = named("rbDBFile", new QRadioButton("Database File (*.db)")));
  formats->addWidget(named("rbTextFile", new QRadioButton("Text File (*.txt)")));
  formats->addStretch();
  asTable_->setChecked(true);

  auto* options = new QGroupBox("Backup Options");
  auto* grid = new QGridLayout(options);
  grid->addWidget(deletes_ = named("cbDeleteRecords", new QCheckBox("Delete Events after Backup.")), 0, 0, 1, 3);
  grid->addWidget(compresses_ = named("rbCompress", new QCheckBox("Compress (PKZip) ")), 1, 0, 1, 3);
  grid->addWidget(new QLabel("Fastest"), 2, 0);
  grid->addWidget(packLevel_ = named("tbPackLevel", new QSlider(Qt::Horizontal)), 2, 1);
  grid->addWidget(new QLabel("Smallest"), 2, 2);
  packLevel_->setRange(1, 9);
  packLevel_->setValue(5);
  packLevel_->setPageStep(1);
  packLevel_->setTickPosition(QSlider::TicksBelow);
  packLevel_->setEnabled(false);

  connect(asTable_, &QRadioButton::toggled, this, &TBackupForm::SetDefaultFileName);
  connect(compresses_, &QCheckBox::toggled, this, &TBackupForm::SetDefaultFileName);
  connect(compresses_, &QCheckBox::toggled, packLevel_, &QWidget::setEnabled);
  auto* row = new QHBoxLayout;
  row->addWidget(format);
  row->addWidget(options, 1);
  return row;
}

QLayout* TBackupForm::makePlace() {
  auto* browse = button("bFolder", "Br&owse...");
  connect(browse, &QPushButton::clicked, this, &TBackupForm::chooseFolder);
  auto* grid = new QGridLayout;
  grid->addWidget(new QLabel("Folder"), 0, 0);
  grid->addWidget(folder_ = named("eFolder", new QLineEdit(QDir::homePath())), 0, 1);
  grid->addWidget(browse, 0, 2);
  grid->addWidget(new QLabel("Filename"), 1, 0);
  grid->addWidget(fileName_ = named("eFilename", new QLineEdit), 1, 1);
  return grid;
}

QLayout* TBackupForm::makeButtons() {
  remove_ = button("bRemove", "&Remove", "Removes events between specified dates from main log only.");
  backUp_ =
      button("bStart", "&Backup", "Create a backup of all events between specified dates, into an external log file.");
  cancel_ = button("bCancel", "&Cancel", "Cancel the current operation.");
  auto* close = button("bClose", "C&lose");
  connect(remove_, &QPushButton::clicked, this, &TBackupForm::remove);
  connect(backUp_, &QPushButton::clicked, this, &TBackupForm::backUp);
  connect(cancel_, &QPushButton::clicked, this, &TBackupForm::askToCancel);
  connect(close, &QPushButton::clicked, this, &QWidget::close);
  auto* row = new QHBoxLayout;
  row->addWidget(remove_);
  row->addStretch();
  for (QPushButton* button : {backUp_, cancel_, close}) row->addWidget(button);
  return row;
}

void TBackupForm::showWholeLog() {
  TDataModule1& site = workspace_.site();
  const Rows oldest = site.database.select(
      "ALARM", R"(SELECT MIN("ALARMDATE") AS "ALARMDATE" FROM "ALARM" WHERE "SYSTEMNO" = ?)", {site.system()});
  const QDateTime now = QDateTime::currentDateTime();
  const QDateTime from = oldest.front().isNothing("ALARMDATE") ? now : oldest.front().dateTime("ALARMDATE");
  fromDate_->setDate(from.date());
  fromTime_->setTime(from.time().addMSecs(-from.time().msec()));
  toDate_->setDate(now.date());
  toTime_->setTime(now.time().addMSecs(-now.time().msec()));

  // Whoever picks a day means the whole of it.
  const auto takeWholeDays = [](QDateEdit* date, QTimeEdit* time, QTime limit) {
    connect(date, &QDateEdit::dateChanged, time, [=, preset = time->time()] {
      if (time->time() == preset) time->setTime(limit);
    });
  };
  takeWholeDays(fromDate_, fromTime_, {0, 0});
  takeWholeDays(toDate_, toTime_, {23, 59, 59});
}

void TBackupForm::SetDefaultFileName() {
  const char* ending = compresses_->isChecked() ? ".zip" : asTable_->isChecked() ? ".db" : ".txt";
  fileName_->setText("bak_" + QDate::currentDate().toString("ddMMyy") + ending);
}

void TBackupForm::chooseFolder() {
  const QPointer<QWidget> open(this);
  const QString folder = chosenFolder(this, "Folder of the Backup", folder_->text(), mayDelete());
  if (open && !folder.isEmpty()) folder_->setText(folder);
}

// As the pickers show them, also in the hour that summer time skips.
HistorySelection TBackupForm::ReadRange() const {
  return {.system = workspace_.site().system(),
          .from = {fromDate_->date(), fromTime_->time(), Qt::UTC},
          .to = {toDate_->date(), toTime_->time(), Qt::UTC}};
}

BackupTarget TBackupForm::readTarget() const {
  const QString name = fileName_->text().trimmed();
  const qsizetype dot = name.contains('.') ? name.lastIndexOf('.') : name.size();
  return {.folder = folder_->text(),
          .name = name.first(dot),
          .ending = name.sliced(dot),
          .format = asTable_->isChecked() ? BackupTarget::Format::Table : BackupTarget::Format::Text,
          .packLevel = compresses_->isChecked() ? packLevel_->value() : 0};
}

bool TBackupForm::mayDelete() const {
  return workspace_.allowed(kSystemMaintenance);
}

bool TBackupForm::HasUnacknowledgedAlarms(const HistorySelection& range) {
  if (!range.holdsPendingAlarms(workspace_.site().database)) return false;
  showWarning(this,
              "WARNING: There are UnAcknowledged Alarms in this Range!\n\rPlease acknowledge Alarms, to continue..");
  return true;
}

bool TBackupForm::isAnySystemLive() {
  const Rows systems = workspace_.site().database.rows("ALRMSYS");
  if (std::ranges::none_of(systems, [](const Row& system) { return system.boolean("LIVESYSTEM"); })) return false;
  showWarning(this, "Cannot backup while system is active\nPlease shutdown system to continue.");
  return true;
}

bool TBackupForm::CheckTargetFile(BackupTarget& target) {
  if (target.name.isEmpty() || (target.name + target.ending).contains(QRegularExpression(R"([*?/\\])"))) {
    showInformation(this, "Please Specify a File Name!");
    return false;
  }
  if (QDir::isRelativePath(target.folder) || !QFileInfo(target.folder).isDir()) {
    showInformation(this, "Please choose a folder that exists.");
    return false;
  }
  const QStringList older = target.inTheWay();
  target.replaces = !older.isEmpty();
  if (target.replaces && !mayDelete()) {
    showInformation(this, "File Exists. Please choose another name.");
    return false;
  }
  return mayReplace(this, older);
}

void TBackupForm::backUp() {
  const QPointer<QWidget> open(this);
  const HistorySelection range = ReadRange();
  BackupTarget target = readTarget();
  const bool deletes = deletes_->isChecked() && mayDelete();
  status_->setText("Initialising backup...");
  const bool mayStart = !isAnySystemLive() && !(deletes && HasUnacknowledgedAlarms(range)) && CheckTargetFile(target);
  if (!open) return;
  if (mayStart)
    startBackup(range, target, deletes);
  else
    status_->setText("Initialisation Failed!");
}

void TBackupForm::startBackup(const HistorySelection& range, const BackupTarget& target, bool deletes) {
  setDoing(Doing::Backup);
  const bool replaces = mayDelete();
  job_.start(workspace_.site().database.alias(), [=, this, room = roomIn](LongJob::Worker& worker) {
    worker.report(selecting(range));
    Backup backup(worker, target);
    backup.copy(range);
    BackupDisks disks = diskQuestions(worker, this, target, replaces);
    disks.room = room;
    if (!backup.write(&disks)) return;
    worker.post([this] { isWritten_ = true; });
    if (!deletes || !askWindow<bool>(worker, [this](auto goOn) { beginDeleting(goOn); })) return;
    worker.post([this, removal = backup.removeCopied()] { removal_ = removal; });
  });
}

// The job runs on while "Cancel Backup?" is open, but not into deleting.
void TBackupForm::beginDeleting(std::function<void(bool)> goOn) {
  if (isAskingToCancel_) {
    deletingWaits_ = std::move(goOn);
    return;
  }
  doing_ = Doing::DeletingCopied;
  goOn(true);
}

void TBackupForm::remove() {
  const QPointer<QWidget> open(this);
  const HistorySelection range = ReadRange();
  if (!mayDelete() || HasUnacknowledgedAlarms(range)) return;
  const QString question = QString("Remove all Events between: \n%1 -> %2\nAre You Sure?")
                               .arg(range.from.toString("dd/MM/yyyy"), range.to.toString("dd/MM/yyyy"));
  if (!confirmed(this, question, Buttons::NoByDefault) || !open) return;
  setDoing(Doing::Removing);
  job_.start(workspace_.site().database.alias(), [this, range](LongJob::Worker& worker) {
    worker.report(selecting(range));
    worker.post([this, removed = range.remove(worker)] { removal_.removed = removed; });
  });
}

bool TBackupForm::askToCancel() {
  const QPointer<QWidget> open(this);
  isAskingToCancel_ = true;
  const bool cancels =
      confirmed(this, doing_ == Doing::Backup ? "Cancel Backup?" : "Stop removing events?", Buttons::NoByDefault);
  if (!open) return false;
  isAskingToCancel_ = false;
  if (cancels) job_.cancel();
  if (const auto goOn = std::exchange(deletingWaits_, {}); goOn && !cancels) beginDeleting(goOn);
  return cancels;
}

bool TBackupForm::mayClose() {
  return !job_.isRunning() || askToCancel();
}

void TBackupForm::closeEvent(QCloseEvent* event) {
  event->setAccepted(mayClose());
}

void TBackupForm::showProgress(const LongJob::Progress& progress) {
  status_->setText(progress.text);
  gauge_->setValue(progress.total > 0 ? int(std::min<qint64>(100, progress.done * 100 / progress.total)) : 0);
}

void TBackupForm::finished(const LongJob::Outcome& outcome) {
  QString status = isWritten_ ? "Backup Successful!" : "Backup UnSuccessful!";
  if (doing_ == Doing::Removing)
    status = outcome.succeeded() ? QString("Events removed: %1").arg(removal_.removed) : "Not all events were removed.";
  else if (isWritten_ && !outcome.succeeded())
    status += doing_ == Doing::Backup ? " No events were deleted." : " Not all of its events were deleted.";
  else if (removal_.kept > 0)
    status += QString(" Events that have changed meanwhile stay in the log: %1").arg(removal_.kept);
  status_->setText(status);
  setDoing(Doing::Nothing);
  workspace_.site().refresh.Send();
  if (outcome.error) showInformation(this, outcome.error->message());
}

void TBackupForm::setDoing(Doing doing) {
  doing_ = doing;
  isWritten_ = false;
  removal_ = {};
  const bool isIdle = doing == Doing::Nothing;
  // The keyboard passes from one button to the other, never on to "Close" or "Remove".
  QPushButton *next = isIdle ? backUp_ : cancel_, *last = isIdle ? cancel_ : backUp_;
  next->setEnabled(true);
  if (isAncestorOf(QApplication::focusWidget())) next->setFocus();
  last->setEnabled(false);
  choices_->setEnabled(isIdle);
  remove_->setEnabled(isIdle && mayDelete());
  deletes_->setEnabled(mayDelete());
  gauge_->setValue(0);
}
