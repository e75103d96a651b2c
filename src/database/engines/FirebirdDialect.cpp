#include "database/engines/FirebirdDialect.h"

#include <QDeadlineTimer>
#include <QLibrary>
#include <QRegularExpression>
#include <QSqlDriver>
#include <QTcpSocket>
#include <QUuid>
#include <condition_variable>
#include <csignal>
#include <mutex>
#include <thread>

#include "database/TMyDatabase.h"
#include "database/engines/ServerLine.h"
#include "machine/ServerPlace.h"
#include "machine/programs/RunCaptured.h"

QString FirebirdDialect::columnType(const FieldSchema& field) {
  switch (field.type) {
    case FieldType::Integer:
      return "INTEGER";
    case FieldType::Text:
      return "VARCHAR(" + QString::number(field.width) + ')' + (field.anyCase ? " COLLATE UNICODE_CI" : "");
    case FieldType::Memo:
      return "BLOB SUB_TYPE TEXT";
    case FieldType::Boolean:
      return "CHAR(1) CHECK (" + Dialect::quoted(field.name) + " IN ('T', 'F'))";
    case FieldType::Date:
      return "DATE";
    case FieldType::Time:
      return "TIME";
    case FieldType::DateTime:
      return "TIMESTAMP";
    case FieldType::Blob:
      return "BLOB";
  }
  return {};
}

namespace {

constexpr auto kCreateWriters = R"(CREATE TABLE "WRITERS" ("TURN" BIGINT NOT NULL))";
// The lower half counts the changes, the upper one what isn't told as such.
constexpr auto kTakeTurn = R"(UPDATE "WRITERS" SET "TURN" = "TURN" + 1)";
constexpr auto kFillWriters =
    R"(INSERT INTO "WRITERS" SELECT 0 FROM RDB$DATABASE WHERE NOT EXISTS (SELECT 1 FROM "WRITERS"))";

QString literal(const QString& text) {
  return '\'' + QString(text).replace('\'', "''") + '\'';
}

// Ends a call to the engine when its time is over: by itself it would wait for another's lock for ever.
class CallLimit {
 public:
  CallLimit(QSqlDatabase& connection, const QDeadlineTimer& deadline)
      : watch_([this, handle = connection.driver()->handle().toUInt(), deadline,
                server = DatabaseAlias{.host = connection.hostName(), .port = connection.port()}] {
          if (isOverWithin(deadline.remainingTimeAsDuration())) return;
          // A cancel that reaches the server together with its call is lost there, and so is each later one. After a
          // moment in which the server stood still the call itself might never return.
          constexpr std::chrono::milliseconds kOnItsWay{100};
          while (!answers(server))
            if (isOverWithin(kOnItsWay)) return;
          if (!isOverWithin(kOnItsWay)) cancel(handle);
        }) {}
  ~CallLimit() {
    {
      const std::scoped_lock lock(mutex_);
      isOver_ = true;
    }
    ended_.notify_one();
    watch_.join();
  }
  CallLimit(const CallLimit&) = delete;
  CallLimit& operator=(const CallLimit&) = delete;

 private:
  static void cancel(unsigned handle) {
    using Cancel = intptr_t (*)(intptr_t * status, unsigned* handle, unsigned short option);
    constexpr unsigned short kRaise = 3;
    static const auto cancelOperation = Cancel(QLibrary::resolve("fbclient", 2, "fb_cancel_operation"));
    intptr_t status[20] = {};
    if (cancelOperation) cancelOperation(status, &handle, kRaise);
  }

  bool isOverWithin(std::chrono::nanoseconds time) {
    std::unique_lock lock(mutex_);
    return ended_.wait_for(lock, time, [this] { return isOver_; });
  }

  bool answers(const DatabaseAlias& server) {
    if (server.isEmbedded()) return true;
    std::future<bool> answer = FirebirdDialect::askWhetherThere(server, std::chrono::seconds(8));
    while (answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
      if (isOverWithin(std::chrono::milliseconds(10))) return false;
    return answer.get();
  }

  std::mutex mutex_;
  std::condition_variable ended_;
  bool isOver_ = false;
  std::thread watch_;
};

// At its first use the client library takes these signals over: it would cut all connections and end the process,
// before the program has stored anything or given up its claim.
class OwnSignals {
 public:
  OwnSignals() {
    for (auto& [signal, action] : actions_) sigaction(signal, nullptr, &action);
  }
  void takeBack() {
    std::call_once(takenBack_, [this] {
      for (const auto& [signal, action] : actions_) sigaction(signal, &action, nullptr);
    });
  }

 private:
  std::pair<int, struct sigaction> actions_[2]{{SIGTERM, {}}, {SIGINT, {}}};
  std::once_flag takenBack_;
};

// A connection with an open transaction can't be closed; only another one can have the engine end it.
void connectAnew(QSqlDatabase& connection) {
  const QString name = QUuid::createUuid().toString();
  if (const qint64 number = FirebirdDialect::numberOf(connection))
    if (QSqlDatabase other = QSqlDatabase::cloneDatabase(connection, name); other.open())
      FirebirdDialect::end(number, other);
  QSqlDatabase::removeDatabase(name);
  connection.close();
  connection.open();
}

}  // namespace

qint64 FirebirdDialect::numberOf(const QSqlDatabase& connection) {
  QSqlQuery own("SELECT CURRENT_CONNECTION FROM RDB$DATABASE", connection);
  return own.next() ? own.value(0).toLongLong() : 0;
}

void FirebirdDialect::end(qint64 number, const QSqlDatabase& other) {
  QSqlQuery(other).exec("DELETE FROM MON$ATTACHMENTS WHERE MON$ATTACHMENT_ID = " + QString::number(number));
}

static FirebirdDialect::Connections connections(const QSqlDatabase& other, const QString& question) {
  FirebirdDialect::Connections found;
  for (QSqlQuery answer(question, other); answer.next();)
    found.insert({answer.value(0).toLongLong(), answer.value(1).toLongLong()});
  return found;
}

FirebirdDialect::Connections FirebirdDialect::idleWriters(const QSqlDatabase& other) {
  return connections(other, R"(
      SELECT A.MON$ATTACHMENT_ID, IO.MON$PAGE_FETCHES
      FROM MON$ATTACHMENTS A JOIN MON$IO_STATS IO ON IO.MON$STAT_ID = A.MON$STAT_ID
      JOIN MON$TRANSACTIONS T ON T.MON$ATTACHMENT_ID = A.MON$ATTACHMENT_ID
      JOIN MON$TABLE_STATS S ON S.MON$STAT_ID = T.MON$STAT_ID AND S.MON$TABLE_NAME = 'WRITERS'
      JOIN MON$RECORD_STATS R ON R.MON$STAT_ID = S.MON$RECORD_STAT_ID
      WHERE A.MON$STATE = 0 AND R.MON$RECORD_UPDATES > 0)");
}

// A living program's other connections may rest for as long as they like, so each has the count of all.
FirebirdDialect::Connections FirebirdDialect::ofWatchingPrograms(const QSqlDatabase& other) {
  return connections(other, R"(
      SELECT A.MON$ATTACHMENT_ID, SUM(IO.MON$PAGE_FETCHES)
      FROM MON$ATTACHMENTS A
      JOIN MON$ATTACHMENTS P ON P.MON$REMOTE_HOST = A.MON$REMOTE_HOST AND P.MON$REMOTE_PID = A.MON$REMOTE_PID
      JOIN MON$IO_STATS IO ON IO.MON$STAT_ID = P.MON$STAT_ID
      WHERE A.MON$REMOTE_PROCESS LIKE '%/Zeltlite' OR A.MON$REMOTE_PROCESS LIKE '%/histview'
      GROUP BY 1)");
}

bool FirebirdDialect::exists(const DatabaseAlias& alias) try {
  TMyDatabase database(alias);
  return true;
} catch (const DatabaseError& error) {
  if (error.message().contains("No such file")) return false;
  if (error.kind() == DatabaseError::Kind::Damaged) return true;
  throw;
}

// Its computer accepts connections even for a server that hangs. So it is greeted with an offer of no protocol at all,
// which it declines without a login.
bool FirebirdDialect::answers(const DatabaseAlias& alias, std::chrono::milliseconds limit) {
  const QByteArray greeting = QByteArray::fromHex("00000001 00000013 00000003 00000001 00000000 00000000 00000000");
  // Looking up its name again may take longer than its silence is borne.
  static std::mutex mutex;
  static auto& addresses = *new QHash<QString, QString>;  // whoever asks a silent server may outlive the program's end
  const QDeadlineTimer deadline(limit);
  QTcpSocket server;
  {
    const std::scoped_lock lock(mutex);
    server.connectToHost(addresses.value(alias.host, alias.host), quint16(alias.port));
  }
  const bool isThere = server.waitForConnected(int(deadline.remainingTime())) && server.write(greeting) > 0 &&
                       server.waitForReadyRead(int(deadline.remainingTime()));
  const std::scoped_lock lock(mutex);
  addresses[alias.host] = isThere ? server.peerAddress().toString() : alias.host;
  return isThere;
}

std::future<bool> FirebirdDialect::askWhetherThere(const DatabaseAlias& alias, std::chrono::milliseconds limit) {
  std::packaged_task<bool()> task([=] { return answers(alias, limit); });
  auto answer = task.get_future();
  std::thread(std::move(task)).detach();
  return answer;
}

// The client library can't create a database, the engine's own tool can. The password goes to it unseen by others.
void FirebirdDialect::create(const DatabaseAlias& alias) {
  const FirebirdDialect dialect;
  QString script = "CREATE DATABASE " + literal(placeOf(alias)) + " USER " + literal(alias.user);
  if (!alias.password.isEmpty()) script += " PASSWORD " + literal(alias.password);
  script += " PAGE_SIZE 16384 DEFAULT CHARACTER SET UTF8;\n";
  script += "SET AUTODDL OFF;\n";  // one transaction for all of it
  for (const TableSchema& table : Schema::instance().tables())
    for (const QString& statement : dialect.createTable(table)) script += statement + ";\n";
  script += QString("%1;\nCOMMIT;\n%2;\nCOMMIT;\n").arg(kCreateWriters, kFillWriters);
  ToolResult result;
  try {
    result = RunCaptured("isql-fb", {"-quiet", "-bail", "-charset", "UTF8"}, {.input = script.toUtf8()});
  } catch (const ToolError& error) {
    result.output = error.what();
  }
  if (!result.succeeded())
    throw DatabaseError(DatabaseError::Kind::Other, "Cannot create " + placeOf(alias) + ": " + result.output);
}

// TMyDatabase can't do this: its transactions begin in that table.
void FirebirdDialect::completeWriters(const DatabaseAlias& alias) {
  const auto complete = [](Connection& connection) {
    const QString question = "SELECT 1 FROM RDB$RELATIONS WHERE RDB$RELATION_NAME = 'WRITERS'";
    if (connection.read(Schema::instance().table("CONFIG"), question, {}).empty()) connection.execute(kCreateWriters);
    connection.execute(kFillWriters);
  };
  if (alias.isEmbedded()) {
    Connection connection(alias);
    connection.open();
    return complete(connection);
  }
  ServerLine server(alias);
  server.awaitOpen();
  server.call(complete);
}

void FirebirdDialect::open(QSqlDatabase& connection, const DatabaseAlias& alias) const {
  if (!alias.isEmbedded()) {
    connection.setHostName(alias.host);
    connection.setPort(alias.port);
  }
  connection.setDatabaseName(alias.database);
  connection.setUserName(alias.user);
  connection.setPassword(alias.password);
  static OwnSignals ownSignals;
  const bool isOpen = connection.open();
  ownSignals.takeBack();
  if (!isOpen) throw error(connection.lastError());
}

QVariant FirebirdDialect::toStored(const QVariant& value) const {
  if (value.typeId() == QMetaType::Bool) return value.toBool() ? "T" : "F";
  return value.typeId() == QMetaType::QDateTime ? QVariant(asRead(value.toDateTime())) : value;
}

QVariant FirebirdDialect::fromStored(const FieldSchema& field, const QVariant& stored) const {
  if (stored.isNull()) return {};
  switch (field.type) {
    case FieldType::Integer:
      return stored.toInt();
    case FieldType::Boolean:
      return stored.toString().startsWith('T');
    case FieldType::DateTime:
      return asRead(stored.toDateTime());
    case FieldType::Memo:
      return QString::fromUtf8(stored.toByteArray());
    default:
      return stored;
  }
}

// An index is walked in its own direction only, so each order has a descending twin.
QStringList FirebirdDialect::createTable(const TableSchema& table) const {
  QStringList columns;
  for (const FieldSchema& field : table.fields)
    columns += quoted(field.name) + ' ' + columnType(field) + (table.isKey(field.name) ? " NOT NULL" : "");
  columns += "PRIMARY KEY (" + quoted(table.key) + ")";
  QStringList statements{"CREATE TABLE " + quoted(table.name) + " (" + columns.join(", ") + ")",
                         "CREATE DESCENDING INDEX " + quoted(table.name + "_Down") + " ON " + quoted(table.name) +
                             " (" + quoted(table.key) + ")"};
  for (const IndexSchema& index : table.indexes) {
    const QString on = " ON " + quoted(table.name) + " (" + quoted(index.fields) + ")";
    const QString name = table.name + '_' + index.name;
    statements += "CREATE INDEX " + quoted(name) + on;
    statements += "CREATE DESCENDING INDEX " + quoted(name + "_Down") + on;
  }
  return statements;
}

QString FirebirdDialect::upsert(const TableSchema& table, const QStringList& fields) const {
  return "UPDATE OR INSERT INTO " + quoted(table.name) + " (" + quoted(fields) + ") VALUES (" +
         QStringList(fields.size(), "?").join(", ") + ") MATCHING (" + quoted(table.key) + ")";
}

QString FirebirdDialect::limited(const QString& select, int count) const {
  return select + " ROWS " + QString::number(count);
}

// Two writers that meet in the middle of their work would wait for each other without end. So everybody changes the one
// row of WRITERS first, and whoever finds it taken waits there. When the other is done, the row is newer than our view
// of the database: we start again.
void FirebirdDialect::begin(QSqlDatabase& connection, const QDeadlineTimer& limit) const {
  for (;;) {
    if (!connection.transaction()) throw error(connection.lastError());
    try {
      const CallLimit callLimit(connection, limit);
      return run(connection, kTakeTurn);
    } catch (const DatabaseError& error) {
      connection.rollback();
      if (error.kind() != DatabaseError::Kind::Busy || limit.hasExpired()) throw;
    }
  }
}

// When a commit fails, the driver forgets the transaction. It would live on, and keep every writer waiting.
void FirebirdDialect::commit(QSqlDatabase& connection) const {
  if (connection.commit()) return;
  const DatabaseError failure = error(connection.lastError());
  if (!isConnectionLost(failure)) connectAnew(connection);
  throw failure;
}

void FirebirdDialect::rollback(QSqlDatabase& connection) const {
  if (!connection.rollback()) throw error(connection.lastError());
}

bool FirebirdDialect::isConnectionLost(const DatabaseError& error) const {
  const QRegularExpression lost(
      "connection (shutdown|lost)|(reading data from|writing data to) the connection|complete network request",
      QRegularExpression::CaseInsensitiveOption);
  return lost.match(error.message()).hasMatch();
}

// Morva encrypts no page: one that seems so has been overwritten.
bool FirebirdDialect::tellsOfDamage(const QString& text) {
  const QRegularExpression damage(
      "appears corrupt|checksum error|is of wrong type|is not a valid database|File size is less than expected|"
      "page appears encrypted|internal Firebird consistency check",
      QRegularExpression::CaseInsensitiveOption);
  return damage.match(text).hasMatch();
}

// The driver gives a coarse number; -902 alone means a damaged file, a lost connection and more.
DatabaseError::Kind FirebirdDialect::kind(const QSqlError& error) const {
  using Kind = DatabaseError::Kind;
  static const std::pair<const char*, Kind> texts[] = {
      {"violation of PRIMARY or UNIQUE KEY", Kind::KeyViolation},
      {"attempt to store duplicate value", Kind::KeyViolation},
      {"deadlock", Kind::Busy},
      {"lock conflict", Kind::Busy},
      {"lock time-out", Kind::Busy},
      {"update conflicts with concurrent update", Kind::Busy},
      {"operation was cancelled", Kind::Busy},
      {"No space left on device", Kind::DiskFull},
  };
  const QString text = error.text();
  for (const auto& [part, kind] : texts)
    if (text.contains(part, Qt::CaseInsensitive)) return kind;
  return tellsOfDamage(text) ? Kind::Damaged : Kind::Other;
}
