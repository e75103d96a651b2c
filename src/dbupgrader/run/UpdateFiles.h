#pragma once

#include <QHash>
#include <QStringList>
#include <optional>
#include <vector>

// The files that come with the program and tell what a version needs. They are only read, and throw what is wrong.

QStringList readLines(const QString& file);

// Four lines of KDBUD.TXT.
struct UpdateGroup {
  QString table;
  int type = 0;
  double version = 0;
  QString argument;

  bool isDue(double currentVersion) const { return version > currentVersion || version == 0; }
};

// KDBUD.TXT: the version to reach, and the groups that lead there.
struct UpdateList {
  double target = 0;
  std::vector<UpdateGroup> groups;
  QStringList unreadable;  // a sentence for each group that is left out

  static UpdateList fromLines(QStringList lines);
};

// Mapping.ini: what has got another name. All names are in capitals.
//
//   [Table]            [Field]                  [MasterDetail]
//   OLDNAME=NEWNAME    OLDNAME=NEWNAME          ALRMSYS=
//                      TABLE.OLDNAME=NEWNAME
class Mapping {
 public:
  static Mapping fromLines(const QStringList& lines);

  // Today's name, which is the same unless it is listed. A field's table is given by today's name.
  QString table(const QString& storedName) const;
  QString field(const QString& table, const QString& storedName) const;

  const QStringList& copiedFirst() const { return masters_; }

 private:
  QHash<QString, QString> tables_, fields_;
  QStringList masters_;
};
