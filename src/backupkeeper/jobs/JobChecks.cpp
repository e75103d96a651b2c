/*
 * Refuses jobs that can't be carried out as they stand, by throwing an error with the text for the
 * operator; the first failure ends the check. checkFields judges the job alone, first its texts,
 * then its numbers and files. The other checks ask the disk or the database, whose answers may
 * change while a job waits. Which fields count depends on the kind: an import or a copy has source
 * and new numbers, while a full backup or a restore has none that are checked.
 */
#include "backupkeeper/jobs/JobChecks.h"

#include <QRegularExpression>

#include "backupkeeper/jobs/JobKinds.h"
#include "core/records/SystemNumber.h"
#include "core/records/UnfinishedPlaces.h"
#include "core/systems/PlaceSource.h"
#include "core/work/TextWords.h"
#include "database/DatabaseVersion.h"
#include "database/TMyDatabase.h"

namespace {

constexpr double kLargestVolume = 1'000'000;

bool makesSystemOrPanel(const TJob& job) {
  return job.kind == JobKind::Import || job.kind == JobKind::Copy;
}

bool takesWholeDatabase(const TJob& job) {
  return job.kind == JobKind::FullBackup || job.kind == JobKind::Restore;
}

// The field comes as a member pointer, so that the number that is tested is also the one the
// refusal names for correction. Both bounds are allowed values.
void checkRange(const TJob& job, int TJob::*field, const ValueKind& kind, const QString& what) {
  if (job.*field < kind.minimum || job.*field > kind.maximum)
    throw JobRefusal(QString("%1 number must be in the range %2!").arg(what, kind.rangeText()), field);
}

void checkNewPanelNumber(const TJob& job) {
  if (job.NewPanelNo < 0) throw JobRefusal("New drovanteer number must be an integer value!", &TJob::NewPanelNo);
  checkRange(job, &TJob::NewPanelNo, VFT_DROVANTEER, "New drovanteer");
}

void checkNumbers(const TJob& job) {
  if (takesWholeDatabase(job)) return;
  const auto system = makesSystemOrPanel(job) ? &TJob::SourceSystemNo : &TJob::SystemNo;
  const auto panel = makesSystemOrPanel(job) ? &TJob::SourcePanelNo : &TJob::PanelNo;
  checkRange(job, system, kSystemNumber, "System");
  // Panel 0 stands for the whole system and is not held against the range.
  if (job.*panel != 0) checkRange(job, panel, VFT_DROVANTEER, "Drovanteer");
  if (!makesSystemOrPanel(job)) return;
  checkRange(job, &TJob::NewSystemNo, kSystemNumber, "New system");
  // A new panel number belongs only to a source that is a panel. Source panel 0 with new panel 7
  // is refused, and no single field is named.
  if (job.SourcePanelNo != 0)
    checkNewPanelNumber(job);
  else if (job.NewPanelNo != 0)
    throw JobRefusal("A whole system can't become a drovanteer.");
}

void checkTexts(const TJob& job) {
  // A job is a line of fields in the queue file, where one of these characters within a text would
  // end its field early.
  static const QRegularExpression endsField("[;\\r\\n]");
  for (const QString& text :
       {job.Description, job.Folder, job.ArchiveName, job.OutFile, job.NewSystemDescription, job.NewPanelDescription})
    if (text.contains(endsField))
      throw JobRefusal("A description, folder or file name can't hold a \";\" or a line break:\n" + text);
  for (const QString& description : {job.NewSystemDescription, job.NewPanelDescription}) {
    if (HasIllegalCharacters(description)) throw JobRefusal(kIllegalCharactersMessage);
    // 40 characters pass and 41 don't. The job's own Description has no such limit here.
    if (description.size() > kLongestDescription)
      throw JobRefusal(QString("A description can't be longer than %1 characters.").arg(kLongestDescription));
  }
}

void checkFiles(const TJob& job) {
  const bool reads = job.kind == JobKind::Import || job.kind == JobKind::Restore;
  if (!reads && !writesFiles(job)) return;
  if (!QDir::isAbsolutePath(job.Folder)) throw JobRefusal('"' + job.Folder + "\" is not the whole path of a folder.");
  // An archive to read is named with its ending and without a slash, one to write by the stricter
  // rule of isArchiveName. So "Site 1.zip" passes for a restore, and "Site 1" for a backup.
  if (reads ? job.ArchiveName.contains('/') || !job.ArchiveName.endsWith(".zip") : !isArchiveName(job.ArchiveName))
    throw JobRefusal(kBadFileName);
  // The name follows from the other fields: archive "Site" needs "Site.panel" for panel 3 and
  // "Site.system" for panel 0.
  if (job.format == ExportFormat::Json && job.OutFile != job.ArchiveName + (job.PanelNo ? ".panel" : ".system"))
    throw JobRefusal(kBadFileName);
  if (job.PackLevel < 1 || job.PackLevel > 9) throw JobRefusal("The compression level must be in the range 1 to 9.");
  // The range is asked as a negated "within", so that NaN, for which each comparison is false, is
  // refused too.
  if (job.VolumeSize != 0 && !(job.VolumeSize >= kSmallestVolume && job.VolumeSize <= kLargestVolume))
    throw JobRefusal(kBadVolumeSize);
}

}  // namespace

bool isArchiveName(const QString& name) {
  // \z matches only at the very end, where $ would let a trailing line break through. Letters of
  // any script count, and an empty name fails.
  static const QRegularExpression form(R"(\A\p{L}[\p{L}0-9 _]*\z)");
  return form.match(name).hasMatch();
}

bool writesFiles(const TJob& job) {
  return specOf(job.kind).archiveName && (job.kind != JobKind::Purge || job.BackupFirst);
}

void checkFields(const TJob& job) {
  checkTexts(job);
  checkNumbers(job);
  checkFiles(job);
}

// It is never made: it may be the place of a disk that is away.
void checkFolder(const TJob& job) {
  if (!writesFiles(job)) return;
  const QFileInfo folder(job.Folder);
  if (!folder.isDir()) throw JobRefusal(QString("There is no folder %1.\nIs its disk there?").arg(job.Folder));
  if (!folder.isWritable()) throw JobRefusal(QString("This account may not write to the folder %1.").arg(job.Folder));
}

void checkSource(TMyDatabase& database, const TJob& job) {
  // An import reads from an archive, so it has no source in the database to look for.
  if (takesWholeDatabase(job) || job.kind == JobKind::Import) return;
  const int system = makesSystemOrPanel(job) ? job.SourceSystemNo : job.SystemNo;
  const int panel = makesSystemOrPanel(job) ? job.SourcePanelNo : job.PanelNo;
  requirePlace(database, {system, panel});
}

void refuseNewerSite(const DatabaseAlias& alias) {
  const DatabaseVersion version = checkDatabaseVersion(alias);
  // Only a newer database stops the work. Any other result of the check passes.
  if (version.age == DatabaseVersion::Age::Newer) throw JobError(version.refusal());
}

void checkTarget(TMyDatabase& database, const TJob& job) {
  if (!makesSystemOrPanel(job)) return;
  checkRange(job, &TJob::NewSystemNo, kSystemNumber, "New system");
  // This is asked before the tests for existing numbers, so that an unfinished place is reported
  // as such and not as taken.
  if (const QString why = whyUnfinished(database, {job.NewSystemNo, job.NewPanelNo}); !why.isEmpty())
    throw JobRefusal(why);
  const auto system = database.find("ALRMSYS", {job.NewSystemNo});
  // A whole system needs a number that is free. A panel needs a system that exists and isn't live,
  // and a free number within it.
  if (job.SourcePanelNo == 0) {
    if (system) throw JobRefusal("New system number already exists!", &TJob::NewSystemNo);
    return;
  }
  if (!system) throw JobRefusal("New system number does not Exist!", &TJob::NewSystemNo);
  checkNewPanelNumber(job);
  if (system->boolean("LIVESYSTEM"))
    throw JobRefusal("Cannot import into active system.\nChange or De-Activate system first.");
  if (database.exists("DROVA", {job.NewSystemNo, job.NewPanelNo}))
    throw JobRefusal("New drovanteer number already exists!", &TJob::NewPanelNo);
}
