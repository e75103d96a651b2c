/*
 * Runs the main program on a site of three simulated panels that live in the same process and are
 * reached by UDP on loopback addresses. The first start in a folder creates the database and fills
 * it; later starts reuse it, unless its version is older. After that the panels are put on their
 * lines, get back what they knew from a file beside the database, and the program runs until it is
 * closed. At the end the panels' memory is written again. Panel numbers count from 1 throughout,
 * while name table and buildings count from 0.
 */
#include <QCommandLineParser>
#include <QDataStream>
#include <QDir>
#include <QSaveFile>
#include <QTextStream>

#include "Plans.h"
#include "StaffCards.h"
#include "core/records/CommsModes.h"
#include "core/records/UnseenRecords.h"
#include "core/site/TDataModule1.h"
#include "core/site/rights/Rights.h"
#include "core/work/transfers/Requests.h"
#include "database/CreateDatabase.h"
#include "database/DatabaseVersion.h"
#include "machine/DatabaseAliases.h"
#include "machine/Settings.h"
#include "machine/TRegistryKey.h"
#include "machine/secrets/DefaultSecurityPassword.h"
#include "machine/secrets/OperatorPassword.h"
#include "panel/Demonstration.h"
#include "panel/PanelLine.h"
#include "support/ToldShell.h"
#include "windows/program/MorvaApplication.h"
#include "zeltlite/AllWindows.h"
#include "zeltlite/shell/Program.h"

namespace {

using namespace std::chrono_literals;

constexpr int kPanels = 3;
constexpr quint16 kPort = 3001;
constexpr int kFirstAlarm = 6;  // the detector in the archive
constexpr char kOperator[] = "GUARD";
const QString kPanelNames[kPanels] = {"Head Office", "Warehouse", "Workshop"};

// The workshop still has an older panel.
PanelModel modelOf(int panel) {
  return panel == 3 ? PanelModel::V8 : PanelModel::Drovanteer10;
}

QString addressOf(int panel) {
  return QString("127.0.0.%1").arg(panel + 1);
}

// Its password is the one that the operator has given it last.
sim::PanelSettings settingsOf(int panel, const DatabaseAlias& alias) {
  sim::PanelSettings settings{.address = panel, .model = modelOf(panel)};
  // A missing record counts as an empty one, and an empty password leaves the code that
  // PanelSettings has by default.
  const QString password = TMyDatabase(alias).find("DROVA", {1, panel}).value_or(Row()).text("SECPASSWD");
  if (!password.isEmpty()) settings.code = password.toLatin1();
  return settings;
}

// Panels keep no names of lifts and floors.
void addLift(TMyDatabase& database) {
  // Adds the keys that the records share. Both the lift and its floors belong to panel 1.
  const auto add = [&](const char* table, int number, Row record) {
    record.merge({{"SYSTEMNO", 1}, {"DROVANTEERNO", 1}, {"DEVICENO", number}});
    database.insert(table, record);
  };
  add("DGP", 2, {{"POLLDGP", true}, {"DGPTYP", 2}});
  add("LIFTS", 21, {{"DESCRIPTION", "Main Lift"}});
  int floor = 0;
  for (const char* name : {"Reception", "Offices", "Server Room", "Archive"})
    add("FLOOR", ++floor, {{"DESCRIPTION", name}});
}

// A live system with a port for each panel and one operator who may do everything.
void createSite(TMyDatabase& database) {
  // Site, plans, cards and the upload requests are committed together at the end of this function,
  // so the steps between must use this same database object.
  Transaction transaction(database);
  database.upsert("ALRMSYS",
                  {{"SYSTEMNO", 1}, {"DESCRIPTION", "Demonstration"}, {"LIVESYSTEM", true}, {"POLLRATE", 50}});
  for (int panel = 1; panel <= kPanels; ++panel) {
    database.insert("PORTS", {{"SYSTEMNO", 1},
                              {"DEVICENO", panel},
                              {"DESCRIPTION", kPanelNames[panel - 1]},
                              {"COMMSMODE", int(CommsMode::Udp)},
                              {"IP_ADDRESS", addressOf(panel)},
                              {"IP_PORT", kPort}});
    // SECPASSWD is what settingsOf reads back when the panels are built, so the computer and the
    // simulated panel start with the same password.
    database.insert("DROVA", {{"SYSTEMNO", 1},
                              {"DROVANTEERNO", panel},
                              {"DESCRIPTION", kPanelNames[panel - 1]},
                              {"PORT", panel},
                              {"MODE", int(DialStyle::Udp)},
                              {"NODETYPE", modelOf(panel) == PanelModel::V8 ? 1 : 2},
                              {"AUTHENTICATIONMETHOD", 0},
                              {"SECPASSWD", defaultSecurityPassword()},
                              {"KVZINSTALLED", true},
                              {"KVZFORMAT", "26WIEG"},
                              {"UNSEEN", kAllSeen}});  // all that it knows is uploaded below
    database.insert("REGION", {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 1}, {"DESCRIPTION", "On Site"}});
    // Doors are uploaded by their controller.
    database.insert("DGP",
                    {{"SYSTEMNO", 1}, {"DROVANTEERNO", panel}, {"DEVICENO", 1}, {"POLLDGP", true}, {"DGPTYP", 1}});
  }
  addLift(database);
  database.insert("ALUSER",
                  {{"USERID", 1}, {"NAME", kOperator}, {"PASSWD", HashOperatorPassword(kOperator)}, {"OPTIONS", 1}});
  Rights(database).RebuildMenuRights();

  // The site keeps to this shell while it works, so it has to be declared first and thus outlive
  // it.
  ToldShell nobody;
  TDataModule1 site(database, nobody);
  site.preferences.Load(database);
  site.preferences.ViewAllWindows = site.preferences.ShowMap = site.preferences.ShowMapOnAlarmCheck = true;
  site.preferences.PrintPreviewOn = true;  // trying the reports out must use no paper
  // This site object ends with the function, so the choices reach the main program only through
  // the database.
  site.preferences.Save(database);
  // The expanders come first because they tell where the doors are, which the later Door request
  // depends on.
  for (const RecordType type :
       {RecordType::Dgp, RecordType::TextWord, RecordType::Area, RecordType::Input, RecordType::ArmingStation,
        RecordType::Door, RecordType::RelayMap, RecordType::DoorGroup, RecordType::AreaGroup, RecordType::AlarmGroup,
        RecordType::User, RecordType::Lift, RecordType::AutomationZone, RecordType::Timers})
    TCommand(site, type).UploadAll(0);
  createPlans(site);
  createStaffCards(database);
  transaction.commit();
}

// The live events stand beside the alarms, and the plan of the site takes the rest.
WindowRegistry windows() {
  WindowRegistry windows = allWindows();
  // The registry is a copy, and only the place of these two windows differs from the usual one.
  // Both keys must exist in allWindows, since the result of find is dereferenced.
  for (const auto& [key, place] :
       {std::pair("TEventLogDlg", MonitorPlace::TopRight), {"TDrovaState", MonitorPlace::Middle}}) {
    WindowSpec window = *windows.find(key);
    window.place = place;
    windows.add(window);
  }
  return windows;
}

}  // namespace

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv);
  QCommandLineParser options;
  options.setApplicationDescription("The main program on a site of three simulated panels.");
  options.addHelpOption();
  options.addPositionalArgument("folder", "Where the site is kept; \"demonstration\" without it.", "[folder]");
  options.process(application);
  const QDir folder(options.positionalArguments().value(0, "demonstration"));
  folder.mkpath(".");
  // Has to come before the first use of TRegistryKey and Settings below, so that they work with
  // the file in the site's folder.
  qputenv("MORVA_SETTINGS", folder.absoluteFilePath("settings.json").toUtf8());

  const DatabaseAlias alias{.database = folder.absoluteFilePath("morva.db")};
  TRegistryKey().Write("DatabasePath", folder.absolutePath());
  // The path is worked out and stored anew at each start, so a folder that has been moved is still
  // found.
  storeAlias(kSingleUserAlias, alias);
  if (checkDatabaseVersion(alias).age == DatabaseVersion::Age::Older) {
    QTextStream(stdout) << "The demonstration's site is of an older version, and is made anew." << Qt::endl;
    // The empty suffix stands for the database itself and comes last: if the removal is cut short,
    // the old database is still there and the next start begins the removal again. The panels'
    // memory goes too, as it belongs to the old site.
    for (const char* part : {"-wal", "-shm", "-panels", ""}) QFile::remove(alias.database + part);
  }
  // Also true just after the removal above, which is how an older site gets replaced.
  if (!QFile::exists(alias.database)) {
    Settings().setText("Communications", "OwnAddress", "127.0.0.1");
    createDatabase(alias);
    TMyDatabase database(alias);
    createSite(database);
  }

  // What the panels know outlasts the program, as it outlasts a power cut.
  const QString memory = alias.database + "-panels";
  // These pointers refer to panels that were added to the lines. Lines are declared before
  // buildings, so the buildings, which work on the panels, are destroyed first.
  std::vector<sim::SimulatedPanel*> panels;
  std::vector<std::unique_ptr<sim::UdpLine>> lines;
  std::vector<std::unique_ptr<sim::Demonstration>> buildings;
  try {
    for (int panel = 1; panel <= kPanels; ++panel) {
      lines.push_back(std::make_unique<sim::UdpLine>(addressOf(panel), kPort));
      panels.push_back(&lines.back()->add(settingsOf(panel, alias)));
      buildings.push_back(std::make_unique<sim::Demonstration>(*panels.back(), panel - 1));
      buildings.back()->live(20s);
    }
  } catch (const std::runtime_error& error) {
    QTextStream(stderr) << "Another demonstration runs, or a Morva that watches panels on the network: " << error.what()
                        << Qt::endl;
    return 1;
  }

  // Loading follows the construction of the buildings, so that remembered data comes on top of
  // what they set up. The stream holds the panels one after another without any mark, so the order
  // must be that of the saving below. On the first start there is no file, and the panels stay as
  // they are.
  if (QFile file(memory); file.open(QFile::ReadOnly)) {
    QDataStream in(&file);
    for (sim::SimulatedPanel* panel : panels) panel->load(in);
  }

  // The computer begins to call with the first login.
  const auto raiseFirstAlarm = [&] { buildings.front()->raiseAlarm(kFirstAlarm); };
  // The connection ends after its first signal, so later calls raise no further alarm. The inner
  // lambda refers to locals of main, which is fine as long as the event loop runs inside main.
  QObject::connect(
      panels.front(), &sim::SimulatedPanel::heard, &application,
      [&] { QTimer::singleShot(5s, &application, raiseFirstAlarm); }, Qt::SingleShotConnection);

  QTextStream(stdout) << "\nLog in as " << kOperator << " with the password " << kOperator << ".\n" << Qt::endl;
  Program program(application, windows());
  const int code = application.run([&] { program.start(); });
  // QSaveFile replaces the old file only on commit, so a failure while writing leaves the former
  // memory in place.
  if (QSaveFile file(memory); file.open(QFile::WriteOnly)) {
    QDataStream out(&file);
    for (const sim::SimulatedPanel* panel : panels) panel->save(out);
    file.commit();
  }
  return code;
}
