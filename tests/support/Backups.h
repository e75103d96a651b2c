#pragma once

#include <gtest/gtest.h>

#include <QCryptographicHash>
#include <QEventLoop>

#include "core/archives/BackupReader.h"
#include "database/TMyDatabase.h"

// Runs the work to its end.
inline LongJob::Outcome runJob(const DatabaseAlias& alias, const LongJob::Work& work) {
  LongJob job;
  LongJob::Outcome outcome;
  QEventLoop loop;
  QObject::connect(&job, &LongJob::finished, &loop, [&](const LongJob::Outcome& end) {
    outcome = end;
    loop.quit();
  });
  job.start(alias, work);
  loop.exec();
  return outcome;
}

// All rows of a backup. Why it is refused goes to the text, or fails the test.
inline Rows readBackup(const QString& file, History history = History::Events, QString* refusal = nullptr) {
  Rows all;
  const LongJob::Outcome outcome = runJob({}, [&](LongJob::Worker& worker) {
    BackupReader reader(worker, file, history);
    for (Rows rows; !(rows = reader.table().next(1000)).empty();) all.insert(all.end(), rows.begin(), rows.end());
    EXPECT_EQ(reader.table().count(), std::ssize(all));
  });
  if (refusal)
    *refusal = outcome.error ? outcome.error->message() : QString();
  else if (outcome.error)
    ADD_FAILURE() << outcome.error->what();
  return all;
}

// Event n, from 1, has the number -n and happened n minutes after this.
inline const QDateTime kBeforeTheEvents(QDate(2020, 1, 1), QTime(0, 0));

// With texts that pack badly, so that few of them fill a volume.
inline void addEvents(TMyDatabase& database, int count, int system = 1) {
  Transaction transaction(database);
  for (int n = 1; n <= count; ++n)
    database.insert("ALARM",
                    {{"SYSTEMNO", system},
                     {"ALARMNUMBER", -n},
                     {"ALARMDATE", kBeforeTheEvents.addSecs(60 * n)},
                     {"ALARMDETAILS",
                      QString(QCryptographicHash::hash(QByteArray::number(n), QCryptographicHash::Sha512).toBase64())},
                     {"DATA1", n % 256}});
  transaction.commit();
}
