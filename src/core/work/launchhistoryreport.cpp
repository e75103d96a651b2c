/*
 * Starts the history query program with its arguments by position, and asks the running ones to
 * show themselves.
 */
#include "core/work/launchhistoryreport.h"

#include "core/site/TDataModule1.h"
#include "machine/DatabaseAliases.h"
#include "machine/programs/Programs.h"
#include "machine/programs/WindowMessages.h"

void launchhistoryreport(TDataModule1& site, HistoryOf what, const QList<int>& numbers) {
  // Goes along as the last fixed argument and grows with each successful start: the first program
  // gets 0, the next 1, and a failed start uses up no number.
  static int started = 0;
  QStringList arguments{siteAlias(),
                        QString::number(site.system()),
                        QString::number(int(what)),
                        site.preferences.PrintPreviewOn ? "true" : "false",
                        QString::number(WindowMessages::ownHandle()),
                        QString::number(started)};
  for (int number : numbers) arguments += QString::number(number);
  if (const auto why = startProgram("histview", arguments))
    site.shell.showError("Unable to launch Custom Report Process - " + *why);
  else
    ++started;
}

void showHistoryReports() {
  for (const qint64 id : startedPrograms("histview")) WindowMessages::post(id, WM_CUSTHISTCMD, 0, CHR_SHOW_REQUEST);
}
