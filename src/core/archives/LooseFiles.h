#pragma once

#include <QSet>

#include "core/archives/OutsideArchive.h"
#include "database/Row.h"
#include "machine/files/WorkFolder.h"

// Card layouts, inputs' help and the pictures of maps: files in the data folders, which rows name. Of such a name only
// the last part ever counts. In an archive a file goes by its bare name; where that is taken, by another file or by one
// of the archive's own, the entry bears its folder: "InputHelp/x.txt".
struct LooseKind {
  QString table;
  QString nameField;
  QString contentField;  // in which a row may hold a copy of the file; empty: there is none
  DataFolder folder;
  QString folderName;
  QString usualEnding = {};  // of a file that is named without one
};
const std::vector<LooseKind>& looseKinds();
const LooseKind* looseKindOf(const QString& table);  // nullptr: its rows name no files

QString lastPartOf(const QString& name);  // behind / or \; empty when that can't be a file's name

// The files that go into one archive.
class LeavingFiles {
 public:
  explicit LeavingFiles(const QStringList& ownEntries);

  // Takes the file of this stored name along, once however often it is named. Gives its path; empty when there is none.
  QString take(const LooseKind& kind, const QString& stored);

  // The same for a row, and gives the fields that are to differ in the archive: a help file's path is cut when that
  // very file came along, and a copy that the row holds is brought up to date.
  Row take(const LooseKind& kind, const Row& row);

  const std::vector<ZipSource>& sources() const { return sources_; }
  QStringList missing() const;  // of the files that rows name, each with its folder

 private:
  void add(const LooseKind& kind, const QFileInfo& file);

  QSet<QString> entries_;                              // case folded
  QSet<QString> added_;                                // paths
  QHash<std::pair<QString, QString>, QString> paths_;  // by table and stored name
  std::vector<ZipSource> sources_;
};

// The files that come out of one archive: only those that rows name. They get the database's group and mode.
class ArrivingFiles {
 public:
  ArrivingFiles(LongJob::Worker& worker, OutsideArchive& archive, const QStringList& ownEntries,
                const QString& databaseFile);
  ~ArrivingFiles();  // what add() has put in place goes again, unless keep() was called

  // For an import: puts the file of this stored name in its data folder, and gives the name that the new rows are to
  // bear. Nothing is overwritten: beside a different file of that name it takes a free one that fits the field. Gives
  // the name's last part when the archive has no such file. Slow the first time only; not for inside a transaction.
  QString add(const LooseKind& kind, const QString& stored);
  bool has(const LooseKind& kind, const QString& stored) const { return entryOf(kind, lastPartOf(stored)); }
  void keep() { added_.clear(); }

  // For a restore: first all are unpacked, which changes nothing; then all take their own names. Different files that
  // had them go below the folder, each kind in a folder of its own.
  void unpack(const LooseKind& kind, const QString& stored);
  qint64 unpackedBytes() const;
  qint64 replacedBytes() const;
  void replaceAll(const QString& keepIn);

 private:
  struct Unpacked {
    const LooseKind* kind;
    QString name;
    QString file;  // in the work folder
  };

  const OutsideArchive::Entry* entryOf(const LooseKind& kind, const QString& name) const;
  std::optional<Unpacked> fetch(const LooseKind& kind, const QString& name);
  QString putUnderFreeName(const Unpacked& unpacked);

  LongJob::Worker& worker_;
  OutsideArchive& archive_;
  const QStringList ownEntries_;
  const QString databaseFile_;
  const WorkFolder work_;
  QHash<std::pair<QString, QString>, QString> names_;  // by table and last part
  std::vector<Unpacked> unpacked_;
  QStringList added_;
};
