/*
 * Keeps records in memory for codecs and compares what codecs send and store with what a test
 * expects. StoredRows is the RowSource that codecs read; they hand their changes back as
 * RecordChanges, and apply() works these into the rows by key. sent() shows a built request as
 * text, while answer() gives a reply to a fresh codec and applies the outcome. expectBothWays()
 * takes a RecordCase through both directions, and recordCases() reads such cases from a resource.
 * Rows need their key fields, since lookup, merging and sorting go by them.
 */
#include "CodecTest.h"

#include <QFile>

#include "database/Schema.h"
#include "panel/codecs/RecordCodec.h"

namespace {

QString hex(const QByteArray& bytes) {
  return bytes.toHex(' ').toUpper();
}

// Turns a word of records.txt into a value of the field's type, so that it compares equal to what
// a codec stores. "-" becomes an invalid QVariant, which means nothing and differs from 0, false
// or an empty text.
QVariant valueOf(const FieldSchema& field, const QString& text) {
  if (text == "-") return {};
  switch (field.type) {
    case FieldType::Integer:
      return text.toInt();
    case FieldType::Boolean:
      return text == "true";
    case FieldType::Date:
      return QDate::fromString(text, Qt::ISODate);
    case FieldType::Time:
      return QTime::fromString(text, Qt::ISODate);
    case FieldType::Blob:
      return QByteArray::fromHex(text.toLatin1());
    default:
      return text;
  }
}

// Compares the prefix with the key fields in the order of the schema: {1, 3} meets the rows of
// panel 3 in system 1, and an empty prefix meets each row. The prefix must not be longer than the
// key.
bool startsWith(const TableSchema& table, const Row& row, const QVariantList& prefix) {
  for (qsizetype i = 0; i < prefix.size(); ++i)
    if (row.value(table.key[i]) != prefix[i]) return false;
  return true;
}

// Key fields that the row lacks are skipped, so a row with system and panel alone gives {1, 3}.
// That serves as a prefix as long as the fields left out are the last ones of the key.
QVariantList keyOf(const TableSchema& table, const Row& row) {
  QVariantList key;
  for (const QString& field : table.key)
    if (row.has(field)) key << row.value(field);
  return key;
}

}  // namespace

std::optional<Row> StoredRows::find(const QString& table, const QVariantList& key) const {
  // A shorter key would find the first of several rows, so it fails the test instead of giving a
  // chance result.
  EXPECT_EQ(key.size(), Schema::instance().table(table).key.size()) << table.toStdString();
  const Rows found = rows(table, key);
  return found.empty() ? std::nullopt : std::optional(found.front());
}

Rows StoredRows::rows(const QString& table, const QVariantList& prefix) const {
  Rows found;
  if (const auto all = tables_.find(table); all != tables_.end())
    for (const Row& row : all->second)
      if (startsWith(Schema::instance().table(table), row, prefix)) found.push_back(row);
  return found;
}

// Works the changes in one after the other, so a later one meets the rows that an earlier one
// left. Add doesn't overwrite, Update doesn't create, Delete removes, and a change of another kind
// merges or creates.
void StoredRows::apply(const std::vector<RecordChange>& changes) {
  for (const RecordChange& change : changes) {
    const TableSchema& table = Schema::instance().table(change.table);
    for (const auto& [field, value] : change.row)
      EXPECT_TRUE(table.field(field)) << change.table.toStdString() << "." << field.toStdString();

    // Makes the table's entry even when the change then stores nothing, and operator== compares
    // these entries too.
    Rows& all = tables_[change.table];
    const QVariantList key = keyOf(table, change.row);
    // A change with a partial key means several rows at once. With unconfirmed set, rows whose TAG
    // isn't true are spared.
    const auto isMeant = [&](const Row& row) {
      return startsWith(table, row, key) && (!change.unconfirmed || row.boolean("TAG"));
    };
    if (change.kind == RecordChange::Delete) {
      std::erase_if(all, isMeant);
      continue;
    }
    bool exists = false;
    // The highest number is taken over the whole table before the new row joins it, so numbering
    // starts at 1 in an empty table and goes on at highest + 1.
    int highest = 0;
    for (const Row& row : all)
      highest = std::max(highest, change.numbered.isEmpty() ? 0 : row.integer(change.numbered));
    for (Row& row : all)
      if (isMeant(row)) {
        exists = true;
        // An Add that finds its row leaves the fields alone and merely clears a TAG that was set,
        // which counts the row as confirmed.
        if (change.kind != RecordChange::Add)
          row.merge(change.row);
        else if (row.boolean("TAG"))
          row.set("TAG", false);
      }
    if (exists || change.kind == RecordChange::Update) continue;
    EXPECT_EQ(key.size(), table.key.size()) << change.table.toStdString();
    all.push_back(change.row);
    if (!change.numbered.isEmpty()) all.back().set(change.numbered, highest + 1);
    // Sorts by the key as numbers, so that 9 comes before 16. Tests that join the rows into one
    // text rely on this order, whatever the order of storing.
    std::sort(all.begin(), all.end(), [&](const Row& a, const Row& b) {
      const QVariantList left = keyOf(table, a), right = keyOf(table, b);
      return std::lexicographical_compare(left.begin(), left.end(), right.begin(), right.end(),
                                          [](const auto& x, const auto& y) { return x.toInt() < y.toInt(); });
    });
  }
}

QString StoredRows::show(const QString& table, const QVariantList& key, const QStringList& fields) const {
  const auto row = find(table, key);
  if (!row) return "missing";
  QStringList shown;
  for (const QString& field : fields) shown << field + "=" + (row->isNothing(field) ? QString("-") : row->text(field));
  return shown.join(' ');
}

Row device(int number, const Row& more) {
  Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", 3}, {"DEVICENO", number}};
  row.merge(more);
  return row;
}

// Makes a codec for panel 3 of system 1. Model, panel and system in the facts are overwritten,
// while other facts, such as the reader record, stay as the caller gave them.
std::unique_ptr<TCommandBase> codecFor(const Request& request, const RowSource& rows, PanelFacts facts) {
  QueuedCommand command;
  command.request = request.request;
  command.record = request.record;
  command.first = request.first;
  // Just a negative last is replaced: {18} asks for 18 to 18, while a range of 2 to 1 stays as it
  // is.
  command.last = request.last < 0 ? request.first : request.last;
  command.master = request.master;
  command.data = request.data;
  command.panel = facts.number = 3;
  command.system = facts.system = 1;
  facts.model = request.model;
  auto codec = makeCodec(command, facts, rows);
  if (!codec) throw std::logic_error("no codec for record type " + std::to_string(int(request.record)));
  return codec;
}

// The function's try block covers making the codec as well as building the command, so a
// RangeError from either gives "range".
QString sent(const Request& request, const RowSource& rows, const PanelFacts& facts) try {
  const CodecRequest built = codecFor(request, rows, facts)->BuildCommand();
  QByteArray wire = built.payload;
  // The length goes behind the command and doesn't count it: 3B 2C 01 04 47 has five bytes and
  // becomes 3B 04 2C 01 04 47.
  if (!wire.isEmpty()) wire.insert(1, char(wire.size() - 1));
  QString text = hex(wire);
  for (const Command& next : built.followUps) {
    EXPECT_EQ(next.panel, 3);
    text += next.record == request.record ? " +" : QString(" +%1/").arg(int(next.record));
    text += QString("%1:%2-%3").arg(int(next.request)).arg(next.first).arg(next.last);
  }
  return text.trimmed();
} catch (const RangeError&) {
  return "range";
}

// The first byte is the command and the rest its data, without a length between them, so there
// must be at least one byte. When the codec throws, the rows stay as they were.
CodecOutcome answer(const Request& request, const QByteArray& commandAndData, StoredRows& rows,
                    const PanelFacts& facts) {
  const QByteArray bytes = QByteArray::fromHex(commandAndData);
  const CodecOutcome outcome =
      codecFor(request, rows, facts)->ProcessResp(quint8(bytes[0]), QByteArrayView(bytes).sliced(1));
  rows.apply(outcome.changes);
  return outcome;
}

void expectBothWays(const std::vector<RecordCase>& cases) {
  for (const RecordCase& wanted : cases) {
    SCOPED_TRACE(wanted.download.toStdString() + " of record type " + std::to_string(int(wanted.record)));
    const QString table = wanted.table.isEmpty() ? recordType(wanted.record).table : wanted.table;
    const TableSchema& schema = Schema::instance().table(table);
    Row row = wanted.row;
    row.set("SYSTEMNO", 1).set("DROVANTEERNO", 3);
    StoredRows fresh;
    if (table.startsWith("CONTRLR")) {  // numbered by the command, and polled as expanders
      row.set("DEVICENO", 2);
      fresh.store("DGP", device(2, {{"DGPTYP", 1}, {"POLLDGP", true}}));
    }
    const QVariantList key = keyOf(schema, row);
    // Keys of four parts are system, panel, master and number. With two parts there is no number,
    // and the request keeps its default of device 1.
    const bool isSub = key.size() == 4;
    Request request{wanted.model, wanted.record, RequestType::Download};
    if (key.size() > 2) request.first = request.last = key.last().toInt();
    if (isSub) request.master = key[2].toInt();

    // The download reads a copy that has the row; fresh stays without it, so the upload below has
    // to create the record.
    StoredRows rows = fresh;
    rows.store(table, row);
    EXPECT_TRUE(sent(request, rows).contains(wanted.download)) << sent(request, rows).toStdString();

    // The answer to an upload, into an empty table.
    const QByteArray wire = QByteArray::fromHex(wanted.download);
    const quint8 code = quint8(wire[0]);
    const QByteArray data = wire.sliced(2);
    request.request = RequestType::Upload;
    const auto reply = [&](quint8 command, const QByteArray& bytes, StoredRows& into) {
      const CodecOutcome outcome = codecFor(request, into)->ProcessResp(command, bytes);
      into.apply(outcome.changes);
      return outcome;
    };
    const CodecOutcome outcome = reply(code, data, fresh);
    EXPECT_TRUE(outcome.understood);
    EXPECT_EQ(outcome.lastDevice, request.last < 0 ? 1 : request.last);
    // What the panel can't hold comes back changed: a time zone of 65 may return as 1, and reads
    // then overrides the row's 65.
    Row expected = row;
    expected.merge(wanted.reads);
    const auto stored = fresh.find(table, key);
    ASSERT_TRUE(stored);
    // These types fill just some fields of the SYSOPT row, and so must not mark the whole row as
    // confirmed.
    const bool isPartOfOptions = table == "SYSOPT" && wanted.record != RecordType::SystemOptions;
    EXPECT_EQ(stored->isNothing("TAG"), isPartOfOptions || !schema.field("TAG"));
    EXPECT_FALSE(stored->boolean("TAG"));
    for (const auto& [field, value] : expected)
      EXPECT_TRUE(stored->value(field) == value || (value.isNull() && stored->isNothing(field)))
          << field.toStdString() << " is " << stored->text(field).toStdString();

    // What is cut off or too long changes no record that already says the same, and touches no other.
    for (qsizetype length = 0; length <= data.size(); ++length) {
      if (wanted.shortIsNothing && length < data.size()) continue;
      const QByteArray part = length < data.size() ? data.first(length) : data + "\x7F";
      for (const bool block : {false, true}) {
        // Starts each try from the stored answer, so that one damaged reply can't hide what
        // another does. A codec may throw a runtime_error here, but the rows must stay equal
        // either way.
        StoredRows same = fresh;
        try {
          // The block still announces the length of the whole record, while the part behind it is
          // shorter or longer.
          reply(block ? quint8(kBlock) : code, block ? QByteArray(1, char(code)) + char(data.size()) + part : part,
                same);
        } catch (const std::runtime_error&) {
        }
        EXPECT_EQ(same.rows(table, {}).size(), 1u) << "cut to " << length;
        EXPECT_EQ(same.find(table, key), stored) << "cut to " << length;
      }
    }
  }
}

// A record starts with model, type number and table at the beginning of a line; indented lines
// continue it. Words with "=" are fields, others are bytes, and after "reads" the fields are those
// that the answer stores differently.
std::vector<RecordCase> recordCases() {
  QFile file(":/tests/records.txt");
  if (!file.open(QFile::ReadOnly)) throw std::runtime_error("records.txt is missing");
  const QHash<QString, PanelModel> models{{"V8", kV8}, {"old10", kOld10}, {"10", k10}};
  std::vector<RecordCase> cases;
  bool reads = false;
  while (!file.atEnd()) {
    const QString line = file.readLine();
    if (line.startsWith('#')) continue;
    // Words end at white space, so a value in the file can't contain any.
    QStringList words = line.simplified().split(' ', Qt::SkipEmptyParts);
    if (!line.startsWith(' ') && words.size() > 2) {
      const PanelModel model = models.value(words.takeFirst());
      const auto type = RecordType(words.takeFirst().toInt());
      cases.push_back(
          {.model = model, .record = type, .table = words.takeFirst(), .shortIsNothing = type == RecordType::Lift});
      reads = false;
    }
    for (const QString& word : words) {
      RecordCase& record = cases.back();
      const qsizetype equals = word.indexOf('=');
      if (word == "reads") {
        reads = true;
      } else if (equals < 0) {
        // Joined with single spaces, as hex() writes them, because expectBothWays() searches for
        // this text in what was sent.
        record.download += (record.download.isEmpty() ? "" : " ") + word.toLatin1();
      } else {
        const QString name = word.left(equals);
        const FieldSchema* field = Schema::instance().table(record.table).field(name);
        if (!field) throw std::runtime_error(name.toStdString() + " is no field");
        (reads ? record.reads : record.row).set(name, valueOf(*field, word.mid(equals + 1)));
      }
    }
  }
  return cases;
}
