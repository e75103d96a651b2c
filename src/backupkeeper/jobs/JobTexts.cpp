/*
 * Makes the descriptions, archive names and filters that the job tables refer to. Each function
 * builds its text from the TJob alone and changes nothing, so the same job gives the same text.
 * The filters share spanFilter(), which puts the limits of time behind the system's number.
 * Filter() begins with a space and the word "where", so that more conditions can be appended.
 */
#include "backupkeeper/jobs/JobTexts.h"

namespace {

// job.Kind is the kind of history, not job.kind, the kind of job. The texts must stand in the
// order of HistoryKind, as its value is the index.
QString typeName(const TJob& job) {
  return QStringList{"Event History", "User Journals", "Event History and User Journals"}.at(int(job.Kind));
}

// Gives 050324 for 5 March 2024. Archive names carry no time of day, so two runs on one day can
// get the same name.
QString day(const WallTime& time) {
  return time.text("ddMMyy");
}

QString describeTransfer(const QString& verb, const TJob& job) {
  // Source panel 0 stands for the whole system; the new panel's number is then left out.
  if (job.SourcePanelNo == 0)
    return verb + QString(" system no %1 as system no %2").arg(job.SourceSystemNo).arg(job.NewSystemNo);
  return verb + QString(" system no %1 drovanteer no %2 as system no %3 drovanteer no %4")
                    .arg(job.SourceSystemNo)
                    .arg(job.SourcePanelNo)
                    .arg(job.NewSystemNo)
                    .arg(job.NewPanelNo);
}

// Both limits include their own second. A purge of system 3 up to the end of 2023 gives " where
// systemno=3 and alarmdate <= '12/31/2023 23:59:59'"; it has no lower limit, unlike a backup.
QString spanFilter(const TJob& job, const QString& field) {
  const auto limit = [&](const char* relation, const WallTime& time) {
    return QString(" and %1 %2 '%3'").arg(field, relation, time.text("MM/dd/yyyy HH:mm:ss"));
  };
  if (job.AllHistory) return Filter(job);
  if (job.kind == JobKind::Purge) return Filter(job) + limit("<=", job.UpTo);
  return Filter(job) + limit(">=", job.FromTime) + limit("<=", job.ToTime);
}

}  // namespace

QString describeBackup(const TJob& job) {
  const QString what = job.AllHistory
                           ? QString("Backup all %1 up to %2").arg(typeName(job), job.RunTime.text())
                           : QString("Backup %1 %2 -> %3").arg(typeName(job), job.ToTime.text(), job.FromTime.text());
  return what + QString(" for system %1").arg(job.SystemNo);
}

QString describePurge(const TJob& job) {
  return QString("Purge %1 up to %2 for system %3")
      .arg(typeName(job), (job.AllHistory ? job.RunTime : job.UpTo).text())
      .arg(job.SystemNo);
}

QString describeExport(const TJob& job) {
  const QString system = QString("Export system no %1").arg(job.SystemNo);
  return job.PanelNo == 0 ? system : system + QString(" drovanteer no %1").arg(job.PanelNo);
}

QString describeDelete(const TJob& job) {
  if (job.PanelNo == 0) return QString("Deleting system no %1").arg(job.SystemNo);
  return QString("Deleting drovanteer no %1 from system no %2 ").arg(job.PanelNo).arg(job.SystemNo);
}

QString describeImport(const TJob& job) {
  return describeTransfer("Import", job);
}

QString describeCopy(const TJob& job) {
  return describeTransfer("Copy", job);
}

// A backup from 1 to 31 January 2024 is called bck_010124310124; one of all history bears the day
// of its run instead.
QString backupName(const TJob& job) {
  return job.AllHistory ? "all_" + day(job.RunTime) : "bck_" + day(job.FromTime) + day(job.ToTime);
}

QString purgeName(const TJob& job) {
  return "all_" + day(job.UpTo);
}

QString exportName(const TJob& job) {
  return (job.format == ExportFormat::Json ? "exp_JSON_" : "exp_") + day(job.RunTime);
}

QString fullBackupName(const TJob& job) {
  return "fullBck_" + day(job.RunTime);
}

QString Filter(const TJob& job) {
  if (job.kind == JobKind::Delete) return QString(" where systemno='%1'").arg(job.SystemNo);
  // These two kinds keep the system they take from in SourceSystemNo.
  const bool transfers = job.kind == JobKind::Import || job.kind == JobKind::Copy;
  return QString(" where systemno=%1").arg(transfers ? job.SourceSystemNo : job.SystemNo);
}

QString AlarmFilter(const TJob& job) {
  return spanFilter(job, "alarmdate");
}

// Leaves out alarms that are still listed in alarmac. The inner selection uses the plain Filter(),
// so it covers the whole system and not just the span.
QString AlarmDeleteFilter(const TJob& job) {
  return AlarmFilter(job) + " and alarmnumber not in (select alarmnumber from alarmac" + Filter(job) + ')';
}

QString JournalFilter(const TJob& job) {
  return spanFilter(job, "changedate");
}
