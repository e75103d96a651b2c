#include "windows/editor/bulk/BulkSave.h"

#include <algorithm>

#include "core/work/TextWords.h"
#include "database/TableFields.h"
#include "database/engines/Dialect.h"
#include "windows/editor/EditorWindow.h"
#include "windows/editor/MissingReferences.h"
#include "windows/editor/pages/RecordName.h"

namespace {

constexpr int kRecordsOfStep = 200;
constexpr int kTimeOfStep = 30;  // milliseconds; one user can mean a command for each of 1024 panels

bool hasAny(const Row& row, const QStringList& columns) {
  return std::ranges::any_of(columns, [&](const QString& column) { return row.has(column); });
}

}  // namespace

BulkSave::BulkSave(TDataModule1& site, const EditorSpec& spec, const QString& table, const QVariantList& source,
                   const BulkSaveOptions& options, const Row& fields, Store store)
    : site_(site),
      spec_(spec),
      schema_(Schema::instance().table(table)),
      system_(source.front().toInt()),
      sourcePanel_(panelOf(source)),
      options_(options),
      fields_(fieldsOf(modelOf(sourcePanel_), fields)),
      store_(std::move(store)),
      table_(site.database, table),
      next_(options.FirstNo) {
  QVariantList prefix{system_};
  if (options_.isRange && schema_.isKey("DROVANTEERNO")) prefix += options_.PanelNo;
  if (options_.isRange && prefix.size() < schema_.key.size())
    table_.setRange(prefix, options_.FirstNo, options_.LastNo);
  else
    table_.setRange(prefix);
}

int BulkSave::existing() const {
  QString sql = "SELECT COUNT(*) AS \"N\" FROM " + Dialect::quoted(schema_.name) + R"( WHERE "SYSTEMNO" = ?)";
  QVariantList values{system_};
  if (options_.isRange && schema_.isKey("DROVANTEERNO")) {
    sql += R"( AND "DROVANTEERNO" = ?)";
    values += options_.PanelNo;
  }
  if (options_.isRange && schema_.isKey("DEVICENO")) {
    sql += R"( AND "DEVICENO" BETWEEN ? AND ?)";
    values += {options_.FirstNo, options_.LastNo};
  }
  return site_.database.select(schema_.name, sql, values).front().begin()->second.toInt();
}

int BulkSave::step() {
  lastChanged_.clear();
  if (site_.queue.makeRoom()) return done_;
  isCutShort_ = !site_.queue.hasRoomForMany(spec_.recordType);
  if (isCutShort_) return INT_MAX;
  const int before = done_;
  Transaction transaction(site_.database);
  const QDeadlineTimer end(kTimeOfStep);
  const auto hasTime = [&] { return done_ == before || (done_ - before < kRecordsOfStep && !end.hasExpired()); };
  if (options_.CreateNew) {
    const ValueKind& kind = spec_.number.of(site_.model(options_.PanelNo));
    for (; hasTime() && next_ <= options_.LastNo; ++next_, ++done_) {
      QVariantList key{system_};
      if (schema_.isKey("DROVANTEERNO")) key += options_.PanelNo;
      key += next_;
      if (!kind.gap.contains(next_)) apply(key, site_.database.find(schema_.name, key).value_or(Row()));
    }
  } else {
    for (; hasTime() && table_.next(); ++done_) {
      apply(keyOf(schema_, table_.row()), table_.row());
    }
  }
  transaction.commit();
  changed_ += int(lastChanged_.size());
  return done_ > before ? done_ : INT_MAX;  // others may have deleted some of those that were counted
}

void BulkSave::apply(const QVariantList& key, const Row& record) {
  last_ = (panelOf(key) > 0 ? QString("%1.").arg(panelOf(key)) : "") + key.back().toString();
  try {
    requireReferences(panelOf(key));
    store_(key, fieldsFor(panelOf(key), record));
    lastChanged_.push_back(key);
  } catch (const Refusal& refusal) {
    if (refusal_.isEmpty()) refusal_ = refusal.text;
  }
}

// An area group has the same number on another panel only if somebody gave it that. Without it, an input would be in no
// area. Of the shown record's own panel the operator was asked when that was saved.
void BulkSave::requireReferences(int panel) {
  if (panel == sourcePanel_) return;
  if (!missing_.contains(panel)) missing_[panel] = missingReferences(spec_, fields_, site_, system_, {panel}).trimmed();
  if (!missing_[panel].isEmpty()) throw Refusal{missing_[panel]};
}

int BulkSave::panelOf(const QVariantList& key) const {
  return schema_.isKey("DROVANTEERNO") ? key[1].toInt() : 0;
}

PanelModel BulkSave::modelOf(int panel) const {
  return panel > 0 ? site_.models.model(system_, panel) : PanelModel::Drovanteer10;
}

// A panel gives and gets only the fields that its model has.
Row BulkSave::fieldsOf(PanelModel model, Row fields) const {
  for (const FieldSpec* field : spec_.allFields())
    if (!field->models.testFlag(model))
      for (const QString& column : field->columns) fields.remove(column);
  return fields;
}

Row BulkSave::fieldsFor(int panel, const Row& record) const {
  const PanelModel model = modelOf(panel);
  Row fields = fieldsOf(model, fields_);
  if (spec_.words && kPanelsWithWords.testFlag(model)) giveName(panel, record, fields);
  Row merged = record;
  merged.merge(fields);
  for (const SaveCheck& check : spec_.checks)
    if (const QString fault = check.fault(merged, site_); !fault.isEmpty()) throw Refusal{fault};
  return fields;
}

// Each panel numbers its own words. A name is what its words say, of which some may be the record's own.
void BulkSave::giveName(int panel, const Row& record, Row& fields) const {
  const WordsSpec& name = *spec_.words;
  if (hasAny(fields, name.words + name.numbers)) {
    for (const QString& column : name.words)
      if (const int word = fields.integer(column); word > 0) fields.set(column, sameWordOn(panel, word));
  } else if (fields.has(name.text)) {
    giveWordsOfName(panel, fields);
  } else {
    return;
  }
  Row merged = record;
  merged.merge(fields);
  fields.set(name.text, nameOfWords(site_, panel, name, merged));
}

void BulkSave::giveWordsOfName(int panel, Row& fields) const {
  const WordsSpec& name = *spec_.words;
  const auto [words, remark] =
      ParseDescription(fields.text(name.text), int(name.words.size()), int(name.numbers.size()));
  if (!remark.isEmpty()) throw Refusal{remark};
  for (const QString& column : name.words + name.numbers) fields.setNothing(column);
  for (qsizetype i = 0; const DescribedWord& word : words) {
    fields.set(name.words[i], wordOn(panel, word.word));
    if (!word.number.isEmpty()) fields.set(name.numbers[i], word.number.toInt());
    ++i;
  }
}

int BulkSave::sameWordOn(int panel, int word) const {
  const QString text = GetTextWordText(site_.database, system_, sourcePanel_, word);
  if (text == GetTextWordText(site_.database, system_, panel, word)) return word;
  return wordOn(panel, text.contains(' ') ? text.mid(1).chopped(1) : text);
}

int BulkSave::wordOn(int panel, const QString& word) const {
  const auto number = word.isEmpty() ? std::nullopt : findTextWord(site_.database, system_, panel, word);
  if (!number) throw Refusal{QString("Drovanteer %1 has no text word \"%2\"").arg(panel).arg(word)};
  return *number;
}

QString BulkSave::report() const {
  QString text = QString("%1 records were changed.").arg(changed_);
  if (!refusal_.isEmpty()) text += QString("\n%1 were left as they are: %2").arg(done_ - changed_).arg(refusal_);
  if (isCutShort_)
    text += QString(
                "\nToo many commands are waiting, so it ended behind number %1. Go on from there with a range when "
                "there are fewer.")
                .arg(last_);
  return text;
}
