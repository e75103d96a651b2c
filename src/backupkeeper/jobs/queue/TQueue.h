#pragma once

#include <QObject>
#include <functional>
#include <optional>

#include "backupkeeper/jobs/Job.h"

// The jobs that wait, by their run time, and the log of those that have ended. Both are on disk after every change.
// It belongs to the window's thread: the worker runs a copy of its job.
class TQueue : public QObject {
  Q_OBJECT

 public:
  using Filter = std::function<bool(const TJob&)>;

  // The files lie in the folder, and get the permissions of another file.
  TQueue(QString folder, QString accessOf) : folder_(std::move(folder)), accessOf_(std::move(accessOf)) {}

  // Once. Throws a FileError when a file is there but can't be read, since saving would lose it.
  void load(const WallTime& now);

  const std::vector<TJob>& jobs() const { return jobs_; }
  const QList<QStringList>& history() const { return history_; }
  static QStringList columns(const TJob& job);  // time, action, status and period, in the queue and in the log
  bool IsEmpty() const { return jobs_.empty(); }

  int AddJob(TJob job);  // gives its Id

  // A job that is being executed refuses these two with a JobError, and stays when all are cleared.
  void SetStatus(int id, JobStatus status);
  void CancelJob(int id);
  void ClearAll();
  void ClearHistory();

  // For the worker.
  std::optional<TJob> NextDueJob(const WallTime& now, const Filter& mayRun) const;
  void finish(int id, JobStatus status, const WallTime& now, const QString& reason = {});
  void interrupt(int id, const WallTime& now);  // by the end of the program
  void clockWasSetBack(const WallTime& now);
  void save();  // what couldn't be saved before

 signals:
  void changed();
  void troubled(const QString& text);

 private:
  std::vector<TJob>::iterator find(int id);
  std::vector<TJob>::iterator findIdle(int id);
  TJob RemoveJob(int id);
  int insert(TJob job);
  QString whatRestoreTakesBack() const;
  void AddToHistory(TJob job, JobStatus status, const QString& reason = {});
  void publish();

  void LoadHistory();
  void LoadQueue();
  void keepBadLines(const QStringList& lines, const QStringList& reasons);
  void SaveHistory();
  void SaveQueue();
  QStringList read(const QString& name) const;
  void write(const QString& name, const QStringList& lines) const;

  const QString folder_, accessOf_;
  std::vector<TJob> jobs_;
  QList<QStringList> history_;
  QStringList unkeptLines_;  // bad ones that their side file didn't take: they stay in the queue's
  int lastId_ = 0;
  bool isQueueSaved_ = true, isHistorySaved_ = true;
  QString trouble_;
};
