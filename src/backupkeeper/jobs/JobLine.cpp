/*
 * Turns a job into one line of text with semicolons and back. The line holds the kind's number,
 * the description, the fields that the kind's table lists, and then seven further fields that are
 * the same for every kind. Each LineField pairs a writer with a reader for one member of TJob, so
 * both directions follow one list. Fields are known by position alone: a reader that took one too
 * few would shift all that follow. Numbers that can't be right end the loading with a JobError.
 */
#include "backupkeeper/jobs/JobLine.h"

#include <cmath>

#include "backupkeeper/jobs/JobKinds.h"
#include "backupkeeper/jobs/JobRun.h"

namespace {

constexpr double kEndOfDays = 2'958'466;  // behind 31 December 9999

// Refuses empty text, signs below zero and anything above the limit, so that callers may cast the
// result to an enum whose last value they gave as the highest.
int wholeNumber(const QString& text, int highest = std::numeric_limits<int>::max()) {
  bool isNumber = false;
  const int number = text.toInt(&isNumber);
  if (!isNumber || number < 0 || number > highest) throw JobError('"' + text + "\" is not a valid number.");
  return number;
}

double realNumber(const QString& text) {
  bool isNumber = false;
  const double number = QString(text).replace(',', '.').toDouble(&isNumber);
  if (!isNumber || !(number >= 0 && number < kEndOfDays)) throw JobError('"' + text + "\" is not a valid number.");
  return number;
}

// Fifteen digits leave ten decimals behind a day number such as 45292.5, far finer than a second,
// so a time comes back exactly after rounding.
QString realText(double number) {
  return QString::number(number, 'g', 15);
}

// What follows the kind's own fields. Any of them may be missing.
QStringList furtherFields(const TJob& job) {
  return {nameOf(job.Status),
          QString::number(job.runDay),
          job.format == ExportFormat::Json ? "JSON" : "",
          job.OutFile,
          QString::number(job.endDay),
          QString::number(job.eventSystem),
          job.ForceExit ? "Y" : ""};
}

// The indexes are the places in furtherFields(), so change both together. value() gives an empty
// text behind the end of the list, which lets shorter lines load with defaults.
void readFurtherFields(TJob& job, const QStringList& fields) {
  const auto number = [&](int index, int highest) {
    return fields.value(index).isEmpty() ? 0 : wholeNumber(fields[index], highest);
  };
  const qsizetype status = statusNames().indexOf(fields.value(0));
  // Names behind Suspended are refused. An empty field passes and becomes Waiting below.
  if (status > int(JobStatus::Suspended) || (status < 0 && !fields.value(0).isEmpty()))
    throw JobError('"' + fields[0] + "\" is not the status of a queued job.");
  job.Status = status < 0 ? JobStatus::Waiting : JobStatus(status);
  job.runDay = number(1, 31);
  if (job.kind == JobKind::Export && fields.value(2) == "JSON") job.format = ExportFormat::Json;
  job.OutFile = fields.value(3);
  job.endDay = number(4, 31);
  job.eventSystem = number(5, std::numeric_limits<int>::max());
  job.ForceExit = fields.value(6) == "Y";
}

}  // namespace

LineField::LineField(QString TJob::*text)
    : write([=](const TJob& job) { return job.*text; }),
      read([=](TJob& job, const QString& field) { job.*text = field; }) {}

LineField::LineField(int TJob::*number)
    : write([=](const TJob& job) { return QString::number(job.*number); }),
      read([=](TJob& job, const QString& field) { job.*number = wholeNumber(field); }) {}

LineField::LineField(double TJob::*real)
    : write([=](const TJob& job) { return realText(job.*real); }),
      read([=](TJob& job, const QString& field) { job.*real = realNumber(field); }) {}

// Never throws: whatever isn't "Y" counts as false, an empty or missing field too.
LineField::LineField(bool TJob::*flag)
    : write([=](const TJob& job) { return job.*flag ? "Y" : "N"; }),
      read([=](TJob& job, const QString& field) { job.*flag = field == "Y"; }) {}

LineField::LineField(WallTime TJob::*time)
    : write([=](const TJob& job) { return realText((job.*time).dayNumber()); }),
      read([=](TJob& job, const QString& field) { job.*time = WallTime::fromDayNumber(realNumber(field)); }) {}

LineField::LineField(RunPeriod TJob::*period)
    : write([=](const TJob& job) { return QString::number(int(job.*period)); }),
      read([=](TJob& job, const QString& field) {
        job.*period = RunPeriod(wholeNumber(field, int(RunPeriod::Yearly)));
      }) {}

LineField::LineField(HistoryKind TJob::*kind)
    : write([=](const TJob& job) { return QString::number(int(job.*kind)); }),
      read([=](TJob& job, const QString& field) {
        job.*kind = HistoryKind(wholeNumber(field, int(HistoryKind::Both)));
      }) {}

// Leaves read empty, by which LoadFromString knows that it must drop the text.
LineField::LineField(const char* constant) : write([=](const TJob&) { return constant; }) {}

LineField LineField::mayBeEmpty() const {
  LineField lenient = *this;
  // Keeps a copy of the strict reader, so text that is there is still checked in full.
  lenient.read = [strict = read](TJob& job, const QString& field) {
    if (!field.isEmpty()) strict(job, field);
  };
  return lenient;
}

QString SaveToString(const TJob& job) {
  QStringList fields{QString::number(int(job.kind)), job.Description};
  for (const LineField& field : specOf(job.kind).line) fields += field.write(job);
  return (fields + furtherFields(job)).join(';') + ';';
}

// Missing fields are read as empty text. A required number then throws, while an optional one
// keeps its default.
TJob LoadFromString(const QString& line) {
  QStringList fields = line.split(';');
  const auto next = [&] { return fields.isEmpty() ? QString() : fields.takeFirst(); };
  TJob job{.kind = JobKind(wholeNumber(next(), int(JobKind::Restore)))};
  job.Description = next();
  // The text is taken from the list even when the field has no reader. For "3;Deleting system no
  // 5; where systemno='5';45292.5;5;0;..." the filter is dropped and RunTime gets 45292.5, noon on
  // 1 January 2024.
  for (const LineField& field : specOf(job.kind).line)
    if (const QString text = next(); field.read) field.read(job, text);
  readFurtherFields(job, fields);
  return job;
}
