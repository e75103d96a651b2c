#include "histview/EventSource.h"

#include "base/PanelTime.h"
#include "core/archives/BackupReader.h"
#include "database/TMyDatabase.h"
#include "database/engines/Dialect.h"
#include "machine/files/UnnamedFile.h"

static void copyEvents(LongJob::Worker& worker, BackupReader& reader, const QString& file) {
  BackupTable copy(file, History::Events, BackupTable::Mode::Create);
  copy.attach(reader.file());
  const qint64 total = reader.table().count();
  for (qint64 done = 0; done < total; worker.report(done, total)) {
    worker.stopIfCancelled();
    done += std::max(copy.copyEvents(reader.table(), done), 1);
  }
}

EventSource EventSource::ofBackup(LongJob::Worker& worker, const QString& file) {
  BackupReader reader(worker, file);
  const auto folder = std::make_shared<const WorkFolder>();
  // For the copy and its index by date. It must not fill the disk: then no event of the site could be stored.
  requireRoom(folder->path(), QFileInfo(reader.file()).size() * 5 / 4);
  EventSource source{{.database = folder->file("events.db")}, {}, file, folder};
  copyEvents(worker, reader, source.database.database);

  TMyDatabase copy(source.database);
  copy.execute("ALARM", "PRAGMA synchronous = OFF");  // nobody needs it after a power cut
  // The search goes by date, and would pass over events without one. They get that of an unreadable time stamp.
  copy.execute("ALARM",
               R"(UPDATE "ALARM" SET "ALARMDATE" = ?
                  WHERE "ALARMDATE" IS NULL OR datetime("ALARMDATE") IS NOT substr("ALARMDATE", 1, 19))",
               {DecodePanelTime1990(0)});
  for (const QString& index : copy.dialect().createTable(Schema::instance().table("ALARM")).mid(1))
    copy.execute("ALARM", index);
  for (const Row& system : copy.select("ALARM", R"(SELECT DISTINCT "SYSTEMNO" FROM "ALARM" ORDER BY "SYSTEMNO")"))
    source.systems += system.integer("SYSTEMNO");
  return source;
}
