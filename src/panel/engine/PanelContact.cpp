/*
 * Follows each panel through silence and return, and compares what a returned panel says it is
 * with its record. lost() and loggedIn() mark the two ends of a silence: they turn the flags in
 * TDrova, store an event of this computer's own and tell the windows. Panels still to be asked
 * collect in unasked_, and catchUp() turns them into questions in the command queue. With the
 * answers, storeType() must come before check(), since it does nothing once isChecked is set.
 * check() either deactivates the panel or goes on to the offers of synchronisation and names,
 * whose answers stay in answers_ beyond the life of the engine.
 */
#include "panel/engine/PanelContact.h"

#include <QPointer>

#include "base/ByteWriter.h"
#include "base/PanelTime.h"
#include "core/records/UnseenRecords.h"
#include "core/site/Marks.h"
#include "core/work/transfers/Transfers.h"
#include "panel/engine/Engine.h"

namespace {

// Stands behind the four bytes of the time stamp in a record from storeEvent(); one of the two
// kinds below is the last byte.
constexpr quint8 kComputerEvent = 255;
constexpr quint8 kLost = 200;
constexpr quint8 kReturned = 201;

using enum RecordType;

// Read from the panel, then written to it, in this order.
constexpr RecordType kUploaded[] = {CommDevice, CommPath};
// The types in kUploaded aren't repeated here, so what was just read from the panel isn't written
// back by the same transfer. User is absent too: Synchronise() only marks that type as seen.
constexpr RecordType kDownloaded[] = {TextWord,
                                      SystemOptions,
                                      Input,
                                      Area,
                                      ArmingStation,
                                      Dgp,
                                      AlarmGroup,
                                      Timers,
                                      TimeZone,
                                      RelayMap,
                                      AutoAccessSecure,
                                      AreaLink,
                                      InputShunt,
                                      SoftTimeZone,
                                      MacroLogic,
                                      DoorGroup,
                                      FloorGroup,
                                      Vault,
                                      Holiday,
                                      EventFlags,
                                      BatteryTest,
                                      ClockCorrection,
                                      SecurityPasswordAttempts,
                                      AlarmPrinter,
                                      UserCategory,
                                      AutoReset,
                                      NextService,
                                      CustomRas,
                                      DoorController,
                                      ControllerMacro,
                                      PanelLinkEventMap,
                                      PanelLinkRelayMap,
                                      RasLeds,
                                      PanelLink,
                                      IpConfiguration,
                                      AreaGroup,
                                      EventFlagName,
                                      AutomationZone};

// A question that waits since before a restart isn't queued twice: there are only a thousand ids for them.
bool waitsUnsent(TDataModule1& site, const Command& question) {
  // Only a row whose TRANSCOUNT is still null counts. A question that has been sent before doesn't
  // keep a new one out of the queue.
  return !site.database
              .select("CMDQUE",
                      R"(SELECT "COMMANDID" FROM "CMDQUE" WHERE "SYSTEMNO" = ? AND "DROVANO" = ? AND "DEVSTRTNO" = 0
                         AND "DEVFNSHNO" = 0 AND "DEVTYPE" = ? AND "REQTYPE" = ? AND "TRANSCOUNT" IS NULL)",
                      {site.system(), question.panel, int(question.record), int(question.request)})
              .empty();
}

// The editor changes a type only to a newer one, and a Drovanteer that is deleted takes its programming along.
QString remedyFor(TDataModule1& site, const TDrova& panel) {
  // check() brings two kinds of mismatch here, and the order of the tests tells them apart. In
  // this first case the panel is newer than its record or can keep names that the record doesn't
  // expect, so the editor can still move the type upwards.
  if (site.isV8(panel.number) || panel.node.options & NodeReport::kEntityNames)
    return "Make the system inactive, and correct the Drovanteer Type in Admin, Drovanteer.";
  // The record isn't V8 here and the panel is a Drovanteer10, so the type fits. What is wrong is
  // that the record has node type 2 while the panel reports no entity names.
  if (panel.node.isDrovanteer10())
    return "Upgrade its firmware to V10-06 or newer: Control, Firmware Upgrade. Otherwise it must be deleted in Admin, "
           "Drovanteer, with all that is programmed for it here, and added anew with the right Drovanteer Type.";
  // What is left is an older panel under a record for a newer one. Without a record isConverted is
  // false, and the advice is to delete and add anew.
  const auto record = site.database.find("DROVA", {site.system(), panel.number});
  const bool isConverted = record && !record->boolean("SYNCHRONISED", true);  // for a panel that isn't there yet
  return isConverted
             ? "Make the system inactive, and connect the new Drovanteer: this is still the one from before the "
               "conversion."
             : "Make the system inactive, and delete the Drovanteer in Admin, Drovanteer. Then add it anew with "
               "the right Drovanteer Type.";
}

// To all panels that keep names.
void sendNames(TDataModule1& site) {
  // The update is handed over with the transfer instead of being run here. It covers the same
  // panels that offerNames() would ask about, so that one answer settles them all.
  Transfer transfer{.queued = [&site] {
    site.database.execute("DROVA", R"(UPDATE "DROVA" SET "DOWNLOADEDNAMES" = 'T' WHERE "SYSTEMNO" = ? AND "MODE" > 0
                                      AND "DOWNLOADEDNAMES" = 'F' AND "NODETYPE" = 2)",
                          {site.system()});
  }};
  for (const RecordType type : typesWithDescriptions())
    transfer.parts.push_back({TransferDirection::DownloadDescriptions, type});
  queueTransfer(site, transfer);
}

}  // namespace

// The record has six bytes: four of time stamp, then 255, then the kind. A silence thus ends in
// 255 200, a return in 255 201.
void PanelContact::storeEvent(const TDrova& panel, quint8 kind) {
  ByteWriter record;
  record.number(stampOfOwnEvent(QDateTime::currentDateTime()), 4).byte(kComputerEvent).byte(kind);
  engine_.events.storeOwnEvent(panel.number, record.data());
}

// While the database is away, the password that was read last serves.
const QByteArray& PanelContact::login(TDrova& panel) {
  // attempt() catches what the database throws, so panel.login keeps its last value. It also keeps
  // it when no record is found.
  engine_.attempt([&] {
    if (const auto row = engine_.site.database.find("DROVA", {engine_.system, panel.number}))
      panel.readLogin(*row, engine_.options.defaultSecurityPassword);
  });
  return panel.login;
}

// One that was never heard is missed only on a steady line: the others wait to be called or plugged in.
void PanelContact::lost(TDrova& panel) {
  // May be called again and again during one silence. The two exchanges let the log line, the
  // lamp, the event and the signal through once, until loggedIn() clears both flags.
  const auto& port = engine_.portOf(panel);
  panel.isLoggedIn = false;
  const bool wasHeard = !std::exchange(panel.isSilent, true);
  // The order matters: on a port that isn't steady, a panel that was silent already returns before
  // isMissed is touched. So after hungUp() a later call stays quiet there, whereas on a steady
  // port it would still report the panel.
  if (!(wasHeard || port.isSteady()) || std::exchange(panel.isMissed, true)) return;
  port.LogStatus(panel, "Drovanteer Not Responding");
  if (port.isSteady()) engine_.site.shell.setPortLamp(port.number, PortLamp::Fault);
  storeEvent(panel, kLost);
  emit engine_.panelChanged(panel.number);
}

// Its control commands wait until it is back, however long. So the operator is told, who may delete them.
void PanelContact::cutOff(TDrova& panel) {
  // The count below is told even if the panel wasn't logged in, because commands can wait for one
  // that never answered.
  if (panel.isLoggedIn) lost(panel);
  if (const int waiting = engine_.site.queue.waitingControls(engine_.system, panel.number))
    engine_.site.shell.LogToMessageWindow(
        QString(
            "Drovanteer %1 is cut off. Control commands that still wait for it: %2. They are carried out when it is "
            "back, however late that is, unless they are deleted in the Command Queue.")
            .arg(panel.number)
            .arg(waiting));
}

// It isn't missed, and no alarm is raised, if it has said that it has no more to tell. Otherwise it was cut off.
void PanelContact::hungUp(TDrova& panel) {
  // If the panel hasn't told all, the first test returns and isLoggedIn stays as it was, so that
  // cutOff() can still report it as lost. Otherwise isSilent is set without isMissed or an event,
  // and the next login counts as a return with all that loggedIn() does for one.
  if (!std::exchange(panel.hasToldAll, false) || !std::exchange(panel.isLoggedIn, false)) return;
  panel.isSilent = true;
  emit engine_.panelChanged(panel.number);
}

// The message isn't held back by the flags in lost(): it appears with each call, also when the
// panel has long been missed.
void PanelContact::refusesLogin(TDrova& panel) {
  lost(panel);
  engine_.site.shell.LogToMessageWindow(
      QString("Drovanteer %1 refuses the login and is not watched: check its password under Admin, Drovanteer.")
          .arg(panel.number));
}

// It may be another panel now, or the same one with other firmware. It is polled whatever the database says: only so
// does an alarm that can't be stored come to light.
void PanelContact::loggedIn(TDrova& panel) {
  // Two cases are told apart. A panel that logs in anew without having been silent is only noted
  // in unasked_, and the method ends two lines further on; a later catchUp() asks it. One that was
  // silent gets the whole treatment below.
  const bool hasStartedAnew = !std::exchange(panel.isLoggedIn, true);  // maybe too soon to be missed
  if (hasStartedAnew && panel.node.isKnown()) unasked_.insert(panel.number);
  if (!std::exchange(panel.isSilent, false)) return;
  panel.isMissed = false;
  panel.isToldToWait = false;
  panel.unanswered = 0;
  engine_.events.panelReturned(panel.number);
  unasked_.insert(panel.number);
  storeEvent(panel, kReturned);
  // A failure here is told and goes no further, so the log line and the signal still follow.
  engine_.attempt([this] { catchUp(); });
  engine_.portOf(panel).LogStatus(panel, "Drovanteer Back On Line");
  emit engine_.panelChanged(panel.number);
}

// The questions that a panel hasn't answered yet go too, and are asked again.
void PanelContact::queueIsCleared() {
  // This only notes the panels; catchUp() queues the questions. Silent panels are left out because
  // loggedIn() notes them when they return, and deactivated ones because fitsRecord is false.
  for (const auto& port : engine_.ports())
    for (const auto& panel : port->panels()) {
      // A negative build means that the version hasn't been told yet. Either answer missing is
      // enough to ask all questions again.
      const bool isKnown = panel->node.isKnown() && panel->build >= 0;
      if (!isKnown && !panel->isSilent && panel->fitsRecord) unasked_.insert(panel->number);
    }
}

void PanelContact::catchUp() {
  // While the queue is being cleared the numbers stay in unasked_, since new questions could be
  // cleared away with the rest.
  if (unasked_.empty() || engine_.site.queue.isClearing()) return;
  Transaction transaction(engine_.commits.join());
  for (const int panel : unasked_) askWhatItIs(*engine_.panel(panel));
  transaction.commit();
  // The set is emptied as soon as the questions are written, but the shared commit can still fail.
  // Then the numbers come back, merged with those that were added meanwhile. If something throws
  // before this line, unasked_ hasn't been touched.
  engine_.commits.afterwards({}, [this, asked = std::exchange(unasked_, {})](const DatabaseError&) {
    unasked_.insert(asked.begin(), asked.end());
  });
}

// isUpgraded makes deactivate() explain a mismatch by the upgrade and not by remedyFor().
// fitsRecord is set again because the earlier verdict was about the old firmware.
void PanelContact::firmwareChanged(TDrova& panel) {
  panel.isUpgraded = panel.fitsRecord = true;
  askWhatItIs(panel);
}

// The old reports are dropped first, even if no question is added, because the answers to come may
// describe another panel.
void PanelContact::askWhatItIs(TDrova& panel) {
  panel.forgetReports();
  std::vector<Command> questions{{.request = RequestType::GetNodeType,
                                  .record = RecordType::Node,
                                  .panel = panel.number,
                                  .description = "Get Node Type"},
                                 {.request = RequestType::DrovanteerVersion,
                                  .record = RecordType::DrovanteerVersion,
                                  .panel = panel.number,
                                  .description = "Get Drovanteer Version"},
                                 {.request = RequestType::Upload,
                                  .record = RecordType::Time,
                                  .panel = panel.number,
                                  .description = "Get Drovanteer Time"}};
  // Each question is looked up by itself: if only the one for the version still waits from before,
  // the other two are queued.
  std::erase_if(questions, [this](const Command& question) { return waitsUnsent(engine_.site, question); });
  engine_.site.queue.AddCommands(questions);
}

// Within the turn's shared commit, since a thousand panels may tell it at once.
void PanelContact::storeType(const TDrova& panel) {
  if (panel.isChecked || panel.isSilent || engine_.site.isV8(panel.number)) return;
  const QVariantList key{engine_.system, panel.number};
  // Compared before writing, so that a panel with an unchanged type costs no update. A missing
  // record reads as -1.
  if (engine_.site.database.find("DROVA", key).value_or(Row()).integer("FIRMWARETYPE", -1) != panel.node.nodeType)
    engine_.commits.join().update("DROVA", key, {{"FIRMWARETYPE", panel.node.nodeType}});
}

void PanelContact::check(TDrova& panel) {
  // Does nothing until the node is known, and then judges once.
  if (panel.isChecked || panel.isSilent) return;
  const bool isV8 = engine_.site.isV8(panel.number);
  const int recorded = engine_.site.GetNodeType(panel.number);
  // The two must differ: a V8 record with an older panel gives true != false and fits, a V8 record
  // with a Drovanteer10 gives true != true and doesn't.
  const bool typeFits = isV8 != panel.node.isDrovanteer10();
  // Node type 2 and the entity names option must come together. Type 2 without the option is a
  // mismatch, and so is the option under any other type.
  const bool optionsFit = (recorded == 2) == ((panel.node.options & NodeReport::kEntityNames) != 0);
  if (!panel.node.isKnown()) return;
  // Set before the outcome is dealt with, so that further reports don't bring the same message
  // again. An unknown node has returned above and can still be checked later.
  panel.isChecked = true;
  if (!typeFits || !optionsFit) return deactivate(panel);
  if (panel.node.memoryKind > 0 && !panel.hasUserMemory) tellUnknownUsers(panel);
  if (!isV8) offerSynchronisation(panel.number);
}

// Its doors go by the users in the module alone.
void PanelContact::tellUnknownUsers(const TDrova& panel) {
  // Only a message: fitsRecord stays as it is, and check() goes on to the offers.
  engine_.site.shell.LogToMessageWindow(
      QString("Drovanteer %1 has a KVZ, though its record says no: it lets in people whom Morva doesn't know, and whom "
              "it can't shut out. Make the system inactive, tick \"KVZ installed\" under Admin, Drovanteer, and upload "
              "the users.")
          .arg(panel.number));
}

void PanelContact::deactivate(TDrova& panel) {
  // Set before the signal, so that whoever handles panelChanged finds the new state.
  panel.fitsRecord = false;
  engine_.site.shell.setPortLamp(engine_.portOf(panel).number, PortLamp::Fault);
  emit engine_.panelChanged(panel.number);
  const QString text =
      QString("System %1 Drovanteer %2: Drovanteer type / feature mismatch").arg(engine_.system).arg(panel.number);
  engine_.site.events.AddInternalAlarm(text);
  if (panel.isUpgraded) {
    engine_.site.shell.showError(
        QString("System %1 Drovanteer %2 has just been upgraded. Please update the panel type via Main Menu Admin > "
                "Drovanteer.\r\n\r\nNote that The Drovanteer has been deactivated.")
            .arg(engine_.system)
            .arg(panel.number));
    return;
  }
  engine_.site.shell.showError(text + ". The Drovanteer has been deactivated.\n\n" + remedyFor(engine_.site, panel));
}

// Records that came from an older system may not be what the panels hold.
void PanelContact::offerSynchronisation(int panel) {
  // Every way out that doesn't synchronise or wait for an answer leads to offerNames(), so the
  // names are offered whatever becomes of the synchronisation.
  const auto record = engine_.site.database.find("DROVA", {engine_.system, panel});
  const bool isWanted = record && !record->boolean("SYNCHRONISED", true);
  if (!isWanted || answers_->MigrationSyncAsked == OperatorAnswers::No) return offerNames(panel);
  if (answers_->MigrationSyncAsked == OperatorAnswers::Yes) return Synchronise(panel);
  const ShellServices& shell = engine_.site.shell;
  if (!shell.allowed("Installer2") || !shell.allowed("Installer3")) return offerNames(panel);  // upload and download
  // Noted before the next test, because panels that come while the question is open must wait too.
  // The first finds NotAsked, sets Asked and asks; the second finds Asked and returns, with its
  // number in the list.
  unsynchronised_.push_back(panel);
  if (std::exchange(answers_->MigrationSyncAsked, OperatorAnswers::Asked) == OperatorAnswers::Asked) return;
  const QString whenRestored =
      "If the database was restored, a panel that had been converted before holds newer programming: answer No, and "
      "upload it (File, Upload from Drovanteer(s), Installer & Users).\r\n\r\n";
  engine_.site.shell.ask(
      "Morva has detected that one or more Drovanteer10 panels has not been synchronised after migration.\r\n\r\nIt is "
      "strongly recommended that the panels are synchronised to ensure that the programming in Morva matches the "
      "programming in the panel.\r\n\r\n" +
          (mayBeRestored(*record) ? whenRestored : QString()) + "Do you wish to proceed with panel synchronisation?",
      [engine = QPointer(&engine_), answers = answers_](bool yes) {
        // The answer is kept even if the engine is gone by now: the lambda shares ownership of the
        // answers, while the QPointer turns null with the engine.
        answers->MigrationSyncAsked = yes ? OperatorAnswers::Yes : OperatorAnswers::No;
        if (!engine) return;
        engine->attempt([&contact = engine->contact] {
          // The list is emptied before the loop. With the answer now Yes or No, each panel takes
          // one of the early returns and isn't put back.
          for (const int panel : std::exchange(contact.unsynchronised_, {})) contact.offerSynchronisation(panel);
        });
      });
}

// The new panel has no users of its own yet, so nothing has to be uploaded before they are sent to it.
void PanelContact::Synchronise(int panel) {
  // The flag and the mark for the users are set by the callback that goes with the transfer, not
  // here. It captures the panel's number by value, as it may run after this method has ended.
  Transfer transfer{.panel = panel, .queued = [&site = engine_.site, panel] {
                      site.database.update("DROVA", {site.system(), panel}, {{"SYNCHRONISED", true}});
                      markSeen(site.database, site.system(), panel, User);
                    }};
  for (const RecordType type : kUploaded) transfer.parts.push_back({TransferDirection::Upload, type});
  for (const RecordType type : kDownloaded) transfer.parts.push_back({TransferDirection::Download, type});
  queueTransfer(engine_.site, transfer);
  offerNames(panel);
}

void PanelContact::offerNames(int panel) {
  TDataModule1& site = engine_.site;
  const auto record = site.database.find("DROVA", {engine_.system, panel});
  // A missing record counts as nothing to offer. Only node type 2 keeps names, which check() has
  // compared with the panel's own report.
  const bool isWanted = record && !record->boolean("DOWNLOADEDNAMES", true) && site.GetNodeType(panel) == 2;
  if (!isWanted || !site.shell.allowed("DownloadDescriptions")) return;
  const QString system = QString::number(engine_.system);
  // The mark in the database outlasts the program and holds for one system; the flag lasts until
  // the program ends. The exchange lets only the first panel ask, which is enough because
  // sendNames() serves all.
  if (Marks(site.database).find(kNamesRefused, system) || std::exchange(answers_->MigrationNamesAsked, true)) return;
  site.shell.ask("Do you wish to download descriptions (entity names) to Drovanteer10 (post V10-06) panels?",
                 [engine = QPointer(&engine_), system](bool yes) {
                   if (!engine) return;
                   engine->attempt([&] {
                     yes ? sendNames(engine->site) : Marks(engine->site.database).set(kNamesRefused, system);
                   });
                 });
}
