#pragma once

#include <optional>

#include "database/Row.h"

struct TDataModule1;

// What a panel's event says, in words and as a row of the event log.
struct DecodedEvent {
  enum class Alarm { No, Yes, Report };  // Report: also goes to the list of failed commands

  Row row;
  Alarm alarm = Alarm::No;

  // For whoever stores it.
  Row passage;      // of the user who went through a door: key and changed fields; empty: nobody did
  QString unknown;  // the operator is told what the suite doesn't know

  // What the teaching reader saw, while the user editor is in its teach mode.
  struct Sighting {
    QString card;  // empty: the user is known
    int user = 0;
    QString userText;
  };
  std::optional<Sighting> sighting;
};

// Reads the 12 bytes of an event: time stamp, type, and data whose meaning depends on the type. Shorter records count
// as filled up with zeros. It looks names up and changes nothing.
class EventDecoder {
 public:
  explicit EventDecoder(TDataModule1& site) : site_(site) {}

  DecodedEvent DecodeEvent(int panel, const QByteArray& record, bool isInternal = false) const;

 private:
  TDataModule1& site_;
};
