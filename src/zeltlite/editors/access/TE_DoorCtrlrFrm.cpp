/*
 * Defines the editor for door and lift controllers, and what else happens when one is saved or
 * deleted. kControllers describes two pages, one of settings and one of bit boxes for the attached
 * devices. TE_DoorCtrlrFrm adds the steps that reach beyond the record: a save copies the name to
 * the DGP with the same key, and a delete removes the controller's macros first. Whether that DGP
 * is a polled controller, as isPolled() finds from the database, decides on the warning before a
 * delete and on the check for unseen settings in a panel.
 */
#include "core/records/UnseenRecords.h"
#include "core/work/transfers/Requests.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Expanders.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

namespace {

FieldSpec byte(const QString& column, const QString& label) {
  return number(column, label, VFT_GENERAL_0TO255);
}

// Stations 1 to 8 are readers on the way in, 9 to 16 on the way out: a row each.
FieldSpec stations(const QString& column) {
  std::vector<BitBox> each = numberedBits(1, 16);
  // Bits count from 0 and stations from 1, so bit 7 is station 8, the last way in, and bit 8 is
  // station 9, the first way out.
  for (BitBox& box : each) box.caption += box.bit < 8 ? " In" : " Out";
  return boxes(column, "", each, 8);
}

// The description belongs to two records: a new controller starts with the name found in DGP, and
// WriteRecord() copies the saved name back there.
const EditorSpec kControllers{
    .caption = "Door/Lift Controller",
    .help = 42,
    .recordType = RecordType::DoorController,
    .list = &TDrCtrlrSrchlst,
    .report = "DoDoorController_Report",
    .numberLabel = "Controller No",
    .number = {VFT_DOORCONTROLLER, VFT_DOORCONTROLLER_V10},
    .allUsed = "All controllers are currently used!\nPlease delete one or more entries if required.",
    .notice = {5000, 6003},
    .dependents = {{"CONTRLRM"}},
    .followers = devicesOfExpander,
    .pages = {{"&Controller",
               {{"",
                 {text("DESCRIPTION", "Description")
                      .neverSent()
                      .initially(nameIn("DGP"))
                      .hint("Also that of the DGP with this number"),
                  note(noteAboutController)}},
                {"Cards",
                 {text("SITENUMBERONE", "Site No. One", 10).digits(),
                  text("SITENUMBERTWO", "Site No. Two", 10).digits(),
                  number("SITENUMBERONEOFFSET", "Offset", VFT_SYSOPT_OFFSET),
                  number("SITENUMBERTWOOFFSET", "Offset", VFT_SYSOPT_OFFSET)},
                 2},
                {"Times",
                 {byte("CARDPINTIME", "Card to Pin Time"), byte("DUALCUSTODY", "Dual Custody Time"),
                  byte("MODETIME", "Mode Time"), byte("LOCKRELEASETIME", "Lock Release Time"),
                  number("DOORDEBOUNCETIME", "Door Debounce Time", VFT_DOORDEBOUNCETIME)},
                 2},
                {"Relays of the Controller (V8: 17 - 32 of No. 1, 33 - 48 of No. 2, and so on)",
                 {byte("RELAYCONTROLLER", "Relay Controller"), byte("TAMPERRELAY", "Tamper Relay"),
                  byte("MAINFAILRELAY", "Mains Fail Relay"), byte("LOWBATTERYRELAY", "Low Battery Relay")},
                 2},
                {"Options",
                 {byte("ALARMPREFIXDIGITS", "Alarm Prefix Digits"),
                  number("REGIONCOUNTLIMIT", "Region Count Limit", VFT_GENERAL_0TO65535),
                  reference("STARTINGAREANO", "Starting Area", VFT_AREA_V10, TAreaSrchlst)
                      .on(Models::Drovanteer10)
                      .initially({}, 1),
                  check("FAULTMONITORING", "Fault Monitoring"), check("SIRENMONITORING", "Siren Monitoring"),
                  check("RS422INDALA", "RS422 Indala")},
                 2}}},
              {"&Devices",
               {{"Polled Arming Stations", {stations("POLLARMINGSTATION")}},
                {"RAS LCD Fitted", {stations("RASLCDFITTED")}},
                {"RAS Egress Input", {stations("RASEGRESSINPUT")}},
                {"RAS Toggle", {stations("TOGGLERAS")}},
                {"Polled DGP's", {boxes("POLLDGPS", "", numberedBits(1, 4), 4)}}}}},
    .checks = {legalText("DESCRIPTION")},
};

// The settings of an expander that controls four doors or lifts.
class TE_DoorCtrlrFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void WriteRecord(const Row& changes) override {
    // The record must be stored first, because copyName() gets only the tables and the key, not
    // the changes, and so depends on what the database holds.
    TZeltForm::WriteRecord(changes);
    copyName(database(), "CONTRLR", "DGP", key());
  }

  // One that is at work has settings already. Without its polled stations and site numbers it would let nobody in.
  bool replacesUnseen(int panel, const Row& record) override {
    // Both conditions must hold. For a controller that is not polled the answer is false at once,
    // and the panel's record isn't looked at.
    return isPolled() && mayHoldUnseen(panelRecord(panel), RecordType::DoorController, record);
  }

  // Its macros go along here, and would work on in the controller, unseen.
  void DeleteShownRecord() override {
    // Comes before the delete of the base class, so that panel() and recordNumber() are read while
    // the controller is still the record shown.
    TCommand(site(), RecordType::ControllerMacro).Delete(panel(), recordNumber(), 0, 0);
    TZeltForm::DeleteShownRecord();
  }

  // An empty text means that there is nothing to warn about, which is the case for a polled
  // controller.
  QString warningBeforeDelete() override {
    const QString kept =
        "DGP %1 is not a polled door or lift controller: its settings and macros stay there, and work again when it "
        "is.";
    return isPolled() ? QString() : kept.arg(recordNumber());
  }

 private:
  // Controller and DGP share one key, so key() serves for both tables. If the DGP is missing, an
  // empty Row is judged in its place.
  bool isPolled() const { return isPolledController(database().find("DGP", key()).value_or(Row())); }
};

}  // namespace

extern const WindowSpec kControllerEditor = editor<TE_DoorCtrlrFrm>("TE_DoorCtrlrFrm", kControllers);
