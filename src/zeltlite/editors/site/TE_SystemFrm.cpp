/*
 * Describes and runs the editor for the rows of ALRMSYS, with a modem console beneath the fields.
 * Saving first refuses or asks, then closes the other windows, writes the row, switches the other
 * systems off and makes the saved one current. An active system whose USB panel isn't found is
 * saved as inactive: ValidateRecord notes it in isSavedInactive_, complete applies it and saved
 * tells the user, so they depend on that order. Dialogs and the closing of windows can destroy the
 * form, which is why several methods check a QPointer before they go on.
 */
#include <QApplication>
#include <QLabel>
#include <QPointer>
#include <QVBoxLayout>
#include <cmath>

#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "core/records/SystemNumber.h"
#include "core/records/UnfinishedPlaces.h"
#include "core/site/PanelCommunications.h"
#include "core/work/IpMapping.h"
#include "core/work/UsbPanels.h"
#include "machine/devices/TUsbClass.h"
#include "windows/Listeners.h"
#include "windows/widgets/Pictures.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/site/ModemConsole.h"
#include "zeltlite/editors/site/TCloneSysFrm.h"
#include "zeltlite/editors/site/TSysOp.h"

using namespace fields;

namespace {

constexpr int kLeastPollTimeout = 20;
// At 200 ms a poll, 500 polls make a heartbeat timeout of 100 seconds.
constexpr int kPollsOfHeartbeat = 500;

// _HEARTBEATTIMEOUT is a mere label that fieldChanged works out from POLLRATE. The Send button
// depends on Quorvalink Pass-through being ticked and the system not being active.
const EditorSpec kSystems{
    .caption = "System",
    .help = 35,
    .recordType = RecordType::System,
    .table = "ALRMSYS",
    .transfers = false,
    .list = &TSysSrchlst,
    .report = "DoSystem_Report",
    .numberLabel = "System No",
    .number = kSystemNumber,
    .numberMissing = "System number must be entered",
    .notFound = "System does not exist\nWould you like to create it?",
    .pages = {{"",
               {{"",
                 {text("DESCRIPTION", "Description", 40), check("LIVESYSTEM", "Active System"),
                  check("DEFAULTSYSTEM", "Default System")}},
                {"Polling",
                 {number("POLLRATE", "Poll Rate", VFT_POLL_RATE).unit("ms").whenEmpty(200),
                  text("DIRECTPOLLTIMEOUT", "Poll Timeout", 3)
                      .digits()
                      .unit("Seconds")
                      .hint("Enter a value 20 or above")
                      .whenEmpty(30),
                  number("COMMANDTIMEOUT", "Command Timeout", VFT_COMMAND_TIMEOUT).unit("Seconds").initially(15),
                  label("_HEARTBEATTIMEOUT", "Heartbeat Timeout").unit("Seconds"),
                  check("IGNOREEVENTS", "Ignore Drovanteer events"),
                  check("ZEROADDRESS", "Zero Drova Address").emptied(),
                  check("QUORVAFLO", "Quorvalink Pass-through")
                      .button("Send", {is("QUORVAFLO", {1}), is("LIVESYSTEM", {0})})},
                 2},
                {"Dial Options",
                 {text("NUMRINGS", "Number of Rings", 2).digits().whenEmpty(3),
                  text("NUMCALLS", "Number Of Calls", 2).digits().whenEmpty(1),
                  text("REDIALATTEMPTSLIMIT", "Maximum Redial Attempts", 2).digits().initially(5).whenEmpty(3),
                  text("REDIALTIMEOUT", "Redial Timeout Between Calls", 2).digits().whenEmpty(14),
                  check("ANSMACDEFEAT", "Answering Machine Defeat")},
                 2}}}},
    .checks = {legalText("DESCRIPTION")},
};

// Systems, that is sites. Saving one makes it the current system, and when it is active its panels are polled.
class TE_SystemFrm : public TZeltForm, public ModemDisplay {
 public:
  TE_SystemFrm(Workspace& workspace, const EditorSpec& spec);

  void ShowModemStatus(const QString& text) override;
  void SetModemState(bool enableDial, const QString& text) override;
  void SetHangingUp(bool hangingUp) override;

 protected:
  // The window opens at the current system.
  QVariantList openingKey() const override { return {site().system()}; }
  void loaded() override;
  void fieldChanged(const QString& column) override;
  bool isFieldEnabled(const QString& column) const override;
  void buttonPressed(const QString& column) override;
  void mayChange() override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
  void WriteRecord(const Row& changes) override;
  void saved(const Row& changes) override;
  void HandleRefreshCode(int code) override;
  void Delete1Click() override;
  QString BuildCaption() const override;

 private:
  int panelCount() const;
  void showModem();
  void checkModems();
  void requireLine();
  void requireUnused();
  void checkPorts();
  bool lacksUsbPanel() const;
  void checkPollTimeout();
  void clone();

  // Created without a parent; adding it to the layout makes the form its parent, which then
  // deletes it.
  ModemConsole* modem_;
  bool isSavedInactive_ = false;  // for want of its USB panel
};

}  // namespace

extern const WindowSpec kSystemEditor = single(editor<TE_SystemFrm>("TE_SystemFrm", kSystems));

TE_SystemFrm::TE_SystemFrm(Workspace& workspace, const EditorSpec& spec)
    : TZeltForm(workspace, spec), modem_(new ModemConsole(workspace)) {
  layout()->addWidget(modem_);
  addButton(Picture::Clone, "Clone", [this] { clone(); });
  TVEdit* number = keyEdit("SYSTEMNO");
  // Only a typed 0 is refused here. An empty field has no number, which isn't equal to 0, and so
  // clears the refusal.
  connect(number, &QLineEdit::textEdited, number,
          [number] { number->setRefusal(number->number() == 0 ? "Cannot create system 0." : ""); });
  // Checked on leaving the field and not at each key, since typing 25 passes through 2, which is
  // too low. The refusal is thrown inside attempt because exceptions must not pass through Qt's
  // signals.
  connect(pages().control<TVEdit>("DIRECTPOLLTIMEOUT"), &TVEdit::left, this,
          [this] { attempt([&] { checkPollTimeout(); }); });
  connect(&workspace.communications(), &PanelCommunications::started, this, [this] { attempt([&] { showModem(); }); });
}

void TE_SystemFrm::ShowModemStatus(const QString& text) {
  modem_->ShowModemStatus(text);
}
void TE_SystemFrm::SetModemState(bool enableDial, const QString& text) {
  modem_->SetModemState(enableDial, text);
}
void TE_SystemFrm::SetHangingUp(bool hangingUp) {
  modem_->SetHangingUp(hangingUp);
}

QString TE_SystemFrm::BuildCaption() const {
  return QString("System %1 - %2").arg(recordNumber()).arg(pages().text("DESCRIPTION"));
}

int TE_SystemFrm::panelCount() const {
  return int(panels(database(), recordNumber()).size());
}

void TE_SystemFrm::loaded() {
  // Only a panel that is alone can have the address 0.
  if (!isNew() && stored().boolean("ZEROADDRESS") && panelCount() > 1)
    database().update("ALRMSYS", key(), {{"ZEROADDRESS", false}});
  // The heartbeat label has to be worked out for each record that is loaded; the same call also
  // hands the number of rings to the console.
  fieldChanged("POLLRATE");
  showModem();
}

void TE_SystemFrm::showModem() {
  // Has to be asked before showSystem, since a widget that gets disabled loses the keyboard. A new
  // system has no stored row and is shown as inactive.
  const bool hadKeyboard = modem_->isAncestorOf(QApplication::focusWidget());
  modem_->showSystem(recordNumber(), !isNew() && stored().boolean("LIVESYSTEM"));
  if (hadKeyboard && !modem_->isEnabled()) focusColumn("DESCRIPTION");  // or no key would work any more
}

void TE_SystemFrm::fieldChanged(const QString& column) {
  // The console gets at least 1 ring, even if the field says 0.
  if (column == "NUMRINGS" || column == "POLLRATE") modem_->setRings(std::max(1, pages().number("NUMRINGS")));
  if (column != "POLLRATE") return;
  const int rate = pages().number("POLLRATE");
  // Halves go to the even neighbour: 201 ms gives 100.5 and shows 100, 203 ms gives 101.5 and
  // shows 102. A rate of 0 empties the label.
  static_cast<QLabel*>(pages().field("_HEARTBEATTIMEOUT").widget)
      ->setText(rate == 0 ? QString() : QString::number(std::nearbyint(rate * kPollsOfHeartbeat / 1000.0)));
}

// Two panels can't share the address 0, so the box is open only to a system with one panel or
// none. loaded clears a tick that has outlived this rule.
bool TE_SystemFrm::isFieldEnabled(const QString& column) const {
  return column != "ZEROADDRESS" || panelCount() < 2;
}

// 20 passes and so does an empty field; a 5 is replaced by 30 before the refusal is thrown, since
// nothing after the throw would run.
void TE_SystemFrm::checkPollTimeout() {
  const auto typed = pages().control<TVEdit>("DIRECTPOLLTIMEOUT")->number();
  if (!typed || *typed >= kLeastPollTimeout) return;
  pages().setValue("DIRECTPOLLTIMEOUT", 30);
  throw Refusal{"Enter a Poll Timeout value 20 or above", "DIRECTPOLLTIMEOUT"};
}

void TE_SystemFrm::requireLine() {
  if (const QString refusal = workspace().lineRefusal(); !refusal.isEmpty()) throw Refusal{refusal};
}

void TE_SystemFrm::buttonPressed(const QString&) {
  requireLine();
  // The poll rate sent is the one on the page, saved or not. The answer may come when the form is
  // gone, so the callback holds a QPointer and drops the error in that case.
  SendIpMapping(database(), recordNumber(), pages().number("POLLRATE"),
                [self = QPointer<TE_SystemFrm>(this)](const QString& error) {
                  if (self && !error.isEmpty()) self->attempt([&] { throw Refusal{error}; });
                });
}

void TE_SystemFrm::mayChange() {
  requireLine();
  checkModems();
  // Saving starts the communications anew, which would break off a transfer.
  if (workspace().find("TE_FirmwareUpgradeFrm")) throw Refusal{"Firmware Upgrade form is open"};
}

// The ports searched are those of the current system, not of the record shown. A modem that is
// initialising only needs time, so it gets a message of its own; in any other busy state the user
// has to hang up.
void TE_SystemFrm::checkModems() {
  const PanelCommunications& communications = workspace().communications();
  if (!communications.isModemBusy()) return;
  for (const Row& port : database().rows("PORTS", {site().system()}))
    if (const auto modem = communications.modemState(port.integer("DEVICENO"));
        modem && modem->readiness == ModemState::Initialising)
      throw Refusal{"Please wait for the modem to initialise"};
  throw Refusal{"Please hang up the modem first"};
}

// Everything is asked before anything changes. The other windows belong to the system that is left.
void TE_SystemFrm::ValidateRecord(const Row& record) {
  const bool active = record.boolean("LIVESYSTEM");
  if (active) checkPorts();
  // With system 1 live, saving system 2 as active is refused and its tick removed, while saving it
  // as inactive needs a yes, because WriteRecord will switch system 1 off.
  for (const Row& other : database().rows("ALRMSYS")) {
    if (!other.boolean("LIVESYSTEM") || other.integer("SYSTEMNO") == recordNumber()) continue;
    if (active) {
      pages().setValue("LIVESYSTEM", false);
      inform(QString("You must deactivate system %1.\nbefore you can save this as the active system.")
                 .arg(other.integer("SYSTEMNO")));
      throw Stopped();
    }
    if (!confirm("Saving changes will deactivate system. Are you sure you wish to continue.", Buttons::NoByDefault))
      throw Stopped();
  }
  // Set anew at each attempt, so an earlier save without the panel leaves no trace.
  isSavedInactive_ = active && lacksUsbPanel();
  const QPointer<TE_SystemFrm> self(this);
  // Comes last, since closed windows can't be brought back by a later refusal. A window may refuse
  // to close, and the closing may take this form with it; either ends the save.
  if (!workspace().CloseAllChildWindows(this) || !self) throw Stopped();
}

// A port that another program holds would leave its panels unpolled.
void TE_SystemFrm::checkPorts() {
  for (const Row& port : database().rows("PORTS", {recordNumber()})) {
    const auto mode = CommsMode(port.integer("COMMSMODE"));
    const int com = comNumber(port);
    // Only Direct and Modem ports are tested. A COM that our own communications already use for
    // this port passes without IsPortPresent being asked.
    if ((mode != CommsMode::Direct && mode != CommsMode::Modem) ||
        workspace().communications().PortUsesCom(port.integer("DEVICENO"), com) || IsPortPresent(com))
      continue;
    throw Refusal{
        QString("Comm Port \"com%1\" could not be initialised.\nPort may be used by mouse or other device.").arg(com)};
  }
}

bool TE_SystemFrm::lacksUsbPanel() const {
  return HasUsbDrova(database(), recordNumber()) && GetUsbDrovanteerComPort() <= 0;
}

void TE_SystemFrm::complete(Row& changes) {
  // Overrides the tick that the user has set.
  if (isSavedInactive_) changes.set("LIVESYSTEM", false);
}

// At most one system is live.
void TE_SystemFrm::WriteRecord(const Row& changes) {
  // Stands ahead of both writes, so a refusal leaves the table as it was.
  if (const QString why = whyUnfinished(database(), {recordNumber()}); !why.isEmpty()) throw Refusal{why};
  TZeltForm::WriteRecord(changes);
  // Runs for an inactive system too, after which no system is live.
  database().execute("ALRMSYS", R"(UPDATE "ALRMSYS" SET "LIVESYSTEM" = 'F' WHERE "SYSTEMNO" <> ?)", {recordNumber()});
}

void TE_SystemFrm::saved(const Row&) {
  workspace().ChangeSystem(recordNumber());
  if (isSavedInactive_)
    site().shell.ShowMessageWindow(
        QString("No USB panel detected. Please connect panel.\r\n\r\nIf the panel is already connected, please "
                "disconnect and reconnect USB cable.\r\n\r\nNone of the Drovanteers is watched until you activate "
                "system %1 again.")
            .arg(recordNumber()));
}

// Ports or panels have changed, and with them what the modem can do and whether a panel is alone.
void TE_SystemFrm::HandleRefreshCode(int code) {
  if (code != 6000) return;
  // The new number of panels can open or close ZEROADDRESS, so the states of the fields are worked
  // out again after the console.
  showModem();
  refreshStates();
}

// The live system can be another than the current one: that of another workplace.
void TE_SystemFrm::requireUnused() {
  if (recordNumber() == site().system())
    throw Refusal{"Cannot DELETE Current System!\r\nPlease change to different system first."};
  // Read from the database and not from the loaded record, which may be older than a change made
  // at another workplace.
  if (database().find(table(), key()).value_or(Row()).boolean("LIVESYSTEM"))
    throw Refusal{QString("You must deactivate system %1 first.").arg(recordNumber())};
}

void TE_SystemFrm::Delete1Click() {
  requireUnused();
  if (!confirm("WARNING! ALL SYSTEM DATA WILL BE LOST!\r\nAre you Sure?", Buttons::NoByDefault)) throw Stopped();
  // The question can stay open for long, and meanwhile the system may have become live or current,
  // so both conditions are tested again just before the data goes.
  requireUnused();
  const QPointer<TE_SystemFrm> self(this);
  TSysOp::DeleteSystem(site(), recordNumber(), this);
  // If the form went away during the deletion, AfterDelete must not run on it.
  if (!self) throw Stopped();
  AfterDelete();
}

void TE_SystemFrm::clone() {
  // Unsaved changes are settled before the dialog opens, since the form moves to another record
  // afterwards.
  ConfirmSaveChanges();
  const QPointer<TE_SystemFrm> self(this);
  TCloneSysFrm dialog(site(), this);
  dialog.exec();
  // A newSystem of 0 means that no copy was made, and the form stays where it is.
  if (!self || dialog.newSystem() == 0) throw Stopped();
  window()->activateWindow();  // two dialogs closing at once can leave the keyboard to nobody
  GotoRecord({dialog.newSystem()});
}
