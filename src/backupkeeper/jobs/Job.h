#pragma once

#include <QMap>
#include <QStringList>
#include <vector>

#include "backupkeeper/jobs/WallTime.h"
#include "core/archives/HistorySelection.h"

// The numbers of these five stand in the queue file.
enum class JobKind { Backup, Purge, Export, Delete, Import, Copy, FullBackup, Restore };
enum class JobStatus { Waiting, Executing, Suspended, Ok, Failed, Cancelled, Aborted };
enum class RunPeriod { Once, Daily, Weekly, Monthly, Quarterly, HalfYearly, Yearly };
enum class HistoryKind { Events, Journals, Both };
enum class ExportFormat { Morva, Json };

const QStringList& statusNames();
const QStringList& periodNames();
QString nameOf(JobStatus status);
QString nameOf(RunPeriod period);

// One task of any kind, as a value: all that it needs is taken when it is queued. A kind uses the fields of its line
// in the queue file (JobKinds.cpp).
struct TJob {
  JobKind kind = JobKind::Backup;
  int Id = 0;
  JobStatus Status = JobStatus::Waiting;
  QString Description = {};
  WallTime RunTime = {};
  RunPeriod Period = RunPeriod::Once;
  // The schedule's own days of the month, to which it returns after a short month; 0: the day of the time itself.
  int runDay = 0, endDay = 0;
  int eventSystem = 0;  // in whose event log it is noted; when that is gone, in the live or first system's

  // What is backed up, purged, exported or deleted. Panel 0 is the whole system.
  int SystemNo = 0, PanelNo = 0;
  HistoryKind Kind = HistoryKind::Events;
  bool AllHistory = false;
  WallTime FromTime = {}, ToTime = {};  // of a backup
  WallTime UpTo = {};                   // of a purge
  bool BackupFirst = false;
  bool ReduceSize = false;
  bool ForceExit = false;  // the workplaces that are connected when it runs are asked to end

  // Of an import or a copy. The panels are 0 for a whole system.
  int SourceSystemNo = 0, SourcePanelNo = 0, NewSystemNo = 0, NewPanelNo = 0;
  QString NewSystemDescription = {}, NewPanelDescription = {};

  // An archive that is written is named without its ending (see JobFiles.h), one that is read with it.
  QString Folder = {}, ArchiveName = {};
  bool Compress = true;
  int PackLevel = 5;
  double VolumeSize = 0;  // in megabytes; 0: one file
  ExportFormat format = ExportFormat::Morva;
  QString OutFile = {};  // of a JSON export, in Folder
  // The files that the operator has agreed to lose, each with the time of its last change.
  QMap<QString, QDateTime> confirmed = {};

  QString archiveToRead() const;                     // of an import or a restore, with its folder
  std::vector<History> histories() const;            // of a backup or a purge, events first
  std::vector<HistorySelection> selections() const;  // likewise, each with its span

  bool operator==(const TJob&) const = default;
};
