/*
 * Carries out one group of the update script: its type number is looked up in a table of
 * operations, and the function found there runs in a transaction of its own. Operations not marked
 * for a server are passed over on a multi-user database with a status line. Most of the work is
 * checking, because the tables already have their final structure, and a group that asks for
 * something the schema lacks throws an UpdateError. After the group, rows of its table without a
 * machine name get this computer's, whatever became of the group itself.
 */
#include "dbupgrader/operations/Operations.h"

#include <QFileInfo>
#include <QImage>

#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"
#include "dbupgrader/embedded/Structure.h"
#include "dbupgrader/operations/EachRow.h"
#include "dbupgrader/operations/UserCardData.h"
#include "dbupgrader/run/UpdateContext.h"
#include "machine/ServerPlace.h"
#include "machine/files/Folders.h"
#include "machine/files/UnnamedFile.h"
#include "machine/secrets/layoututil.h"

namespace {

// Accepts 0 to `highest`. A part missing from the argument arrives here as an empty text and is
// refused like any other that isn't a number.
int number(const QString& text, int highest) {
  bool isNumber = false;
  const int value = text.toInt(&isNumber);
  if (!isNumber || value < 0 || value > highest)
    throw UpdateError(QString("'%1' is not a valid integer value").arg(text));
  return value;
}

void doNothing(const GroupWork&) {}

void RefreshTableFiles(const GroupWork& work) {
  CopyTemplateTable(work.database, work.table());
}

void ReloadTableData(const GroupWork& work) {
  CopyTemplateTable(work.database, work.table());
}

// Not on a server, which can't rename a table. There every table has been compared before the groups.
void RebuildTableFromTemplate(const GroupWork& work) {
  const TableSchema& table = work.table();
  if (!isMultiUser(work.database.alias())) CopyRecordsByField(work.context, work.database, table, table.name);
}

// It may concern a table that the schema no longer has.
void ExecuteUpdateSql(const GroupWork& work) {
  // For a table outside the schema only the name passed along changes to TABLES; the statement
  // runs as the script gives it.
  const TableSchema* table = Schema::instance().find(work.group.table);
  work.database.execute(table ? table->name : "TABLES", work.group.argument);
}

// "NAME type subtype size size". The schema has given the table all its fields, and a repair would drop any other.
void AddFieldToTable(const GroupWork& work) {
  const QStringList parts = work.group.argument.split(' ');
  // All four numbers must be there, though they are only checked and not used: the first three may
  // go up to 65535, the last up to 255. "NOTE 1 0 20 0" passes, "NOTE 1 0 20" fails at the fourth.
  for (int i = 1; i <= 4; ++i) number(parts.value(i), i < 4 ? 0xFFFF : 0xFF);
  // Cut to 31 characters and put in capitals before the schema is asked, so a longer name in the
  // script is found by its beginning.
  const QString field = parts.first().left(31).toUpper();
  if (!work.table().field(field))
    throw UpdateError(
        QString("%1 can't get the field %2, which this version doesn't know.").arg(work.table().name, field));
  work.context.ShowStatus(QString("Field %1 is in %2 already").arg(field, work.table().name));
}

void LoadImagesIntoTable(const GroupWork& work) {
  const TableSchema& table = work.table();
  if (!table.field("IMAGENAME") || !table.field("RAWIMAGE")) throw UpdateError(table.name + " holds no pictures.");
  changeEachRow(work.context, work.database, table, "IMAGENAME", [](const QString& name) -> Row {
    const QString file = dataFile(DataFolder::Images, name);
    // An empty Row keeps what the record has, so a name without a bitmap file behind it costs
    // nothing.
    if (!file.endsWith(".bmp", Qt::CaseInsensitive) || !QFileInfo(file).isFile()) return {};
    const QByteArray picture = readFile(file);
    // An empty file gets past this check and is stored as an empty picture. One with other
    // contents that can't be read as an image ends the whole group, not just this row.
    if (!picture.isEmpty() && QImage::fromData(picture).isNull()) throw UpdateError(file + " is not a picture.");
    return {{"RAWIMAGE", picture}};
  });
}

// Only PINs are kept scrambled. An operator's password is a hash: scrambling it would lock everybody out.
void EncryptTableField(const GroupWork& work) {
  // The flag tells the state before the run. Going on would encode PINs a second time that are
  // encoded already.
  if (work.isEncrypted) return work.context.ShowStatus("Already encrypted " + work.group.table);
  const QString field = work.group.argument.trimmed().toUpper();
  if (field != "PINCARDNO" || !work.table().field(field))
    throw UpdateError(QString("%1.%2 is no field that is kept scrambled.").arg(work.table().name, field));
  work.context.ShowStatus("Starting Encryption of " + work.group.table);
  changeEachRow(work.context, work.database, work.table(), field, [&](const QString& pin) {
    return Row{{field, EncodeOperatorPassword(pin)}};
  });
  work.context.ShowStatus("Finished Encryption of " + work.group.table);
}

// "MASTER;fields;name". Links, too, have come from the schema.
void AddReferentialIntegrity(const GroupWork& work) {
  // With "USERS;2;Owner" the table must have a link to USERS over 2 fields named Owner, in
  // capitals or not. Without a third part the name is empty, and only a link without a name
  // matches.
  const QStringList parts = work.group.argument.split(';');
  const QString master = Schema::instance().table(parts.first()).name, name = parts.value(2).trimmed();
  const int fields = number(parts.value(1), 0xFFFF);
  const auto isMeant = [&](const LinkSchema& link) {
    return link.master == master && link.fields == fields && link.name.compare(name, Qt::CaseInsensitive) == 0;
  };
  if (std::ranges::none_of(work.table().links, isMeant))
    throw UpdateError(
        QString("%1 can't get the link %2, which this version doesn't know.").arg(work.table().name, name));
  work.context.ShowStatus("Referential Integrity not required on " + master);
}

void SetTableOption(const GroupWork& work) {
  throw UpdateError(QString("The option %1 can't be set on %2: the tables of this database have no options.")
                        .arg(work.group.argument.section(';', 0, 0), work.group.table));
}

// The defaults describe an operation that does nothing and is left out on a server, so an entry
// names only what differs.
struct Operation {
  int type = 0;
  void (*apply)(const GroupWork&) = doNothing;
  bool isForServer = false;
  const char* errorPrefix = "ERROR(2): ";
};

// Types 3 and 6 stand here without a function so that they pass quietly. A type that isn't listed,
// such as 4, becomes an error line.
constexpr Operation kOperations[] = {
    {.type = 0, .apply = RefreshTableFiles},
    {.type = 1, .apply = ReloadTableData, .errorPrefix = "ERROR(19) : "},
    {.type = 2, .apply = RebuildTableFromTemplate, .isForServer = true, .errorPrefix = "ERROR(3) : "},
    {.type = 3},
    {.type = 6},
    {.type = 7, .apply = ExecuteUpdateSql, .isForServer = true},
    {.type = 8, .apply = AddFieldToTable},
    {.type = 10, .apply = LoadImagesIntoTable, .isForServer = true},
    {.type = kCardDataType, .apply = CreateUserCardData, .isForServer = true},
    {.type = 12, .apply = EncryptTableField, .errorPrefix = "ERROR(17) : "},
    {.type = 14, .apply = AddReferentialIntegrity},
    {.type = 15, .apply = SetTableOption},
};

void apply(const GroupWork& work) {
  const UpdateGroup& group = work.group;
  const QString line = QString("ProcessUpdate %1, %2, %3")
                           .arg(group.table, QString::number(group.type), QString::number(group.version, 'f', 2));
  work.context.ShowStatus(line);
  const auto operation = std::ranges::find(kOperations, group.type, &Operation::type);
  if (operation == std::end(kOperations)) return work.context.errorLine("Invalid db update type. " + line);
  if (isMultiUser(work.database.alias()) && !operation->isForServer)
    return work.context.ShowStatus(line + " not applicable.");
  // The operation's exception leaves the inner transaction before its commit, so this group's
  // changes are undone, and `attempt` then makes it an error line under the operation's prefix.
  // Later groups still get their turn.
  work.context.attempt(operation->errorPrefix, [&] {
    Transaction step(work.database);
    operation->apply(work);
    step.commit();
  });
}

void PadMachineName(const GroupWork& work, const TableSchema& table) {
  if (!isMultiUser(work.database.alias())) VerifyTable(work.context, work.database, table);
  const FieldSchema* field = table.field("MACHINENAME");
  // Without the field or without rows there is nothing to pad, and no status line is shown.
  if (!field || !work.database.exists(table.name, {})) return;
  work.context.ShowStatus(QString("Padding [%1] with MachineName :%2").arg(work.group.table, work.context.machineName));
  // The name is cut to the width of the field. With a width of 8, "RECEPTION1" is stored as
  // "RECEPTIO".
  work.database.execute(table.name,
                        QString(R"(UPDATE %1 SET "MACHINENAME" = ? WHERE COALESCE("MACHINENAME", '') = '')")
                            .arg(Dialect::quoted(table.name)),
                        {work.context.machineName.left(field->width)});
}

}  // namespace

const TableSchema& GroupWork::table() const {
  return Schema::instance().table(group.table);
}

void ProcessUpdate(const GroupWork& work) {
  // A failure in here has become an error line by the time it returns, so the padding below
  // follows in that case too.
  apply(work);
  if (const TableSchema* table = Schema::instance().find(work.group.table))
    work.context.attempt("ERROR(14) : ", [&] { PadMachineName(work, *table); });
}
