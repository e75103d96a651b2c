/*
 * Builds a tab's controls from its TabSpec and turns what they hold into a TJob. Two paths read
 * the same controls_ list: draft skips the controls that refuse, and refresh uses it to decide
 * what is enabled, shown and proposed; job lets the refusal through, then completes and checks the
 * result. The file path comes from chosen_ if Browse has set it, else from the last folder and a
 * proposed name. refresh runs when the tab is shown, when a file has been chosen and when the site
 * link has refreshed.
 */
#include "backupkeeper/window/JobTab.h"

#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStyle>

#include "backupkeeper/jobs/JobChecks.h"
#include "backupkeeper/jobs/JobKinds.h"
#include "backupkeeper/jobs/OtherPrograms.h"
#include "backupkeeper/jobs/queue/Schedule.h"
#include "core/archives/OutsideArchive.h"
#include "windows/dialogs/FileDialog.h"
#include "windows/dialogs/Questions.h"
#include "windows/widgets/Buttons.h"
#include "windows/widgets/Labels.h"
#include "windows/widgets/TypeAnew.h"

namespace {

struct FileType {
  QString ending, filter;
};

// The order of the tests matters: an uncompressed backup gets ".db" whatever its format is. After
// that the Morva format gives ".zip", and for other formats a PanelNo other than 0 gives ".panel"
// and 0 gives ".system".
FileType fileType(const TJob& job) {
  if (job.kind == JobKind::Backup && !job.Compress) return {".db", "Database Files (*.db)"};
  if (job.format == ExportFormat::Morva) return {".zip", "Zip Files (*.zip *.ZIP)"};
  return job.PanelNo ? FileType{".panel", "panel Files (*.panel)"} : FileType{".system", "system Files (*.system)"};
}

bool holds(TabControl::Condition condition, const TJob& job) {
  return !condition || condition(job);
}

// A repeating backup takes the period that ends with its run.
void setRepeatingSpan(TJob& job) {
  // A single backup keeps the span that its controls have given.
  if (job.kind != JobKind::Backup || job.Period == RunPeriod::Once) return;
  job.ToTime = job.RunTime;
  job.FromTime = PreviousRunDate(job.Period, job.RunTime);
}

}  // namespace

QLineEdit* shownLine() {
  auto* line = new QLineEdit;
  line->setReadOnly(true);
  QPalette palette = line->palette();
  palette.setColor(QPalette::Base, palette.color(QPalette::Window));
  line->setPalette(palette);
  return line;
}

JobTab::JobTab(const TabSpec& spec, SiteLink& site, LastFolders& folders)
    : spec_(spec), site_(site), folders_(folders) {
  auto* layout = new QVBoxLayout(this);
  // What is read comes first, since the rest depends on it.
  if (spec.file && spec.file->isRead()) layout->addWidget(makeFileGroup());
  auto* columns = new QHBoxLayout;
  layout->addLayout(columns);
  // Groups are made column by column, so controls_ holds the whole left column before the right
  // one. That is also the order in which they are read, and so which refusal job meets first.
  for (const auto place : {TabGroup::Left, TabGroup::Right}) {
    auto* column = new QWidget(this);
    auto* stack = new QVBoxLayout(column);
    stack->setContentsMargins({});
    QList<QGroupBox*> groups;
    for (const TabGroup& group : spec.groups)
      if (group.place == place) stack->addWidget(groups.emplace_back(makeGroup(group)));
    alignLabels(groups);
    columns->addWidget(column, 1);
  }
  if (spec.file && !spec.file->isRead()) layout->addWidget(makeFileGroup());
  if (!spec.warning.isEmpty()) layout->addWidget(makeWarning());
  const bool hasOwnNote = isMultiUser(site.alias()) && !spec.multiUserNote.isEmpty();
  if (!spec.note.isEmpty()) layout->addWidget(paragraph(hasOwnNote ? spec.multiUserNote : spec.note));
  layout->addStretch(1);
  connect(&site, &SiteLink::refreshed, this, &JobTab::refresh);  // after the lists, which were connected before
}

QGroupBox* JobTab::makeGroup(const TabGroup& group) {
  auto* box = new QGroupBox(group.title);
  auto* form = new QFormLayout(box);
  for (const TabControl& control : group.controls) {
    // A control left out here never enters controls_, so it puts nothing into the job.
    if (control.isMultiUserOnly && !isMultiUser(site_.alias())) continue;
    QWidget* widget = control.make(*this);
    widget->setObjectName(control.name);
    control.label.isEmpty() ? form->addRow(widget) : form->addRow(control.label, widget);
    // The pointer goes into the spec that spec_ refers to, so that spec must outlive the tab and
    // its groups must not be changed.
    controls_.push_back({&control, widget, form});
  }
  return box;
}

// Gives the labels of one column a common width across its group boxes, so that their fields start
// at the same place. Labels 60 and 90 wide both get a minimum of 90. Rows without a label are
// passed over.
void JobTab::alignLabels(const QList<QGroupBox*>& column) {
  QList<QWidget*> labels;
  int widest = 0;
  for (const Control& control : controls_)
    if (QWidget* label = control.form->labelForField(control.widget);
        label && column.contains(control.form->parentWidget()))
      widest = std::max(widest, labels.emplace_back(label)->sizeHint().width());
  for (QWidget* label : labels) label->setMinimumWidth(widest);
}

QGroupBox* JobTab::makeFileGroup() {
  fileGroup_ = new QGroupBox(spec_.file->title);
  fileLabel_ = shownLine();
  fileLabel_->setObjectName(spec_.file->name);
  fileLabel_->setAccessibleName(spec_.file->title);
  fileLabel_->setToolTip(spec_.file->hint);
  // The Tab key passes over this line, but a click still lets its text be selected and copied.
  fileLabel_->setFocusPolicy(Qt::ClickFocus);
  auto* layout = new QHBoxLayout(fileGroup_);
  layout->addWidget(fileLabel_, 1);
  layout->addWidget(pushButton("&Browse...", this, [this] { browse(); }));
  return fileGroup_;
}

QWidget* JobTab::makeWarning() {
  QString text = spec_.warning;
  if (specOf(spec_.kind).needsOthersStopped)
    text += isMultiUser(site_.alias()) ? "\n\nMORVA server and clients will be shutdown during this operation."
                                       : "\n\nMorva must not be running during the execution of this task.";
  auto* picture = new QLabel;
  picture->setPixmap(style()->standardIcon(QStyle::SP_MessageBoxWarning).pixmap(32));
  auto* warning = new QWidget;
  auto* layout = new QHBoxLayout(warning);
  layout->addWidget(picture, 0, Qt::AlignTop);
  layout->addWidget(paragraph(text), 1);
  return warning;
}

void JobTab::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  // Emitted before refresh, so that what a directly connected slot changes in the controls is
  // already in the draft.
  emit cameIntoView();
  refresh();
}

void JobTab::refresh() {
  emit changed();
  // One draft serves the whole pass. Line edits cleared further down don't alter the conditions of
  // the controls after them.
  const TJob job = draft();
  QHash<QWidget*, bool> groupsShown;
  for (const auto& [control, widget, form] : controls_) {
    const bool isOn = holds(control->enabled, job), isShown = holds(control->shown, job);
    widget->setEnabled(isOn);
    if (QWidget* label = form->labelForField(widget)) label->setEnabled(isOn);
    if (auto* edit = qobject_cast<QLineEdit*>(widget); edit && !isOn) edit->clear();
    form->setRowVisible(widget, isShown);
    // A group stays visible as long as at least one of its controls is shown.
    groupsShown[form->parentWidget()] |= isShown;
  }
  for (const auto [group, isShown] : groupsShown.asKeyValueRange()) group->setVisible(isShown);
  if (!spec_.file) return;
  // proposed_ takes the new name in any case, but chosen_ is dropped only if that name differs
  // from the last one. On a tab that reads a file the proposed name is empty each time, so the
  // chosen archive stays.
  if (const QString name = proposedName(job); std::exchange(proposed_, name) != name) chosen_.clear();
  fileGroup_->setEnabled(holds(spec_.file->enabled, job));
  fileLabel_->setText(shownPath(job));
}

void JobTab::read(const Control& control, TJob& job) const {
  const TabControl& spec = *control.spec;
  // A hidden control is not read. A disabled one is still read unless it is typed in. The
  // conditions see the job as filled so far, so a control can depend here only on those that come
  // before it in controls_.
  if (spec.read && holds(spec.shown, job) && (!spec.isTyped || holds(spec.enabled, job)))
    spec.read(control.widget, job);
}

TJob JobTab::draft() const {
  TJob job{.kind = spec_.kind, .RunTime = WallTime::now()};
  for (const Control& control : controls_) {
    // Each control has its own try, so one refusal doesn't keep the later controls from being
    // read.
    try {
      read(control, job);
    } catch (const JobRefusal&) {
      // It is told at Execute.
    }
  }
  setRepeatingSpan(job);
  return job;
}

TJob JobTab::job() {
  // Comes before the fields: without a usable archive their faults are not worth telling.
  if (spec_.file && spec_.file->isRead()) checkArchiveToRead();
  TJob job{.kind = spec_.kind, .RunTime = WallTime::now()};
  for (const Control& control : controls_) {
    try {
      read(control, job);
    } catch (const JobRefusal&) {
      typeAnew(control.widget);
      throw;
    }
  }
  // Only a single backup with a span of its own is compared here. A repeating one gets its times
  // later, in complete. Equal times are refused too, as from 08:00 to 08:00.
  const bool hasOwnSpan = job.kind == JobKind::Backup && job.Period == RunPeriod::Once && !job.AllHistory;
  if (hasOwnSpan && job.FromTime >= job.ToTime)
    throw JobRefusal("Start date and time must be earlier than the end date and time to perform this action.");
  // Must precede check, since Folder, ArchiveName and the repeating span are filled in there.
  complete(job);
  check(job);
  // The folder is remembered only once all checks have passed. A tab whose job writes files must
  // declare a file, as it is used here without a test.
  if (writesFiles(job)) folders_.keep(spec_.file->folderSetting, job.Folder);
  return job;
}

void JobTab::complete(TJob& job) const {
  // Set before the description is made, so that describe sees the final times.
  setRepeatingSpan(job);
  job.Description = specOf(job.kind).describe(job);
  if (!spec_.file) return;
  const QFileInfo file(shownPath(job));
  // The folder keeps its closing slash: "/save/Main.zip" gives "/save/". ArchiveName becomes
  // "Main" for a file to be written but stays "Main.zip" for one to be read.
  job.Folder = file.filePath().chopped(file.fileName().size());
  job.ArchiveName = spec_.file->isRead() ? file.fileName() : file.baseName();
  if (job.format == ExportFormat::Json) job.OutFile = file.fileName();
}

void JobTab::check(const TJob& job) try {
  // A NewSystemNo of 0 names no target, so the database isn't asked.
  if (job.NewSystemNo != 0) site_.use([&](TMyDatabase& database) { checkTarget(database, job); });
  checkFields(job);
  checkFolder(job);
} catch (const JobRefusal& refusal) {
  // A refusal whose field is 0 belongs to no control and is only passed on.
  for (const Control& control : controls_)
    if (refusal.field && control.spec->number == refusal.field) typeAnew(control.widget);
  throw;
}

void JobTab::checkArchiveToRead() const try {
  // The archive is opened again here although chooseToRead has done so, because the file may have
  // changed or gone since. A FileError becomes a JobRefusal, so callers have one kind to handle.
  if (chosen_.isEmpty()) throw JobRefusal(spec_.file->notChosen);
  if (!chosen_.endsWith(".zip") || !OutsideArchive(chosen_).find(spec_.file->description))
    throw JobRefusal(spec_.file->invalid);
} catch (const FileError& error) {
  throw JobRefusal(spec_.file->invalid + "\n\n" + QString::fromUtf8(error.what()));
}

QString JobTab::proposedName(const TJob& job) const {
  return spec_.file->isRead() ? QString() : specOf(job.kind).archiveName(job);
}

QString JobTab::shownPath(const TJob& job) const {
  const QString path = chosen_.isEmpty() ? folders_.folder(spec_.file->folderSetting) + proposedName(job) : chosen_;
  // chosen_ has no ending when a file is to be written, so the ending follows the job:
  // "/save/Main" shows as "/save/Main.db" for an uncompressed backup.
  return spec_.file->isRead() ? path : path + fileType(job).ending;
}

void JobTab::browse() try {
  const TJob job = draft();
  auto* dialog = new FileDialog(window(), spec_.file->title, shownPath(job), fileType(job).filter);
  dialog->setAcceptMode(spec_.file->isRead() ? QFileDialog::AcceptOpen : QFileDialog::AcceptSave);
  dialog->setOption(QFileDialog::ReadOnly, spec_.file->isRead());  // a backup may want a new folder
  dialog->setOption(QFileDialog::DontConfirmOverwrite);            // Execute asks
  // An empty path means that nothing was chosen, and the former choice stays.
  if (const QString path = chosenBy(dialog); !path.isEmpty()) choose(path);
} catch (const JobRefusal& refusal) {
  showWarning(this, QString::fromUtf8(refusal.what()));
}

void JobTab::choose(const QString& path) {
  spec_.file->isRead() ? chooseToRead(QFileInfo(path)) : chooseToWrite(QFileInfo(path));
  refresh();
}

void JobTab::chooseToWrite(const QFileInfo& file) {
  const QString ending = fileType(draft()).ending;
  QString name = file.fileName();
  // shownPath adds the ending again, so "Main.ZIP" is cut to "Main" here; otherwise it would show
  // as "Main.ZIP.zip".
  if (name.endsWith(ending, Qt::CaseInsensitive)) name.chop(ending.size());
  // Tested before chosen_ is set, so a refused name leaves the former choice as it was.
  if (!isArchiveName(name)) throw JobRefusal(kBadFileName);
  chosen_ = file.absoluteDir().filePath(name);
  folders_.keep(spec_.file->folderSetting, file.absolutePath());
}

void JobTab::chooseToRead(const QFileInfo& file) try {
  if (!file.isFile()) throw JobRefusal(spec_.file->notThere);
  const auto description = OutsideArchive(file.filePath()).lines(spec_.file->description);
  if (!description) throw JobRefusal(spec_.file->notSuch + file.filePath());
  // Set before the signal, so that a slot which refreshes the tab already finds the new path.
  chosen_ = file.absoluteFilePath();
  emit archiveChosen(*description);
} catch (const FileError& error) {
  throw JobRefusal(spec_.file->notSuch + file.filePath() + "\n\n" + QString::fromUtf8(error.what()));
}
