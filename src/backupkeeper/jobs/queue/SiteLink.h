#pragma once

#include <deque>

#include "backupkeeper/jobs/JobRun.h"
#include "database/Row.h"

// The window's way to the database. It connects for one question at a time, so that a program that sits in the tray
// for months keeps no update, repair or restore from having the database to itself.
class SiteLink : public QObject {
  Q_OBJECT

 public:
  explicit SiteLink(DatabaseAlias alias);

  const DatabaseAlias& alias() const { return alias_; }

  // Throws a DatabaseError, of the kind Busy while a job has taken the database. None is ever created.
  void use(const std::function<void(TMyDatabase&)>& work);

  // Looks whether the database can be worked with, and reads its systems. A busy one is taken as it was.
  void refresh();
  const QString& trouble() const { return trouble_; }  // why it can't; then only a restore may run
  const Rows& systems() const { return systems_; }
  QList<int> panels(int system);  // none when they can't be read

  // Whether anybody can be asked to prove a right: not while there is no operator, or none can be read. Nor after a
  // restore until somebody has logged in to Morva: who took the wrong backup may be no operator in it.
  bool hasOperators();
  bool mayMaintain(const QString& name, const QString& password);

  // Waits, behind those before it, while the database is busy.
  void LogEvent(int system, const QString& name, const QString& text);

 signals:
  void refreshed();
  void troubled(const QString& text);

 private:
  struct Event {
    int system;
    QString name, text;
  };

  void writeEvents();

  const DatabaseAlias alias_;
  QString trouble_;
  Rows systems_;
  std::deque<Event> events_;
  QTimer nextWrite_{this}, nextLook_{this};
};
