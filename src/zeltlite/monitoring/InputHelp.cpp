/*
 * Finds the help text for the input that an event names: its INPUTS record gives the file, of
 * which at most 64 KB are read as UTF-8, and any step that fails yields an empty text.
 */
#include "zeltlite/monitoring/InputHelp.h"

#include <QFile>

#include "core/site/TDataModule1.h"
#include "machine/Folders.h"

QString inputHelp(TDataModule1& site, const Row& event) {
  constexpr qint64 kLongest = 64 * 1024;
  const int panel = event.integer("DROVANTEERNO");
  const int input = event.integer("DEVNO");
  // The default of -1 keeps an event without a type from passing for an input.
  if (event.integer("DEVTYPE", -1) != int(RecordType::Input) ||
      !recordType(RecordType::Input).numbers(site.model(panel)).contains(input))
    return {};
  const auto record = site.database.find("INPUTS", {site.system(), panel, input});
  const QString name = record ? record->text("HELPFNAME") : QString();
  if (name.isEmpty()) return {};
  QFile file(inputHelpFile(name));
  return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.read(kLongest)) : QString();
}
