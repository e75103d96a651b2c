#pragma once

#include <QStringList>

#include "core/records/PanelModel.h"

struct TDataModule1;

// When a panel is replaced by a newer model, its programming goes along. V8 panels give areas as masks and have 16
// inputs to an expander; the newer ones refer to one area or area group and have 32. The newest keep descriptions in
// place of text words.

enum class InputNumbers { Renumbered, AsOnV8 };  // only the newest firmware can keep the old ones

bool isConversion(PanelModel from, PanelModel to);  // there is no way back

// Whether anything is stored of what the panel holds. Else its record merely had the wrong type, and nothing here may
// replace what the panel itself has.
bool hasProgramming(TDataModule1& site, int panel);

// What the operator has to know afterwards.
struct ConversionSummary {
  int system = 0;
  int panel = 0;
  bool migratedRecords = false;
  bool migratedWords = false;  // the panel is to get its descriptions
  bool isProgrammed = true;    // false: nothing was here that could be taken along
  bool mayBeRestored = false;  // the panel may have been converted since the backup

  QStringList ConversionNotes = {};     // records for which no area group number was left: "Input 7"
  QList<int> AlarmGroupConflicts = {};  // whose chain of alternates is too long, or a loop
  QStringList cutDescriptions = {};     // "Input 7: " and the whole text
  int station = 0;                      // that stood before the first account, and that no area can hold
  bool reported = false;                // alarms by itself, as over a telephone line

  QString text() const;
};

// Gives a panel of the current system the model and rewrites its records, in one transaction. A DatabaseError leaves
// everything as it was; it is also thrown when the stored panel isn't of an older model.
ConversionSummary convertPanel(TDataModule1& site, int panel, PanelModel model, InputNumbers inputs);
