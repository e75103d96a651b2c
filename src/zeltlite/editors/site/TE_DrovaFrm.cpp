/*
 * Edits panels, that is how each is reached, its model and its card format, and converts its
 * records when another model takes its place. While the operator types, fieldChanged keeps
 * dependent fields in step. For a save, ValidateRecord checks the route and port and asks the
 * questions, WriteRecord stores and converts, and saved tells what remains to be done. What
 * WriteRecord finds out reaches saved through members, and comparing stored() with the fields
 * shows what is changing.
 */
#include <QCursor>
#include <QLabel>
#include <QMenu>
#include <QPointer>
#include <QRegularExpression>
#include <QToolButton>

#include "base/CardFormats.h"
#include "base/Texts.h"
#include "core/conversion/PanelConversion.h"
#include "core/records/CommsModes.h"
#include "core/records/Panels.h"
#include "core/records/UnfinishedPlaces.h"
#include "core/records/UnseenRecords.h"
#include "core/site/PanelCommunications.h"
#include "core/users/UserFunctions.h"
#include "core/work/UsbPanels.h"
#include "core/work/defaults/DefaultTimeZone.h"
#include "machine/secrets/DefaultSecurityPassword.h"
#include "windows/dialogs/TMessageForm.h"
#include "windows/lists/PickList.h"
#include "windows/widgets/bound/TComboBox_M.h"
#include "windows/widgets/bound/TRadioGroup_M.h"
#include "windows/widgets/bound/TVEdit.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/SecurityPasswordFault.h"
#include "zeltlite/editors/site/TSysOp.h"

using namespace fields;

namespace {

constexpr int kPathAuthentication = 1;
// Counted from 0, so it is the second entry of KVZFormats, whose order cardFormats keeps.
constexpr int kUsualFormatsPlace = 1;  // its place in the list
constexpr int kStations = 16;          // teach devices up to this number are arming stations, the others doors
constexpr int kPanelDescription = 16;  // the expander number under which a panel's own description travels

// The code identifies an entry, and showCardFormat looks it up by that; the name is what the
// operator reads.
ListItems cardFormats() {
  ListItems items;
  for (const TKVZType& format : KVZFormats()) items.push_back({format.Code, format.Name});
  return items;
}

// The modes have to stand in the order of DialStyle, because the field's number is cast to it.
// _TEACHDEVICE is no column but a label that showTeachDevice fills.
const EditorSpec kPanels{
    .caption = "Drovanteer",
    .help = 50,
    .recordType = RecordType::Drovanteer,
    .table = "DROVA",
    .transfers = false,
    .list = &TDrovaSrchlst,
    .report = "DoSuDrovanteer_Report",
    .allUsed = "All Drovanteers are currently used.\nPlease delete one or more entries if required.",
    .lockedWhileLive = true,
    .describedInCaption = false,
    .notice = {5000, 6000},
    .pages =
        {{"&Drovanteer",
          {{"",
            {text("DESCRIPTION", "Description", 40), text("LOCATION", "Location"), text("PHONENO", "Phone No"),
             combo("NODETYPE", "Drovanteer Type",
                   {{2, "Drovanteer10"}, {0, "Drovanteer10 (pre V10-06)"}, {1, "Drovanteer V8"}})}},
           {"", {radio("MODE", "Mode", numbered({"None", "Direct", "Multi-Ring", "Call Back", "UDP/IP", "USB"}), 3)}},
           {"",
            {text("PORT", "Port", 3).digits(),
             panelNumber("ADDRESS", "Address").hint("Computer Address = Drovanteer Number (Read Only Field)"),
             text("ROUTE", "Route Address", 5),
             combo("AUTHENTICATIONMETHOD", "Authentication", numbered({"Security Password", "Path Authentication"}))
                 .initially(0),
             secret("SECPASSWD", "Security Password", 10)
                 .enabledWhen({isNot("AUTHENTICATIONMETHOD", {kPathAuthentication})}),
             text("USERNAME", "User Name", 30).enabledWhen({is("AUTHENTICATIONMETHOD", {kPathAuthentication})}),
             secret("PASSWORD", "Password", 16).enabledWhen({is("AUTHENTICATIONMETHOD", {kPathAuthentication})}),
             check("KVZINSTALLED", "KVZ installed"), check("QUORVAFLO", "Quorvalink Pass-through")}}}},
         {"&Options",
          {{"",
            {text("KVZTEACHDEVICE", "KVZ Teach Device", 4).digits(), label("_TEACHDEVICE", ""),
             note("KVZ Teach Device identifies the number given to a RAS or Door which will be used to read the card "
                  "data for direct input into selected Raw Card Data fields of a currently displayed user.")}},
           {"",
            {combo("KVZFORMAT", "KVZ Format", cardFormats()).keptByNew(),
             note("KVZ Format describes how the card data for this Drovanteer is organised into its Sitecode and Card "
                  "No. constituent parts.")}}}}},
    .checks = {legalText("DESCRIPTION"),
               legalText("USERNAME"),
               legalText("PASSWORD"),
               notEmpty("NODETYPE", "Drovanteer type cannot be blank"),
               {"SECPASSWD",
                [](const Row& record, TDataModule1&) { return securityPasswordFault(record.text("SECPASSWD")); }},
               notEmpty("MODE", "Mode must be selected")},
};

// Panels: how each is reached, and of what model it is.
class TE_DrovaFrm : public TZeltForm {
 public:
  TE_DrovaFrm(Workspace& workspace, const EditorSpec& spec);

 protected:
  void loaded() override;
  void fieldChanged(const QString& column) override;
  bool isFieldEnabled(const QString& column) const override;
  void ValidateRecord(const Row& record) override;
  void complete(Row& changes) override;
  void WriteRecord(const Row& changes) override;
  void saved(const Row& changes) override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;
  void Delete1Click() override;

 private:
  std::optional<PanelModel> shownModel() const;
  bool isModelStored() const;
  bool isStoredAs(PanelModel model) const;
  void modelChosen();
  void authenticationChosen();
  void showCardFormat();
  void showModeHints();
  void showTeachDevice();
  void pickTeachDevice();
  void checkRoute(const Row& record);
  void checkPort(const Row& record);
  void writePanel(Row changes);
  void transferDescriptions(RequestType request);
  void takeCards();
  bool hasNumberedCards(const QString& whose) const;
  bool isConverting() const;
  void checkCardFormat();
  void askAboutConversion();
  Answer askAboutInputNumbers();

  bool asksAboutKvz_ = false;  // a V8 panel has been chosen, and nobody has said whether its KVZ module is there
  // The answer from askAboutConversion, kept until writePanel hands it to the conversion.
  InputNumbers inputNumbers_ = InputNumbers::Renumbered;
  std::optional<ConversionSummary> converted_;  // by the save that is under way
  bool comesIntoUse_ = false;                   // likewise
  QList<int> withoutPin_;                       // likewise
  bool hasNewModule_ = false;                   // likewise
};

}  // namespace

extern const WindowSpec kPanelEditor = editor<TE_DrovaFrm>("TE_DrovaFrm", kPanels);

TE_DrovaFrm::TE_DrovaFrm(Workspace& workspace, const EditorSpec& spec) : TZeltForm(workspace, spec) {
  button(EditorCommand::Upload)->setToolTip("Upload only the description (Ctrl+U). The rest: File, Upload");
  button(EditorCommand::Download)->setToolTip("Download only the description (Ctrl+D). The rest: File, Download");
  // The format is the last thing that the conversion of a V8 panel needs.
  connect(
      pages().control<TComboBox_M>("KVZFORMAT"), &QComboBox::activated, this,
      [this] {
        // Takes up the save that checkCardFormat has stopped to have a format chosen. Qt sends
        // activated only for the operator's choice, so setCurrentIndex in showCardFormat starts no
        // save. Being queued, this runs after the box has finished with the choice.
        if (isConverting() && isStoredAs(PanelModel::V8)) run(EditorCommand::Save);
      },
      Qt::QueuedConnection);
  auto* port = pages().control<TVEdit>("PORT");
  port->setPick([this, port] {
    attempt([&] {
      // The edit may be gone by the time the pick list closes.
      const QPointer<TVEdit> edit(port);
      const auto row = pickFixed(this->workspace(), TPortSrchlst, 0, this);
      if (edit && row) edit->setNumber(row->device);
    });
  });
  pages().control<TVEdit>("KVZTEACHDEVICE")->setPick([this] { attempt([&] { pickTeachDevice(); }); });
  // A number that is typed gets its description when the operator leaves the edit.
  connect(pages().control<TVEdit>("KVZTEACHDEVICE"), &TVEdit::left, this, &TE_DrovaFrm::showTeachDevice);
}

std::optional<PanelModel> TE_DrovaFrm::shownModel() const {
  // An empty type can't be read as 0, since that is a type of its own; -1 stands for it.
  const int type = pages().number("NODETYPE", -1);
  return type < 0 ? std::nullopt : std::optional(modelOfNodeType(type));
}

// A saved panel whose type is empty counts as having no model, so choosing its first one is
// neither a downgrade nor a conversion.
bool TE_DrovaFrm::isModelStored() const {
  return !isNew() && !stored().isNothing("NODETYPE");
}

bool TE_DrovaFrm::isStoredAs(PanelModel model) const {
  return isModelStored() && modelOfNodeType(stored().integer("NODETYPE")) == model;
}

void TE_DrovaFrm::loaded() {
  // Cleared for each record, or a question left open by the last panel would be asked about this
  // one.
  asksAboutKvz_ = false;
  if (isNew()) pages().setValue("SECPASSWD", defaultSecurityPassword());
  // An empty optional also differs from V8, so whether there is a model has to be asked
  // separately. The newer models always count as having KVZ, and isFieldEnabled locks the box for
  // them.
  if (shownModel() && shownModel() != PanelModel::V8) pages().setValue("KVZINSTALLED", true);
  showCardFormat();
  showModeHints();
  showTeachDevice();
}

// Codes count in any case of letters. One that is unknown shows the usual format, which the next save stores.
void TE_DrovaFrm::showCardFormat() {
  auto* formats = pages().control<TComboBox_M>("KVZFORMAT");
  // A saved panel's code is taken from the stored record, so one that the list doesn't know can be
  // told from a known one.
  const QString code = isNew() ? pages().text("KVZFORMAT") : stored().text("KVZFORMAT");
  const int place = formats->findData(code, Qt::UserRole, Qt::MatchFixedString);
  // findData gives -1 for a code that isn't in the list.
  formats->setCurrentIndex(place < 0 ? kUsualFormatsPlace : place);
}

void TE_DrovaFrm::fieldChanged(const QString& column) {
  attempt([&] {
    // Whoever sets the box has answered the question, so ValidateRecord doesn't ask it.
    if (column == "KVZINSTALLED") asksAboutKvz_ = false;
    // Comes first, since it may put the old type back; the two steps below must go by the type
    // that stays.
    if (column == "NODETYPE") modelChosen();
    if (column == "NODETYPE" || column == "AUTHENTICATIONMETHOD") authenticationChosen();
    if (column == "NODETYPE" || column == "MODE") showModeHints();
  });
}

void TE_DrovaFrm::modelChosen() {
  if (!shownModel()) return;
  // No stored newer panel goes back to V8. If type 0 is stored and V8, type 1, is chosen, the
  // field returns to 0 and nothing else changes.
  if (shownModel() == PanelModel::V8 && isModelStored() && !isStoredAs(PanelModel::V8)) {
    pages().setValue("NODETYPE", stored().value("NODETYPE"));
    return inform("Downgrade is not supported.");
  }
  if (shownModel() != PanelModel::V8) pages().setValue("KVZINSTALLED", true);
  // Set last, since a change of KVZINSTALLED clears it again in fieldChanged.
  asksAboutKvz_ = shownModel() == PanelModel::V8;
}

void TE_DrovaFrm::authenticationChosen() {
  // While no type is chosen the optional is empty and equals no model, so path authentication is
  // taken back then, too.
  if (pages().number("AUTHENTICATIONMETHOD") != kPathAuthentication || shownModel() == PanelModel::Drovanteer10) return;
  pages().setValue("AUTHENTICATIONMETHOD", 0);
  inform("Path user authentication is not applicable to Drovanteer type.");
}

void TE_DrovaFrm::showModeHints() {
  auto* mode = pages().control<TRadioGroup_M>("MODE");
  // USB can be chosen only once the type is known and isn't V8.
  mode->setItemEnabled(int(DialStyle::Usb), shownModel() && shownModel() != PanelModel::V8);
  mode->setToolTip(DialStyle(pages().number("MODE")) == DialStyle::CallBack
                       ? "Set MODEM initialisation string to disable Auto-Answer."
                       : "");
}

bool TE_DrovaFrm::isFieldEnabled(const QString& column) const {
  if (column == "KVZINSTALLED") return shownModel() == PanelModel::V8;
  // Once Drovanteer10 is stored the type is fixed. The other types stay open, so that such a panel
  // can be converted.
  if (column == "NODETYPE") return !isStoredAs(PanelModel::Drovanteer10);
  return true;
}

void TE_DrovaFrm::ValidateRecord(const Row& record) {
  // The flag is cleared before the question, so a save that is stopped further on doesn't ask
  // again. The answer must be in its field before askAboutConversion, as checkCardFormat reads it.
  if (std::exchange(asksAboutKvz_, false)) pages().setValue("KVZINSTALLED", confirm("Is KVZ installed?"));
  checkRoute(record);
  checkPort(record);
  if (isConverting()) askAboutConversion();
}

void TE_DrovaFrm::checkRoute(const Row& record) {
  const QString route = record.text("ROUTE");
  if (route.isEmpty()) return;
  // Only a new or changed route is compared with the other panels', so one that is stored twice
  // already doesn't hold up other changes. That it consists of digits is checked every time.
  if (isNew() || stored().text("ROUTE") != route)
    for (const Row& other : panels(database(), system()))
      if (other.integer("DROVANTEERNO") != panel() && other.text("ROUTE") == route)
        throw Refusal{QString("Route Address %1 used by Drovanteer %2").arg(route).arg(other.integer("DROVANTEERNO")),
                      "ROUTE"};
  if (!QRegularExpression("^[0-9]+$").match(route).hasMatch()) throw Refusal{"Invalid route address entered", "ROUTE"};
}

void TE_DrovaFrm::checkPort(const Row& record) {
  if (record.isNothing("PORT")) {
    // Cancel goes back to the port. OK carries on without one: the mode becomes None, and the
    // checks of the port below don't apply.
    if (!confirm("The port number is blank. Saving a drovanteer without a port\r\nis not recommended. Do you want to "
                 "set a port (Cancel) or\r\ndo you still want to save (ok)\r\nSaving will set the Mode to \"None\".",
                 Buttons::OkCancel)) {
      focusColumn("PORT");
      throw Stopped();
    }
    pages().setValue("MODE", int(DialStyle::None));
    return;
  }
  const auto mode = DialStyle(record.integer("MODE"));
  // The port is looked up in the panel's own system.
  const auto port = database().find("PORTS", {system(), record.integer("PORT")});
  if (!port) throw Refusal{QString("Port %1 does not exist").arg(record.integer("PORT")), "PORT"};

  // Each mode with the kind of port that it needs. None isn't among them, so a panel out of use
  // may keep any port that exists.
  const struct {
    DialStyle mode;
    CommsMode portMode;
    const char* text;
  } pairs[] = {
      {DialStyle::MultiRing, CommsMode::Modem,
       "Cannot have Multi-Ring or Call Back Mode\n-- Must set the Port \"Comms Mode\" to \"Via Modem\""},
      {DialStyle::CallBack, CommsMode::Modem,
       "Cannot have Multi-Ring or Call Back Mode\n-- Must set the Port \"Comms Mode\" to \"Via Modem\""},
      {DialStyle::Direct, CommsMode::Direct,
       "Cannot have Direct Mode\n-- Must set the Port \"Comms Mode\" to \"Direct\""},
      {DialStyle::Usb, CommsMode::Usb, "Cannot have USB Mode\n-- Must set the Port \"Comms Mode\" to \"USB\""},
      {DialStyle::Udp, CommsMode::Udp,
       "Cannot have UDP/IP Mode\n-- Must set the Port \"Comms Mode\" to \"UDP/IP Port\""},
  };
  for (const auto& pair : pairs)
    if (mode == pair.mode && CommsMode(port->integer("COMMSMODE")) != pair.portMode) throw Refusal{pair.text, "MODE"};
  // Only one panel can have USB mode, so the panel itself must be left out of the search.
  if (mode == DialStyle::Usb && OtherUsbDrovaExists(database(), system(), panel()))
    throw Refusal{
        "USB mode has already been set for another panel.\r\n\r\nPlease change Comms Mode of the other USB-connected "
        "panel.",
        "MODE"};
}

void TE_DrovaFrm::complete(Row& changes) {
  if (isNew()) changes.set("UNSEEN", unseenAtFirst());
  // Compared with the stored code and not with what was shown first. If the record has an unknown
  // code, the usual format differs from it and is stored, though nobody has touched the box.
  if (const QString format = pages().text("KVZFORMAT"); !isNew() && format != stored().text("KVZFORMAT"))
    changes.set("KVZFORMAT", format);
}

void TE_DrovaFrm::WriteRecord(const Row& changes) {
  if (const QString why = whyUnfinished(database(), {system(), panel()}); !why.isEmpty()) throw Refusal{why};
  // Results of an earlier save that broke off must not reach saved with this one.
  converted_.reset();
  withoutPin_.clear();
  hasNewModule_ = false;
  const bool isUsed = DialStyle(pages().number("MODE")) != DialStyle::None;
  // True only when a stored panel goes from None to another mode. A new panel doesn't count,
  // whatever its mode.
  comesIntoUse_ = isUsed && !isNew() && DialStyle(stored().integer("MODE")) == DialStyle::None;
  try {
    writePanel(changes);
  } catch (const DatabaseError& error) {
    // An error during a conversion is shown as a refusal, with its details. Damage to the database
    // passes on unchanged, as do the errors of an ordinary save.
    if (!isConverting() || error.kind() == DatabaseError::Kind::Damaged) throw;
    throw Refusal{"Conversion to Drovanteer10 failed.\r\n\r\nError details: " + error.message() +
                  "\r\n\r\nNothing has been changed."};
  }
}

// All panels on a port are reached in the same way.
void TE_DrovaFrm::writePanel(Row changes) {
  if (isConverting()) changes.remove("NODETYPE");  // the conversion goes by the stored one
  TZeltForm::WriteRecord(changes);
  const auto mode = DialStyle(pages().number("MODE"));
  // Uploads that still wait are given up at both changes, into None and out of it.
  const bool goesOutOfUse = mode == DialStyle::None && !isNew() && stored().integer("MODE") > 0;
  if (goesOutOfUse || comesIntoUse_)  // older versions left them waiting until it was used again
    site().queue.giveUpUploads(system(), panel());
  const int port = pages().number("PORT");
  // If panels 1, 2 and 3 share a port with the modes 2, 0 and 2, and panel 1 is saved with 3,
  // panel 3 gets 3 as well. Panel 2 is out of use and keeps 0.
  if (mode != DialStyle::None && port > 0)
    database().execute("DROVA",
                       R"(UPDATE "DROVA" SET "MODE" = ? WHERE "SYSTEMNO" = ? AND "PORT" = ? AND "MODE" > 0
                          AND "MODE" <> ?)",
                       {int(mode), system(), port, int(mode)});
  CreateDefaultTimeZone(database(), system());
  // Runs after the other fields are stored and before the cards are looked at, as takeCards reads
  // the record that results from both.
  if (isConverting()) converted_ = convertPanel(site(), panel(), *shownModel(), inputNumbers_);
  // stored() still has the values from before the save here, so this concerns panels that had no
  // KVZ until now.
  if (!isNew() && !stored().boolean("KVZINSTALLED")) takeCards();
  if (shownModel() == PanelModel::Drovanteer10 && mode != DialStyle::None) transferDescriptions(RequestType::Download);
}

void TE_DrovaFrm::takeCards() {
  // Read back from the database, because the changes alone don't show what the conversion made of
  // the record.
  const auto written = database().find("DROVA", key());
  hasNewModule_ = written && written->boolean("KVZINSTALLED");
  if (hasNewModule_) withoutPin_ = takeCardsIntoModule(database(), *written);
}

// Of a panel only its description travels, and only the newest ones have it.
bool TE_DrovaFrm::isAllowed(EditorCommand command) const {
  if (command == EditorCommand::Upload || command == EditorCommand::Download)
    return isStoredAs(PanelModel::Drovanteer10) && DialStyle(stored().integer("MODE")) != DialStyle::None;
  return TZeltForm::isAllowed(command);
}

void TE_DrovaFrm::carryOut(EditorCommand command) {
  if (command == EditorCommand::Upload) return transferDescriptions(RequestType::UploadDescription);
  if (command == EditorCommand::Download) {
    // A download sends what is stored, so open changes are settled first. An upload doesn't ask
    // about them.
    ConfirmSaveChanges();
    return transferDescriptions(RequestType::Download);
  }
  TZeltForm::carryOut(command);
}

void TE_DrovaFrm::transferDescriptions(RequestType request) {
  // First and last are the same number, so the command is for that one description and none of the
  // expanders' others.
  site().queue.AddCommand(
      {.request = request,
       .record = RecordType::Dgp,
       .panel = panel(),
       .first = kPanelDescription,
       .last = kPanelDescription,
       .description = request == RequestType::Download ? "Download Descriptions Panel" : "Upload Descriptions Panel"});
}

void TE_DrovaFrm::Delete1Click() {
  mayChange();
  if (!confirm("WARNING! ALL DROVANTEER DATA WILL BE LOST!\r\nAre you Sure?", Buttons::NoByDefault)) throw Stopped();
  // Checked again, since things may have changed while the question was open.
  mayChange();
  const QPointer<TE_DrovaFrm> self(this);
  TSysOp::DeletePanel(site(), system(), panel(), this);
  // The form may be destroyed while the panel is deleted, and AfterDelete needs it.
  if (!self) throw Stopped();
  AfterDelete();
}

// --- another model in the panel's place

bool TE_DrovaFrm::isConverting() const {
  // Compares the stored model with the one on the page, so it is true only until the new type is
  // stored. A new panel is never converted.
  return isModelStored() && shownModel() && isConversion(modelOfNodeType(stored().integer("NODETYPE")), *shownModel());
}

// A newer panel keeps its users' cards itself, in this format.
void TE_DrovaFrm::checkCardFormat() {
  auto* formats = pages().control<TComboBox_M>("KVZFORMAT");
  // The shown format is accepted as it is when KVZ is ticked.
  if (formats->currentIndex() >= 0 && pages().value("KVZINSTALLED").toBool()) return;
  // With nothing selected the operator has to choose, and that choice starts the save again
  // through the connection made in the constructor.
  formats->setCurrentIndex(-1);
  focusColumn("KVZFORMAT");
  inform("Please select KVZ format.");
  throw Stopped();
}

void TE_DrovaFrm::askAboutConversion() {
  const bool isFromV8 = isStoredAs(PanelModel::V8);
  const bool isToNewest = shownModel() == PanelModel::Drovanteer10;
  // Gives up the conversion: the stored type returns, and the save stops. For a V8 panel the KVZ
  // box goes back as well, since modelChosen had ticked it, and the question about KVZ is dropped,
  // as the model is the old one again.
  const auto goOnIf = [this](bool isWanted) {
    if (isWanted) return;
    pages().setValues({{"NODETYPE", stored().value("NODETYPE")}});
    if (isStoredAs(PanelModel::V8)) pages().setValue("KVZINSTALLED", stored().boolean("KVZINSTALLED"));
    asksAboutKvz_ = false;
    throw Stopped();
  };
  if (isFromV8) checkCardFormat();
  inputNumbers_ = InputNumbers::Renumbered;
  // A panel without programming has nothing to lose, so it is converted without questions and with
  // renumbered inputs.
  if (!hasProgramming(site(), panel())) return;
  goOnIf(
      confirm("Please ensure you have backed up your database using backupkeeper.\r\n\r\nAre you sure that you want to "
              "continue the conversion?",
              Buttons::NoByDefault));
  if (isToNewest)
    goOnIf(
        confirm("Morva is going to migrate text words to descriptions.\r\nIt cannot rollback.\r\nDrovanteer10 panel "
                "needs to run firmware V10-05-4730 or later.\r\nAre you sure you want to proceed?",
                Buttons::NoByDefault));
  // Only the step from V8 to Drovanteer10 leaves a choice of numbering. For others the answer
  // counts as No, which renumbers the inputs. Yes keeps the V8 numbers, and Cancel gives up the
  // whole conversion.
  const Answer keepsNumbers = isFromV8 && isToNewest ? askAboutInputNumbers() : Answer::No;
  goOnIf(keepsNumbers != Answer::Cancel);
  inputNumbers_ = keepsNumbers == Answer::Yes ? InputNumbers::AsOnV8 : InputNumbers::Renumbered;
}

Answer TE_DrovaFrm::askAboutInputNumbers() {
  const QPointer<TE_DrovaFrm> self(this);
  const Answer answer = askYesNoCancel(
      this,
      "Do you want to enable V8 input numbering?\r\nDrovanteer10 panel needs to run firmware V10-06.12250 or later.",
      Buttons::NoByDefault);
  // The form may have gone while the question was open, and the caller goes on to use its members.
  if (!self) throw Stopped();
  return answer;
}

bool TE_DrovaFrm::hasNumberedCards(const QString& whose) const {
  // The condition is joined to the statement as it stands, so callers may pass only fixed text,
  // never anything typed. Numbers go in as parameters. One row is enough, since only its existence
  // counts.
  const QString numbered = R"(SELECT "DEVICENO" FROM "USERSCARDS" WHERE "SYSTEMNO" = ? AND "DROVANTEERNO" = ?
                              AND "CARDNO" <> '' AND "CARDNO" <> '<undefined>' AND )";
  return !database().select("USERSCARDS", database().limited(numbered + whose, 1), {system(), panel()}).empty();
}

void TE_DrovaFrm::saved(const Row& changes) {
  const QString withoutData = R"(("RAWCARDDATA" IS NULL OR "RAWCARDDATA" = ''))";  // each is its user's number
  const QString withData = R"("RAWCARDDATA" <> '')";
  // One that was just added has users of its own; after a restore only the users of a panel are unknown.
  const bool isJustAdded = isUnseen(stored(), RecordType::User) && isUnseen(stored(), RecordType::TimeZone);
  // Collects what the operator still has to do, so that all of it appears in one message, or none
  // if there is nothing.
  QStringList toDo;
  if (comesIntoUse_ && !isJustAdded && database().exists("USERS", {system()}))
    toDo +=
        "It was told of no changes to users while it was out of use. Download all users to it: until then lost cards "
        "and deleted or expired users may still open its doors.";
  if (hasNewModule_ && hasNumberedCards(withoutData))
    toDo +=
        "It goes by the cards' raw data now. If its module was there before, upload the users. If it is new, check its "
        "KVZ Format, then start Users, Update Raw Card Data: until then it lets nobody in by card.";
  else if (changes.has("KVZFORMAT") && hasNumberedCards(withData))
    toDo +=
        "Cards that were entered before still have its old KVZ Format. If they are of the new one, too, start Users, "
        "Update Raw Card Data: until then they open nothing.";
  // The PINs have to differ within the panel, so takeCards got back the users who went without. At
  // most 20 are listed.
  if (!withoutPin_.isEmpty())
    toDo += "These users have no PIN there, since another user has the same one. Give them a new one: " +
            listedAtMost(20, withoutPin_);
  if (!toDo.isEmpty()) site().shell.ShowMessageWindow(QString("Drovanteer %1:\n").arg(panel()) + toDo.join("\n\n"));
  // Taken out of the member, so the same summary isn't shown after a later save.
  const auto summary = std::exchange(converted_, {});
  // An ordinary save has no summary, and one for a panel without programming isn't shown.
  if (!summary || !summary->isProgrammed) return;
  if (summary->migratedRecords) workspace().communications().resetMigrationSyncAsked();
  if (summary->migratedWords) workspace().communications().resetMigrationNamesAsked();
  auto* message = new TMessageForm(window());
  message->resize(600, 400);
  message->SetText(summary->text());
  // Doesn't wait for the operator: the editor can be used while the summary is open.
  message->show();
}

// --- the device that reads cards for the user editor

void TE_DrovaFrm::showTeachDevice() {
  const int number = pages().number("KVZTEACHDEVICE");
  // Stations and doors share one field and are told apart by the number: 16 is looked up in RAS,
  // 17 in DOOR.
  const auto row = database().find(number <= kStations ? "RAS" : "DOOR", {system(), panel(), number});
  // Device 3 of panel 2 in system 1 reads "1.2.3 - " and its description. 0 means that there is no
  // device and leaves the label empty.
  static_cast<QLabel*>(pages().field("_TEACHDEVICE").widget)
      ->setText(number == 0 ? QString()
                : !row      ? QString("<not programmed>")
                       : QString("%1.%2.%3 - %4").arg(system()).arg(panel()).arg(number).arg(row->text("DESCRIPTION")));
}

void TE_DrovaFrm::pickTeachDevice() {
  QMenu menu;
  QAction* station = menu.addAction("RAS");
  QAction* door = menu.addAction("Door");
  const QPointer<TE_DrovaFrm> self(this);
  const QAction* chosen = menu.exec(QCursor::pos());
  // A menu that is closed without a choice gives null, which is neither of the two entries.
  if (!self || (chosen != station && chosen != door)) throw Stopped();
  const auto row = pickFixed(workspace(), chosen == station ? TRASSrchlst : TDoorSrchlst, panel(), this);
  if (!self || !row) throw Stopped();
  pages().setValue("KVZTEACHDEVICE", row->device);
  // Called here because the edit's own signal comes only when the operator leaves it.
  showTeachDevice();
}
