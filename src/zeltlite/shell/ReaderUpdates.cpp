/*
 * Sorts the readers' replies to a night light update into two lists, one for readers that have
 * taken it and one for those that haven't. Each reply is unpacked into a reader record, a panel
 * and a station, and one flag in the record decides the list.
 */
#include "zeltlite/shell/ReaderUpdates.h"

#include "base/ByteReader.h"
#include "core/site/TDataModule1.h"

static QString GetRasText(TDataModule1& site, int panel, int station) {
  // The result is also the key by which the lists find a reader, so both branches below must use
  // the same text.
  const auto row = site.database.find("RAS", {site.system(), panel, station});
  const QString text = QString("Ras %1").arg(station);
  return row && !row->isNothing("DESCRIPTION") ? text + " (" + row->text("DESCRIPTION") + ")" : text;
}

ReaderUpdates::ReaderUpdates(TDataModule1& site, QWidget* parent)
    : site_(site),
      successful_(new TFailDialog("Successful RAS LED Update", "Readers OK - Night light update successful:", parent)),
      failed_(new TFailDialog("Failed RAS LED Update", "Readers - Night light update failed:", parent)) {}

// The record type, the reader's record with its length, and whose reader it is.
void ReaderUpdates::RasLedUpdateReply(const QByteArray& reply) {
  constexpr int kFlags = 4;
  ByteReader reader(reply);
  reader.skip(1);
  const auto record = reader.bytes(reader.byte().value_or(0));
  const auto panel = reader.word();
  const auto station = reader.byte();
  // Byte 4 is read below, so the record needs at least five bytes.
  if (!station || record->size() <= kFlags) return;

  const QString text = GetRasText(site_, *panel, *station);
  const bool isStillToBeWritten = (*record)[kFlags] & 0x80;
  if (isStillToBeWritten) {
    if (!failed_->contains(text)) failed_->add(text);
  } else if (!successful_->contains(text)) {
    successful_->add(text);
    failed_->remove(text);
  }
}
