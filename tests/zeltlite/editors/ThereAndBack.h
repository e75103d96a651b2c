#pragma once

#include <functional>
#include <vector>

#include "core/records/PanelModel.h"
#include "database/Row.h"

class TMyDatabase;

// What the walk of ThereAndBackTest.cpp must know of an editor beyond its declaration. Most need no entry.
struct WalkNotes {
  struct Difference {
    QString what;  // a column, or a box as "COLUMN:bit"
    PanelModelSet models = Models::All;
  };

  // Another record to be walked, for fields that the first one doesn't have.
  struct Further {
    int number = 0;
    Row given = {};
    PanelModelSet models = Models::All;
  };

  QString editor;
  QString notWalked = {};  // why not
  int number = 0;          // of the record; 0: the first that can be changed and sent
  std::function<void(TMyDatabase& database, int panel)> prepare = {};  // adds the records that it stands on
  Row given = {};                          // values in place of the walk's, where a rule of the editor refuses these
  std::vector<int> rowNumbers = {};        // of a detail; empty: the lowest and the highest
  std::vector<Difference> mayDiffer = {};  // on the way back; anything else is a fault of editor or codec
  std::vector<Further> further = {};
  int keyInRecord = 0;  // the code of the panel's record in which a key must arrive that is never read back
};

WalkNotes walkNotesOf(const QString& editor);
