/*
 * Keeps notes in MAINTENANCE, one row for each kind and subject, and judges whether the program
 * that set one still runs. Each object draws a random program number and writes it into the marks
 * it sets, so ownership is a comparison of numbers. There are two ways to prove life: a sign of
 * life beside an embedded database, or a beat in the row that renew() changes and stillRuns()
 * watches. Which one applies is settled in the constructor, and set(), renew() and stillRuns() all
 * depend on it.
 */
#include "core/site/Marks.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QSysInfo>

#include "database/TMyDatabase.h"
#include "machine/Settings.h"

namespace {

constexpr auto kTable = "MAINTENANCE";
constexpr int kBeats = 1'000'000'000;  // then they begin anew
const QString kNoSubject = "-";        // a key can't be empty

QVariantList key(const QString& kind, const QString& subject) {
  return {kind, subject.isEmpty() ? kNoSubject : subject};
}

Mark markOf(const Row& row) {
  return {.kind = row.text("KIND"),
          .subject = row.text("SUBJECT") == kNoSubject ? QString() : row.text("SUBJECT"),
          .data = row.text("DATA"),
          .program = row.text("PROGRAM").toLongLong(),
          .workplace = {row.text("COMPUTER"), row.text("SETTINGS")},
          .beat = row.integer("BEAT")};
}

}  // namespace

Workplace Workplace::here() {
  // The file's name is hashed, not its contents, so editing the settings leaves the workplace the
  // same. 16 hex digits keep the first 64 bits.
  const QByteArray digest = QCryptographicHash::hash(Settings::file().toUtf8(), QCryptographicHash::Sha256);
  return {QSysInfo::machineHostName(), QString::fromLatin1(digest.toHex().left(16))};
}

// Shifting the 64 random bits right by 2 leaves a number below 2^62, so the program number is
// never negative.
Marks::Marks(TMyDatabase& database, Workplace workplace, std::chrono::milliseconds silence)
    : database_(database),
      workplace_(std::move(workplace)),
      silence_(silence),
      program_(qint64(QRandomGenerator::system()->generate64() >> 2)) {
  if (!database.alias().isEmbedded()) return;
  sign_.emplace(QFileInfo(database.alias().database).canonicalPath(), program_);
  // A sign that couldn't be given is dropped, which makes needsRenewal() true: the marks then
  // carry beats as on a server.
  if (!sign_->isGiven()) sign_.reset();
}

std::optional<Mark> Marks::find(const QString& kind, const QString& subject) {
  const auto row = database_.find(kTable, key(kind, subject));
  return row ? std::optional(markOf(*row)) : std::nullopt;
}

std::vector<Mark> Marks::all(const QString& kind) {
  std::vector<Mark> marks;
  for (const Row& row : database_.rows(kTable, {kind})) marks.push_back(markOf(row));
  return marks;
}

// A mark without a beat says that its program gives a sign of life instead.
void Marks::set(const QString& kind, const QString& subject, const QString& data) {
  // Beats run from 1 to kBeats and then start at 1 again, so a beat of 0 is left free for marks
  // that rely on a sign of life.
  database_.upsert(kTable, {{"KIND", kind},
                            {"SUBJECT", key(kind, subject).last()},
                            {"DATA", data},
                            {"PROGRAM", QString::number(program_)},
                            {"COMPUTER", workplace_.computer},
                            {"SETTINGS", workplace_.settings},
                            {"BEAT", needsRenewal() ? beat_ = beat_ % kBeats + 1 : 0}});
}

void Marks::remove(const QString& kind, const QString& subject) {
  database_.remove(kTable, key(kind, subject));
}

bool Marks::renew(const QString& kind, const QString& subject, const std::optional<QString>& data) {
  std::optional<Transaction> transaction;
  // Reading and rewriting the mark share a transaction, so that another program's mark set in
  // between isn't overwritten.
  if (needsRenewal()) transaction.emplace(database_);
  const auto mark = find(kind, subject);
  if (!mark || !isOwn(*mark)) return false;
  if (!transaction) return true;
  set(kind, subject, data.value_or(mark->data));
  transaction->commitUntold();
  return true;
}

bool Marks::stillRuns(const Mark& mark) {
  if (isOwn(mark)) return true;
  // A mark with a beat comes from a program that gives no sign, so even here it goes on to the
  // stopwatch.
  if (sign_ && mark.beat == 0) return sign_->isGivenByOther(mark.program);
  Seen& seen = seen_[{mark.kind, mark.subject}];
  // The program is compared as well, since two programs can both be at beat 1. A first look, or
  // any difference, starts the stopwatch anew: with 20 s of silence, beat 7 seen at 0 s and still
  // 7 at 21 s means ended, but beat 8 at 19 s allows another 20 s.
  if (!seen.since.isValid() || seen.program != mark.program || seen.beat != mark.beat) {
    seen.program = mark.program;
    seen.beat = mark.beat;
    seen.since.start();
  }
  return !seen.since.hasExpired(silence_.count());
}
