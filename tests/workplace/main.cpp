// A workplace without windows, for tests to kill and to stall: the claim and the engine on the database of its
// settings. Arguments: the computer's name, its network address, the milliseconds of the claim's second.

#include <QCoreApplication>
#include <cstdio>

#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "core/work/CommunicationsClaim.h"
#include "machine/DatabaseAliases.h"
#include "panel/engine/PanelEngine.h"
#include "support/ToldShell.h"

int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  const QStringList arguments = application.arguments();
  TMyDatabase database(siteDatabase());
  ToldShell shell;
  TDataModule1 site(database, shell);
  const auto communications = makePanelCommunications(site, {.ownAddress = QHostAddress(arguments.value(2))});
  CommunicationsClaim claim(site, *communications, {arguments.value(1), Workplace::here().settings},
                            std::chrono::milliseconds(arguments.value(3).toInt()));
  QObject::connect(&claim, &CommunicationsClaim::changed, [&] {
    std::puts(claim.refusal().isEmpty() ? "mine" : qPrintable(claim.refusal()));
    std::fflush(stdout);
  });
  claim.start();
  return application.exec();
}
