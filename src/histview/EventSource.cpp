#include "histview/EventSource.h"

#include "base/PanelTime.h"
#include "core/archives/BackupReader.h"
#include "database/CreateDatabase.h"
#include "database/TMyDatabase.h"
#include "machine/files/UnnamedFile.h"

EventSource EventSource::ofBackup(LongJob::Worker& worker, const QString& file) {
  BackupReader reader(worker, file);
  const auto folder = std::make_shared<const WorkFolder>();
  // With the index by date. Were the disk full, no event of the site could be stored.
  requireRoom(folder->path(), reader.bytes() * 5 / 4);
  EventSource source{{.database = folder->file("events.db")}, {}, file, folder};
  TMyDatabase copy(source.database);
  copy.execute("ALARM", "PRAGMA synchronous = OFF");  // nobody needs it after a power cut
  createTable(copy, Schema::instance().table("ALARM"));

  const qint64 total = reader.count();
  qint64 done = 0;
  for (Rows events; !(events = reader.next()).empty();) {
    worker.stopIfCancelled();
    Transaction transaction(copy);
    for (Row& event : events) {
      // The search goes by date, and would pass it over. It gets the date of a panel's unreadable time stamp.
      if (!event.dateTime("ALARMDATE").isValid()) event.set("ALARMDATE", DecodePanelTime1990(0));
      copy.insert("ALARM", event);
      const int system = event.integer("SYSTEMNO");
      if (!source.systems.endsWith(system)) source.systems += system;
    }
    transaction.commit();
    worker.report(done += std::ssize(events), total);
  }
  return source;
}
