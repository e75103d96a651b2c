#include "database/TMyDatabase.h"
#include "zeltlite/ThereAndBack.h"

// Every panel of the walk has a polled door controller as expander 1, and a lift controller as expander 2.
WalkNotes walkNotesOf(const QString& editor) {
  // clang-format off
  const WalkNotes all[] = {
      // site
      {.editor = "TE_SystemFrm", .notWalked = "changes the site itself"},
      {.editor = "TE_DrovaFrm", .notWalked = "changes the site itself"},
      {.editor = "TE_PortFrm", .number = 2, .given = {{"COMMSMODE", 4}, {"IP_ADDRESS", "10.1.2.3"}}},

      // alarms

      // devices

      // access

      // schedules

      // options

      // communication
  };
  // clang-format on
  for (const WalkNotes& notes : all)
    if (notes.editor == editor) return notes;
  return {.editor = editor};
}
