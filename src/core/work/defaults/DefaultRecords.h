#pragma once

#include <QString>
#include <vector>

#include "core/records/PanelModel.h"
#include "database/Row.h"

class TMyDatabase;
struct TDataModule1;

// The records that a panel starts with, for every panel of the current system. When all is in place, nothing is
// written. On a large site the comm devices, comm paths and area groups of the higher panels follow in steps from the
// event loop, unless the caller has begun a transaction. A panel gets all of its rows or, after a DatabaseError, none.

void CreateDefaultAlarmGroups(TDataModule1& site);  // 1 to 10; those that differ from the template are set anew

// These fill in only what is missing.
void CreateDefaultCommDevices(TDataModule1& site);
void CreateDefaultCommPaths(TDataModule1& site);  // for panels that have none at all
void CreateDefaultAreaGroups(TDataModule1& site);
void CreateDefaultAreaGroupAreas(TDataModule1& site, int panel, int group, int firstArea, int lastArea);
void CreateDefaultServiceTimeZone(TDataModule1& site);
void SetDefaultSysOptFilm(TDataModule1& site);   // the system options, with their film counters
Row defaultSystemOptions(PanelModelSet models);  // what that gives a panel, without the key

// The settings that a comm path of this format starts with, without a key; empty for a format that has none.
Row commPathDefaults(TMyDatabase& database, int format);

struct EventDescription {
  int number;
  QString text;
};
std::vector<EventDescription> doorEventFlagNames(int flags);  // of the set flags that have a fixed meaning

// The number of the next card. Take it and store the card in one transaction. Errors are thrown: a made-up number would
// give a card to two people.
int NextCardId(TMyDatabase& database);
