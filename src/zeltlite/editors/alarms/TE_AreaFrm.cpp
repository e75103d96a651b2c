/*
 * Describes the area editor and looks after the "Global Area" tick, which isn't part of the area's
 * record. The tick stands for one bit of GLOBALAREAS in the panel's PANELLNK row. It is read when
 * an area is loaded or the panel shown changes, written together with the area, and cleared when
 * the area is deleted. If the panel has no link row, the area is saved or deleted all the same,
 * and a warning follows.
 */
#include "core/records/AreaWords.h"
#include "core/work/transfers/Requests.h"
#include "zeltlite/editors/EditorEntry.h"
#include "zeltlite/editors/Followers.h"

using namespace fields;

namespace {

constexpr int kGlobalAreas = 32;  // as many as the panel link has bits for
// A page field without a column of its own among the area's data: showGlobal fills it and
// setGlobal stores it.
constexpr const char* kGlobalArea = "_GLOBALAREA";

// Groups that have all areas aren't named: they are meant for the next one of its number, too.
std::vector<Followers> followersOfArea(const Shown& area) {
  // The 16 bits of a V8 area mask, all set.
  constexpr int kAllAreas = 0xFFFF;
  constexpr int kGroupOfAll = 1;
  const int number = area.number("DEVICENO");
  const bool isV8 = area.model == PanelModel::V8;
  // The tables name their area masks differently, so the three columns are ORed and one test
  // serves them all. On V8, area 3 is bit 2: a mask of 4 matches, a mask of 3 doesn't. Other
  // panels hold one area number, which counts only if AREAGROUPTYPE is 0.
  const auto isOfArea = [&](const Row& row) {
    const int areas = row.integer("AREA") | row.integer("AREAS") | row.integer("TOTAREADISARM");
    return isV8 ? (areas >> (number - 1) & 1) != 0
                : row.integer("AREAGROUPTYPE") == 0 && row.integer("AREAV10") == number;
  };
  // An input with an alarm group isn't listed here, even if its area matches.
  const auto reportsToArea = [&](const Row& input) { return input.integer("ALARMGROUP") == 0 && isOfArea(input); };
  const auto isForArea = [&](const Row& group) {
    const bool hasAll = isV8 && group.integer("AREA") == kAllAreas;
    return !hasAll && isOfArea(group);
  };
  // Area group 1 is left out as the group of all areas.
  const auto holdsArea = [&](const Row& item) {
    return item.integer("AREANO") == number && item.integer("DEVICENO") != kGroupOfAll;
  };
  // A link counts if it belongs to this area or leads to it, but not while it links nothing.
  const auto isLinked = [&](const Row& link) {  // a panel may have one for each area, which needn't link any
    const bool linksAny = link.integer("AREAS") != 0 || link.integer("AREAV10") != 0;
    return linksAny && (link.integer("DEVICENO") == number || isOfArea(link));
  };
  // Doors spread their areas over several columns: the quotient picks the column and the remainder
  // the bit. With 16 areas to a word, area 18 is bit 1 of the second column. A column with all 16
  // bits set is passed over.
  const auto isDoorOfArea = [&](const Row& door) {
    const int areas = door.integer(kAreaWords[(number - 1) / kAreasOfWord]);
    return areas != kAllAreas && (areas >> (number - 1) % kAreasOfWord & 1) != 0;
  };
  return {followersIn(area, "Inputs", "INPUTS", reportsToArea),
          followersIn(area, "Comm Paths", "COMMPATH", isOfArea),
          followersIn(area, "Alarm Groups", "ALRMGRP", isForArea),
          followersIn(area, "Area Groups", "AREAGROUPAREAS", holdsArea),
          followersIn(area, "Area Links", "AREALK", isLinked),
          followersIn(area, "Doors", "DOOR", isDoorOfArea),
          followersIn(area, "Vault", "VAULT", isOfArea),
          followersIn(area, "Total Disarm", "SYSOPT", isOfArea)};
}

const EditorSpec kAreas{
    .caption = "Areas",
    .help = 20,
    .recordType = RecordType::Area,
    .list = &TAreaSrchlst,
    .report = "DoAreas_Report",
    .numberLabel = "Area No",
    .number = {VFT_AREA, VFT_AREA_V10},
    .numberMissing = "Area Number must be entered",
    .allUsed = "All areas are currently used!\nPlease delete one or more entries if required.",
    .followers = followersOfArea,
    .words = WordsSpec{"DESCRIPTION", {"TEXTWORD"}},
    .pages =
        {{"",
          {{"",
            {text("DESCRIPTION", "Description"),
             reference("TEXTWORD", "Area Name as per", VFT_TEXTWORDS, TTxtWordsSrchlst)
                 .unit("Text Word")
                 .on(kPanelsWithWords)
                 .emptied()}},
           {"",
            {number("ENTRYTIME", "Entry Time (sec)", VFT_TIMESEC), number("EXITTIME", "Exit Time (sec)", VFT_TIMESEC),
             number("TIMERACCESSTIME", "Area Disarm Time (min)", VFT_TIMESEC),
             reference("OUTOFHOURSTZ", "Out of Hours Timezone", {VFT_TIMEZONE, VFT_TIMEZONE_V10}, TTimeZoneSrchlst),
             number("ACCOUNTCODE", "Account Code", VFT_GENERAL_0TO9999).on(Models::Drovanteer10).emptied(),
             reference("HANDOVERAREA", "Perimeter Area", VFT_AREA_V10, TAreaSrchlst).on(Models::Drovanteer10).emptied(),
             check(kGlobalArea, "Global Area")},
            2},
           {"Event Flags",
            {eventFlag("SIRENEVENTFLAG", "Siren Event Flag"), eventFlag("ACCESSEVENTFLAG", "Accessed Event Flag"),
             eventFlag("UNSEALEDEVENTFLAG", "Unsealed Event Flag"), eventFlag("ISOLATEEVENTNO", "Isolate Event Flag"),
             eventFlag("SECUREALARMEVENTFLAG", "Secure Alarm Event Flag"),
             eventFlag("ACCESSALARMEVENTFLAG", "Access Alarm Event Flag"),
             eventFlag("EXITTIMEREVENFLAG", "Exit Timer Event Flag"),
             eventFlag("ENTRYTIMEREVENTFLAG", "Entry Timer Event Flag"),
             eventFlag("LOCALALARMEVENTFLAG", "Local Alarm Event Flag"),
             eventFlag("WARNINGTIMEREVENTFLAG", "Warning Timer Event Flag"),
             eventFlag("CAMERAEVENTFLAG", "Camera Event Flag"),
             eventFlag("PREALARMTIMEREVENTFLAG", "Pre-Alarm Timer Event Flag")},
            2}}}},
    .checks = {legalText("DESCRIPTION")},
};

// Areas. Whether an area is global to linked panels is a bit of the panel's link record.
class TE_AreaFrm : public TZeltForm {
 public:
  using TZeltForm::TZeltForm;

 protected:
  void loaded() override { showGlobal(); }
  void panelShown() override;
  bool isFieldEnabled(const QString& column) const override;
  void WriteRecord(const Row& changes) override;
  void saved(const Row& changes) override;
  void DeleteShownRecord() override;
  void deleted() override;

 private:
  std::optional<Row> panelLink() const;
  bool hasGlobalBit() const;
  void showGlobal();
  void setGlobal(bool global);
  void warnOfMissingLink();

  // Set by WriteRecord and read by saved, which therefore has to run after it.
  bool globalChanged_ = false;  // by the save in hand
};

}  // namespace

extern const WindowSpec kAreaEditor = editor<TE_AreaFrm>("TE_AreaFrm", kAreas);

// A new area that moves to another number or panel has the bit of that one, unless the operator chose.
void TE_AreaFrm::panelShown() {
  if (!pages().changes().has(kGlobalArea)) showGlobal();
}

void TE_AreaFrm::showGlobal() {
  const auto link = panelLink();
  // hasGlobalBit comes before the shift, because shifting a 32-bit value by 32 or more is
  // undefined. Area 3 looks at bit 2, so GLOBALAREAS 4 shows it as global. Without a link row the
  // box is empty.
  const bool isGlobal = link && hasGlobalBit() && quint32(link->integer("GLOBALAREAS")) >> (recordNumber() - 1) & 1;
  pages().setValue(kGlobalArea, isGlobal);
}

// Areas above 32 have no bit, so their box can't be used.
bool TE_AreaFrm::isFieldEnabled(const QString& column) const {
  return column != kGlobalArea || hasGlobalBit();
}

// A bit that wasn't clicked stays: an upload may have brought another one meanwhile.
void TE_AreaFrm::WriteRecord(const Row& changes) {
  // The area itself is written first. Whether the box was clicked is taken from the pages, as the
  // bit isn't stored with the area.
  TZeltForm::WriteRecord(changes);
  globalChanged_ = pages().changes().has(kGlobalArea);
  // panelLink() is tested here because setGlobal dereferences the row without a test of its own.
  if (globalChanged_ && panelLink()) setGlobal(pages().number(kGlobalArea) != 0);
}

void TE_AreaFrm::saved(const Row&) {
  if (globalChanged_ && !panelLink()) warnOfMissingLink();
}

void TE_AreaFrm::DeleteShownRecord() {
  TZeltForm::DeleteShownRecord();
  // The bit belongs to the number, not to the record: left set, it would show the next area with
  // this number as global.
  if (pages().number(kGlobalArea) != 0 && panelLink()) setGlobal(false);
}

void TE_AreaFrm::deleted() {
  // Concerns only an area shown as global; otherwise there was no bit to clear.
  if (pages().number(kGlobalArea) != 0 && !panelLink()) warnOfMissingLink();
}

// Reads the database at each call, so callers see the row as it is at that moment, or nothing if
// the panel has none.
std::optional<Row> TE_AreaFrm::panelLink() const {
  return database().find("PANELLNK", {system(), panel()});
}

bool TE_AreaFrm::hasGlobalBit() const {
  return recordNumber() <= kGlobalAreas;
}

// The panel must have a link row. An area without a bit is passed over silently.
void TE_AreaFrm::setGlobal(bool global) {
  if (!hasGlobalBit()) return;
  // Unsigned, because area 32 uses the top bit.
  const quint32 bit = 1u << (recordNumber() - 1);
  // The mask is read afresh and one bit is changed, which keeps those of the other areas. With 1
  // stored, setting area 3 gives 1 | 4 = 5, and clearing it again gives 1.
  const quint32 areas = quint32(panelLink()->integer("GLOBALAREAS"));
  database().update("PANELLNK", {system(), panel()}, {{"GLOBALAREAS", int(global ? areas | bit : areas & ~bit)}});
  // Comes after the update, so that the row already holds the new mask when the command is given.
  TCommand(site(), RecordType::PanelLink).Download(panel(), 0, recordNumber(), recordNumber());
}

void TE_AreaFrm::warnOfMissingLink() {
  inform(
      "WARNING: You have altered the Global Areas flag,\r\nbut there is no Panel Link Record.\r\n"
      "If you are using Panel Link, upload the Panel Link Record.");
}
