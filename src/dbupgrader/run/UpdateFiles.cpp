#include "dbupgrader/run/UpdateFiles.h"

#include <QTextStream>

#include "database/DatabaseVersion.h"
#include "database/Schema.h"
#include "dbupgrader/run/UpdateContext.h"
#include "machine/files/UnnamedFile.h"

QStringList readLines(const QString& name) {
  QStringList lines;
  for (QTextStream text(readFile(name)); !text.atEnd();) lines += text.readLine();
  return lines;
}

UpdateList UpdateList::fromLines(QStringList lines) {
  const auto target = versionFromText(lines.value(0));
  if (!target) throw UpdateError(QString("'%1' is not a version").arg(lines.value(0)));
  // Editors add and drop empty lines at the end, so the last group may lack its empty argument.
  while (lines.last().trimmed().isEmpty()) lines.removeLast();

  UpdateList list{.target = *target};
  for (qsizetype first = 1; first < lines.size(); first += 4) {
    bool hasType = false;
    const int type = lines.value(first + 1).toInt(&hasType);
    const auto version = versionFromText(lines.value(first + 2));
    if (hasType && version)
      list.groups.push_back({lines[first].trimmed(), type, *version, lines.value(first + 3)});
    else
      list.unreadable +=
          QString("The group at line %1 has no readable %2.").arg(first).arg(hasType ? "version" : "type");
  }
  return list;
}

Mapping Mapping::fromLines(const QStringList& lines) {
  Mapping mapping;
  QString section;
  for (const QString& written : lines) {
    const QString line = written.trimmed().toUpper();
    if (line.isEmpty() || line.startsWith(';')) continue;
    const QString name = line.section('=', 0, 0).trimmed(), value = line.section('=', 1).trimmed();
    if (line.startsWith('['))
      section = line;
    else if (section == "[MASTERDETAIL]")
      mapping.masters_ += Schema::tableName(name);
    else if (section == "[TABLE]" && !value.isEmpty())
      mapping.tables_.insert(Schema::tableName(name), Schema::tableName(value));
    else if (section == "[FIELD]" && !value.isEmpty())
      mapping.fields_.insert(name, value);
    else
      throw UpdateError(QString("Mapping.ini has a line that can't be read: %1").arg(written));
  }
  return mapping;
}

QString Mapping::table(const QString& storedName) const {
  return tables_.value(storedName.toUpper(), storedName.toUpper());
}

QString Mapping::field(const QString& table, const QString& storedName) const {
  const QString name = storedName.toUpper();
  return fields_.value(table + '.' + name, fields_.value(name, name));
}
