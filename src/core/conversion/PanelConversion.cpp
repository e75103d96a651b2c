/*
 * Converts a stored panel to a newer model within one transaction, and words what the operator
 * must know afterwards. convertPanel checks the stored model, stores the new one, then runs the
 * record steps for a V8 panel and the text word, menu and comm path steps for the newest model.
 * The steps share one Migration, whose summary they fill and which is returned after the commit.
 */
#include "core/conversion/PanelConversion.h"

#include "core/conversion/Migration.h"
#include "core/records/UnseenRecords.h"

namespace {

constexpr int kPrintHistory = 1 << 23;  // in MENUFLAGS; the newest panels have automation control in its place

// What the newest firmware has or wants otherwise in a path. Slot 3 of location 1 is the slow one. An upload from older
// firmware brings no timeout for the connection, but the path's address and encryption: those stay.
void fitCommPaths(Migration& migration) {
  const QString isSlow = R"("LOCATION" = 1 AND "LOCATIONSLOT" = 3)";
  const QString isUsed = R"("FORMAT" <> 0 AND "LOCATIONSLOT" <> 0)";
  // Only paths without a connection timeout are filled in, so values that are already there stay.
  // The slow path gets 90, the others 30.
  migration.updateAll("COMMPATH",
                      QString(R"("CONNECTIONTIMEOUT" = CASE WHEN %1 THEN 90 ELSE 30 END, "CONNECTIONRETRIES" = 0,
                                 "MULTIBREAKALARMTIMER" = 0, "DYNAMICIP" = COALESCE("DYNAMICIP", 'F'),
                                 "ENCRYPTIONTYPE" = COALESCE("ENCRYPTIONTYPE", 0))")
                          .arg(isSlow),
                      R"("CONNECTIONTIMEOUT" IS NULL AND )" + isUsed);
  migration.updateAll("COMMPATH", R"("TIMEOUT" = 1250)", R"("FORMAT" = 1 AND )" + isSlow);
  // Raises shorter timeouts only: 1500 becomes 2000, 3000 stays. Format 1 is left out because it
  // has just got its own value, 1250, which this would overwrite.
  migration.updateAll("COMMPATH", R"("TIMEOUT" = 2000)", R"("TIMEOUT" < 2000 AND "FORMAT" <> 1 AND )" + isSlow);
  migration.updateAll("COMMPATH", R"("EVENTREPLYTIMEOUT" = 10)", R"("EVENTREPLYTIMEOUT" = 0 AND )" + isUsed);
}

// The V8 panel had nothing of what only newer ones know. Whoever was told to upload it first would get the new panel's
// own in place of all that was converted. An upgraded panel has kept its own, and may have been given more since.
void markNewTypesSeen(Migration& migration) {
  for (const RecordTypeInfo& info : recordTypes())
    if (!info.models.testFlag(PanelModel::V8))
      markSeen(migration.site.database, migration.site.system(), migration.panel, info.type);
}

void withdrawMenuFlag(Migration& migration) {
  migration.changeEach("ALRMGRP", [](const Row& group) -> Row {
    const int flags = group.integer("MENUFLAGS");
    // The fixed groups are the same in every panel and stay as they are. An empty row means that
    // nothing is written.
    if (group.integer("DEVICENO") <= kFixedAlarmGroups || !(flags & kPrintHistory)) return {};
    return {{"MENUFLAGS", flags & ~kPrintHistory}};
  });
}

}  // namespace

// A single record in one of the three tables is enough.
bool hasProgramming(TDataModule1& site, int panel) {
  return std::ranges::any_of(std::array{"TIMERS", "AREA", "INPUTS"}, [&](const char* table) {
    return site.database.exists(table, {site.system(), panel});
  });
}

// A V8 panel can become any other model; the others can only become the newest.
bool isConversion(PanelModel from, PanelModel to) {
  return from != to && (from == PanelModel::V8 || to == PanelModel::Drovanteer10);
}

ConversionSummary convertPanel(TDataModule1& site, int panel, PanelModel model, InputNumbers inputs) {
  Transaction transaction(site.database);
  // Another workplace may have been quicker, and a second run would move every input again.
  const auto stored = site.database.find("DROVA", {site.system(), panel});
  // A missing panel counts as type 2, which is also what the newest model is stored as below. So
  // it ends in the exception, and `stored` can be dereferenced after that.
  const PanelModel from = modelOfNodeType(stored ? stored->integer("NODETYPE", 2) : 2);
  if (!isConversion(from, model))
    throw DatabaseError(DatabaseError::Kind::Other, QString("Drovanteer %1 is not of an older type.").arg(panel));

  const bool isNewest = model == PanelModel::Drovanteer10;
  Migration migration{
      site,
      panel,
      {.system = site.system(), .panel = panel, .migratedRecords = from == PanelModel::V8, .migratedWords = isNewest}};
  // Comes before the steps, as MigrateRecords expects the panel to have its new model already.
  site.database.update("DROVA", migration.key(), {{"NODETYPE", isNewest ? 2 : 0}});
  // Asked before the steps write anything, so that it tells what was stored for the panel until
  // now.
  migration.summary.isProgrammed = hasProgramming(site, panel);
  migration.summary.mayBeRestored = mayBeRestored(*stored);
  if (from == PanelModel::V8) {
    // An older target can't keep the V8 numbers, so the caller's choice counts for the newest
    // model alone.
    MigrateRecords(migration, isNewest ? inputs : InputNumbers::Renumbered);
    if (migration.summary.isProgrammed) {
      // Without programming of its own the panel isn't marked for synchronising, as the little
      // that is stored here mustn't replace what it holds.
      site.database.update("DROVA", migration.key(), {{"SYNCHRONISED", false}});
      markNewTypesSeen(migration);
    }
  }
  if (isNewest) {
    // After MigrateRecords, which has renumbered the inputs and given the fixed alarm groups their
    // names. Other targets keep their text words.
    MigrateTextWords(migration);
    if (migration.summary.isProgrammed) site.database.update("DROVA", migration.key(), {{"DOWNLOADEDNAMES", false}});
    withdrawMenuFlag(migration);
    fitCommPaths(migration);
  }
  transaction.commit();
  return migration.summary;
}

QString ConversionSummary::text() const {
  const QString place = QString("Drovanteer %1 System %2").arg(panel).arg(system);
  QStringList notes{
      "You need to download users separately.",
      "The V8 default alarm groups from 4 to 6 (if used) will need to be migrated to Drovanteer10 manually."};
  // Put first, because it tells the operator how to answer the questions that the text announces.
  if (mayBeRestored)
    notes.prepend(
        "If the database was restored, and this Drovanteer had been converted after its backup, the panel holds newer "
        "programming: answer No to these questions, and upload it (File, Upload from Drovanteer(s), Installer & "
        "Users).");
  if (!ConversionNotes.isEmpty()) {
    notes += "The following entities have no associated areas after the migration.";
    // Added to the note just begun, so that the list stays under one number. A line reads like "
    // V8 Input 40 (now 56) Drovanteer 2 System 1".
    for (const QString& record : ConversionNotes) notes.back() += "\r\n V8 " + record + ' ' + place;
  }
  if (!AlarmGroupConflicts.isEmpty()) {
    notes +=
        "The following alarm groups have conflicting user category settings and may not have migrated correctly. "
        "Please review. \r\n" +
        place;
    for (int group : AlarmGroupConflicts) notes.back() += QString("\r\n Alarm Group %1").arg(group);
  }
  if (station != 0)
    notes += QString(
                 "Account 1 began with the station number %1. Area 1 has the account without it, and the comm paths "
                 "have the station.")
                 .arg(station);
  if (reported)
    notes +=
        "The V8 panel reported its alarms by itself, as its Communications tell. The new one doesn't until you have "
        "programmed its comm paths.";
  if (!cutDescriptions.isEmpty())
    notes += "The following descriptions were too long and have been cut.\r\n " + cutDescriptions.join("\r\n ");

  QString text = "Successfully migrated.\r\n\r\n";
  if (migratedRecords)
    text +=
        "When panel is first set online, Morva will ask you to synchronise the panel with Morva installer "
        "database.\r\n";
  if (migratedWords)
    text += "\r\nMorva will also ask you to download descriptions migrated from text words to the panel.\r\n";
  text += "\r\nNote:\r\n";
  // Numbered only here, since the notes before depend on what was found.
  for (qsizetype i = 0; i < notes.size(); ++i) text += QString::number(i + 1) + ". " + notes[i] + "\r\n";
  return text;
}
