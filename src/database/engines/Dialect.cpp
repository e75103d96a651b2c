/*
 * Does the work that is the same for both engines: picks the engine, runs plain statements, words
 * errors and brings values into the shape of their field. A failed statement goes from run through
 * error, which asks the engine's own kind for the class and throws or returns a DatabaseError.
 * Values pass through fitted before an engine gives them its own stored form.
 */
#include "database/engines/Dialect.h"

#include <QSqlQuery>
#include <limits>

#include "database/engines/FirebirdDialect.h"
#include "database/engines/SqliteDialect.h"

std::unique_ptr<const Dialect> Dialect::of(DatabaseAlias::Engine engine) {
  if (engine == DatabaseAlias::Engine::SQLite) return std::make_unique<SqliteDialect>();
  return std::make_unique<FirebirdDialect>();
}

// Without anything static: a call to a silent server may fail when the program is ending and statics are gone.
DatabaseError Dialect::error(const QSqlError& error) const {
  using Kind = DatabaseError::Kind;
  const QHash<Kind, QString> words{
      {Kind::KeyViolation, "There is a record with this key already."},
      {Kind::DiskFull, "The disk is full. Nothing was stored."},
      {Kind::Busy, "Another program is writing to the database. Please try again."},
      {Kind::Damaged, "The database is damaged."},
  };
  // The driver's own words, such as "Unable to fetch row", tell nobody anything.
  const QString text = (error.databaseText().isEmpty() ? error.driverText() : error.databaseText()).trimmed();
  if (text.contains("user name and password are not defined"))
    return {Kind::Other, "The database server refuses the login. Morva asks for the server's password when it starts."};
  if (text == "attempt to write a readonly database")
    return {Kind::Other,
            "This account may not write to the site's database or its folder. Let their owner run permsetter, which "
            "admits the site's group."};
  // The text was trimmed above, so the ending matches even if the driver adds a line break.
  if (text.startsWith("database ") && text.endsWith(" shutdown"))
    return {Kind::Other,
            "The database is closed for maintenance. If none is under way, start backupkeeper on its server, which "
            "opens it again. (" +
                text + ')'};
  // Kinds without words of their own show the engine's text alone. That text has to stay in the
  // message: FirebirdDialect searches it later for a lost connection or a missing file.
  return {kind(error), words.contains(kind(error)) ? words[kind(error)] + " (" + text + ')' : text};
}

void Dialect::run(QSqlDatabase& connection, const QString& statement) const {
  QSqlQuery query(connection);
  if (!query.exec(statement)) throw error(query.lastError());
}

namespace {

// An invalid date and an empty text are nothing, so that nothing is stored in one way only.
QVariant unlessEmpty(const auto& value) {
  // Dates and times have isValid; QString and QByteArray lack it and are asked for isEmpty.
  if constexpr (requires { value.isValid(); })
    return value.isValid() ? QVariant(value) : QVariant();
  else
    return value.isEmpty() ? QVariant() : QVariant(value);
}

}  // namespace

QDateTime Dialect::asRead(const QDateTime& time) {
  // At 02:30 in a night whose clock jumps from 2 to 3, both parts are valid but the whole is not.
  // UTC skips no hour, so the reading 02:30 survives, though not as the same instant.
  const bool isSkipped = !time.isValid() && time.date().isValid() && time.time().isValid();
  return isSkipped ? QDateTime(time.date(), time.time(), Qt::UTC) : time;
}

QVariant Dialect::fitted(const FieldSchema& field, const QVariant& value) {
  if (value.isNull()) return {};
  switch (field.type) {
    case FieldType::Integer: {
      bool isNumber = false;
      // Taken as 64 bits first, so that 3000000000 arrives whole and is refused, not wrapped. An
      // empty text that isn't null is no number and is refused too.
      const qint64 number = value.toLongLong(&isNumber);
      if (!isNumber || number < std::numeric_limits<int>::min() || number > std::numeric_limits<int>::max())
        throw DatabaseError(DatabaseError::Kind::Other, field.name + " cannot hold " + value.toString());
      return int(number);
    }
    case FieldType::Boolean:
      // A text comes from stored data: only "T" is true.
      return value.typeId() == QMetaType::QString ? value.toString().compare("T", Qt::CaseInsensitive) == 0
                                                  : value.toBool();
    case FieldType::Text:
      // A width of 0 means no limit. With a width of 5, "Feeder" becomes "Feede".
      return unlessEmpty(field.width > 0 ? value.toString().left(field.width) : value.toString());
    case FieldType::Memo:
      return unlessEmpty(value.toString());
    case FieldType::Date:
      return unlessEmpty(value.toDate());
    case FieldType::Time:
      return unlessEmpty(value.toTime());
    case FieldType::DateTime:
      // asRead comes first, or a skipped time would count as invalid and be stored as nothing.
      return unlessEmpty(asRead(value.toDateTime()));
    case FieldType::Blob:
      return unlessEmpty(value.toByteArray());
  }
  return value;
}
