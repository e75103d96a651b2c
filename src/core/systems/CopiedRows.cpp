#include "core/systems/CopiedRows.h"

#include "core/records/UnseenRecords.h"
#include "core/records/UserAccess.h"
#include "core/users/UserGroups.h"
#include "database/TMyDatabase.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"

namespace {

constexpr qsizetype kBytesAhead = 16'000'000;
constexpr int kReadingAhead = 200;  // milliseconds at most, so that the mark is renewed and a cancel is heard
constexpr int kPiece = 15;          // milliseconds

// On the site's maps the icons of a copy would cover those of its source, and open the wrong doors. And two V8 panels
// at one address of a network, or of the panel link, would cut each other off.
constexpr const char* kOfOnePanel[] = {"MAPLIST", "IPCFG", "PANELLNK"};

QString insertInto(const TableSchema& table) {
  const QStringList names = fieldNames(table);
  return QString("INSERT INTO %1 (%2) VALUES (%3)")
      .arg(Dialect::quoted(table.name), Dialect::quoted(names), QStringList(names.size(), "?").join(", "));
}

qsizetype bytesOf(const QVariant& value) {
  const qsizetype held = value.typeId() == QMetaType::QByteArray ? value.toByteArray().size()
                         : value.typeId() == QMetaType::QString  ? 2 * value.toString().size()
                                                                 : 0;
  return qsizetype(sizeof value) + held;
}

// Icons that lead to another map belong to panel 0.
bool hasUsableKey(const TableSchema& table, const Row& row) {
  if (std::ranges::any_of(table.key, [&](const QString& field) { return row.isNothing(field); })) return false;
  if (!table.isKey("DROVANTEERNO")) return true;
  const int panel = row.integer("DROVANTEERNO");
  return panel >= (table.name == "DROVA" ? 1 : 0) && panel <= UserGroups::kPanels;
}

}  // namespace

CopiedRows::CopiedRows(TMyDatabase& database, std::unique_ptr<PlaceSource> source, const SystemWork::Copy& copy,
                       Tables tables)
    : database_(database),
      source_(std::move(source)),
      copy_(copy),
      tables_(std::move(tables)),
      isBesideLiveSystem_(
          !database.select("ALRMSYS", R"(SELECT "SYSTEMNO" FROM "ALRMSYS" WHERE "LIVESYSTEM" = 'T')").empty()),
      ownRow_(readOwnRow()) {}

Row CopiedRows::readOwnRow() {
  const TableSchema& table = Schema::instance().table(copy_.target.table());
  const PlaceSource::Walk walk = source_->walk(table);
  std::optional<Row> row = walk();
  while (row && row->isEmpty()) row = walk();
  if (!row) throw DatabaseError(DatabaseError::Kind::Other, "The source has no row in " + table.name + '.');
  moveToTarget(table, *row);
  // Only the source has been converted: what is offered for it would overwrite another panel's own programming.
  if (isOfAnotherPanel()) row->setNothing("SYNCHRONISED").setNothing("DOWNLOADEDNAMES");
  if (copy_.description) row->set("DESCRIPTION", *copy_.description);
  copy_.target.isPanel() ? row->set("ADDRESS", copy_.target.panel) : row->set("LIVESYSTEM", false);
  return *row;
}

bool CopiedRows::isOfAnotherPanel() const {
  return copy_.target.isPanel() && copy_.target != source_->place();
}

// While a copy rests as something to fall back on, the live system goes on giving the panels other users.
bool CopiedRows::mayLackUsers() const {
  return copy_.target.isPanel() || copy_.isOld() || isBesideLiveSystem_;
}

// The marks of an upload are of no use without its commands. And what came from one panel has never been uploaded from
// another, which has its own address and site codes.
void CopiedRows::moveToTarget(const TableSchema& table, Row& row) const {
  row.set("SYSTEMNO", copy_.target.system);
  if (copy_.target.isPanel() && table.isKey("DROVANTEERNO")) row.set("DROVANTEERNO", copy_.target.panel);
  if (copy_.target.isPanel() && table.name == "COMMS") row.set("COMPUTER", copy_.target.panel);  // where it is reached
  if (table.name == "DROVA" && mayLackUsers()) row.set("UNSEEN", unseenWithUsers(row));
  if (isOfAnotherPanel() && isFilledIn(table.name))
    row.setNothing("TAG");
  else if (row.boolean("TAG"))
    row.set("TAG", false);
}

qint64 CopiedRows::room(LongJob::Worker& worker) {
  qint64 bytes = 0;
  for (const TableSchema* table : tables_) {
    worker.stopIfCancelled();
    bytes += source_->roomFor(*table);
  }
  return bytes;
}

void CopiedRows::readAhead() {
  for (const QDeadlineTimer end(kReadingAhead); !isAllRead() && readyBytes_ < kBytesAhead && !end.hasExpired();) {
    const TableSchema& table = *tables_[next_];
    if (!walk_) walk_ = source_->walk(table);
    if (std::optional<Row> row = walk_()) {
      take(table, std::move(*row));
    } else {
      walk_ = {};
      ++next_;
    }
  }
}

void CopiedRows::closeSource() {
  walk_ = {};
  source_.reset();
}

void CopiedRows::take(const TableSchema& table, Row row) {
  if (!hasUsableKey(table, row)) {
    if (!copy_.skipsRefusedRows)
      throw DatabaseError(DatabaseError::Kind::Other, "A row of " + table.name + " has no valid key.");
    ++leftOut_.refused[table.name];
    return;
  }
  if (isOfAnotherPanel() && std::ranges::find(kOfOnePanel, table.name) != std::end(kOfOnePanel)) return;
  if (copy_.target.isPanel() && table.name == "USERSCARDS") {
    if (row.integer("RECTYPE") != kActiveCard) return;  // of a panel that had this number before
    if (!isCardOfSameUser(row)) {
      ++leftOut_.cardsOfOthers;
      return;
    }
  }
  moveToTarget(table, row);
  Ready& ready = ready_.emplace_back(Ready{.table = &table});
  ready.values.reserve(row.size());
  for (auto field = table.fields.begin(); const auto& [name, value] : row) {
    ready.values += Dialect::fitted(*field++, value);
    ready.bytes += bytesOf(value);
  }
  readyBytes_ += ready.bytes;
}

// Two users without any name are taken for the same only within one system.
bool CopiedRows::isCardOfSameUser(const Row& card) {
  const int user = card.integer("DEVICENO");
  const auto there = source_->nameOfUser(user);
  const auto here = storedNameOfUser(database_, copy_.target.system, user);
  if (!there || there != here) return false;
  return source_->place().system == copy_.target.system ||
         std::ranges::any_of(*here, [](const Row::Field& field) { return !field.second.isNull(); });
}

bool CopiedRows::insert(const Ready& row) try {
  QString& sql = inserts_[row.table];
  if (sql.isEmpty()) sql = insertInto(*row.table);
  database_.execute(row.table->name, sql, row.values);
  return true;
} catch (const DatabaseError& error) {
  if (!copy_.skipsRefusedRows || error.kind() != DatabaseError::Kind::KeyViolation) throw;
  return false;
}

void CopiedRows::writeSome() {
  QStringList refused;
  size_t done = 0;
  for (const QDeadlineTimer end(kPiece); done < ready_.size() && (done == 0 || !end.hasExpired()); ++done)
    if (!insert(ready_[done])) refused += ready_[done].table->name;
  for (const QString& table : refused) ++leftOut_.refused[table];
  for (; done > 0; --done) {
    readyBytes_ -= ready_.front().bytes;
    ready_.pop_front();
  }
}
