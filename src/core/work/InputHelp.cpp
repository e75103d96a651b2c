/*
 * Finds the help text for an event in steps: the event must concern an input whose number the
 * panel's model has, the INPUTS record must name a file, and the file must open. Whichever step
 * fails, the result is an empty string.
 */
#include "core/work/InputHelp.h"

#include <QFile>

#include "core/records/PanelModels.h"
#include "core/records/RecordTypes.h"
#include "database/TMyDatabase.h"
#include "machine/files/Folders.h"

QString inputHelp(TMyDatabase& database, const Row& event) {
  // In bytes; a longer file is cut off there.
  constexpr qint64 kLongest = 64 * 1024;
  const int system = event.integer("SYSTEMNO");
  const int panel = event.integer("DROVANTEERNO");
  const int input = event.integer("DEVNO");
  if (event.integer("DEVTYPE", -1) != int(RecordType::Input) ||
      !recordType(RecordType::Input).numbers(PanelModels(database).model(system, panel)).contains(input))
    return {};
  const auto record = database.find("INPUTS", {system, panel, input});
  const QString name = record ? record->text("HELPFNAME") : QString();
  if (name.isEmpty()) return {};
  QFile file(inputHelpFile(name));
  return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.read(kLongest)) : QString();
}
