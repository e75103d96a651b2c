/*
 * Sorts the replies to a light update into two lists. emptyAndShow() clears both when an update
 * begins, and RasLedUpdateReply() takes a reply apart and files its reader by a flag in the
 * record. A reader that has only failed so far moves over once a reply reports success.
 */
#include "zeltlite/shell/notices/ReaderUpdates.h"

#include "base/ByteReader.h"
#include "core/site/TDataModule1.h"

// With the panel, since each has a station 1.
static QString GetRasText(TDataModule1& site, int panel, int station) {
  const auto row = site.database.find("RAS", {site.system(), panel, station});
  const QString text = QString("Drovanteer %1 Ras %2").arg(panel).arg(station);
  return row && !row->isNothing("DESCRIPTION") ? text + " (" + row->text("DESCRIPTION") + ")" : text;
}

ReaderUpdates::ReaderUpdates(TDataModule1& site, QWidget* parent)
    : QObject(parent),
      site_(site),
      successful_(new TFailDialog("Successful RAS LED Update", "Readers OK - Night light update successful:", parent)),
      failed_(new TFailDialog("Failed RAS LED Update", "Readers - Night light update failed:", parent)) {}

// Side by side, or one would hide the other.
void ReaderUpdates::emptyAndShow() {
  constexpr int kGap = 8;
  // The gap applies on both sides of the parent's middle, so the lists stand about 16 pixels
  // apart.
  const QPoint middle = successful_->parentWidget()->geometry().center() - QPoint(0, successful_->height() / 2);
  successful_->move(middle - QPoint(successful_->width() + kGap, 0));
  failed_->move(middle + QPoint(kGap, 0));
  for (TFailDialog* list : {successful_, failed_}) {
    list->clear();
    list->show();
    list->raise();
  }
}

// The record type, the reader's record with its length, and whose reader it is.
void ReaderUpdates::RasLedUpdateReply(const QByteArray& reply) {
  constexpr int kFlags = 4;
  ByteReader reader(reply);
  reader.skip(1);
  // The length byte tells where the rest begins: a record of 6 bytes fills bytes 2 to 7, and the
  // panel follows from byte 8.
  const auto record = reader.bytes(reader.byte().value_or(0));
  const auto panel = reader.word();
  const auto station = reader.byte();
  // The station is read last, so its presence stands for that of the record and the panel. The
  // record must reach index 4, where the flags are.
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
