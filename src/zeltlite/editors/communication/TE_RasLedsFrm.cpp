/*
 * Describes the editor for the sixteen LEDs of an arming station on a V8 panel, each with a panel
 * and an area.
 */
#include "zeltlite/editors/EditorEntry.h"

using namespace fields;

namespace {

constexpr int kInRow = 8;  // all sixteen are too wide for a small screen

// A row of panels above a row of areas.
GroupSpec lampsFrom(int first) {
  GroupSpec lamps{
      .caption = QString("LEDs %1 to %2").arg(first).arg(first + kInRow - 1), .fields = {}, .columns = kInRow};
  for (int i = first; i < first + kInRow; ++i) {
    lamps.headings += QString::number(i);
    lamps.fields.push_back(number(QString("PANEL%1").arg(i), i == first ? "Panel" : "", VFT_PANELNO));
  }
  for (int i = first; i < first + kInRow; ++i)
    lamps.fields.push_back(reference(QString("AREA%1").arg(i), i == first ? "Area" : "", VFT_LED_AREA, TAreaSrchlst));
  return lamps;
}

}  // namespace

const EditorSpec TE_RasLedsFrm{
    .caption = "RAS LEDS",
    .help = 60,
    .recordType = RecordType::RasLeds,
    .list = &TRASLEDSSrchlst,
    .report = "DoPLRasLeds_Report",
    .numberLabel = "Arming Station Number",
    .number = VFT_RAS,
    .allUsed = "All arming stations are currently used!\nPlease delete one or more entries if required.",
    .models = Models::V8,
    .pages = {{"", {{"", {recordName("Description", TRASSrchlst, "DEVICENO")}}, lampsFrom(1), lampsFrom(1 + kInRow)}}},
};

extern const WindowSpec kRasLedsEditor = editor("TE_RasLedsFrm", TE_RasLedsFrm);
