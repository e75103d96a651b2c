#pragma once

#include <gmock/gmock.h>

#include "backupkeeper/RunJob.h"
#include "machine/DatabaseAliases.h"
#include "machine/TRegistryKey.h"
#include "support/Backups.h"
#include "support/Engines.h"
#include "support/Files.h"
#include "support/RemoveAlias.h"
#include "support/TestServer.h"

// A site that the settings name, embedded or on a server of its own, and a folder for its archives.
struct KeptSite : testing::Test {
  explicit KeptSite(DatabaseAlias::Engine engine = DatabaseAlias::Engine::SQLite) {
    if (engine == DatabaseAlias::Engine::SQLite) embedded.emplace(engine).close();
    alias = embedded ? embedded->alias() : server.emplace().alias();
    storeAlias(embedded ? kSingleUserAlias : kMultiUserAlias, alias);
    TRegistryKey().Write("DatabasePath", data.path());
    open()->upsert("ALRMSYS", {{"SYSTEMNO", 1}, {"DESCRIPTION", "Harbour"}});
  }
  ~KeptSite() override {
    removeAlias(embedded ? kSingleUserAlias : kMultiUserAlias);
    TRegistryKey().Write("DatabasePath", {});
  }

  std::optional<TestDatabase> embedded;
  std::optional<TestServer> server;
  DatabaseAlias alias;
  QTemporaryDir data, archives;

  // For one question or a few: a connection that stays open keeps a swap from being made.
  std::unique_ptr<TMyDatabase> open() const { return std::make_unique<TMyDatabase>(alias); }

  TJob job(JobKind kind, const QString& name) const {
    return {.kind = kind, .SystemNo = 1, .Folder = archives.path() + '/', .ArchiveName = name};
  }
  JobResult run(const TJob& job, JobStatus expected = JobStatus::Ok) const {
    const JobResult result = runJob(job, alias);
    EXPECT_EQ(result.status, expected) << result.error.toStdString();
    return result;
  }

  // Of those that addEvents() made, the newest first.
  static QList<int> numbersOf(const Rows& events) {
    QList<int> numbers;
    for (const Row& event : events)
      if (!event.text("ALARMDETAILS").contains("performed by")) numbers += -event.integer("ALARMNUMBER");
    return numbers;
  }
  QList<int> events() const { return numbersOf(open()->rows("ALARM", {1})); }
};

struct KeptSiteOnEngine : KeptSite, testing::WithParamInterface<DatabaseAlias::Engine> {
  KeptSiteOnEngine() : KeptSite(GetParam()) {}
};

MATCHER_P(Says, text, "") {
  return arg.contains(QString(text));
}
