/*
 * Writes a two-sided card layout into the card format folder and then adds one department that
 * points to it and a user for each simulated name. Small helpers build the layout's items, and the
 * two bands hold the two sides of the card. Department, file name and users are tied together by
 * text alone, so the shared constants keep them in agreement.
 */
#include "StaffCards.h"

#include "badgelib/cards/LayoutFile.h"
#include "database/TMyDatabase.h"
#include "machine/files/Folders.h"
#include "panel/Demonstration.h"

namespace {

const QString kDepartment = "Staff", kFile = "Staff.QR";
const QColor kBlue("#2c4f7c");

// The text box is 44 wide and starts at 5, so on a card of 54, the stripes' width, it leaves 5 on
// either side.
CardItem line(ItemKind kind, double top, const QString& text, const PageFont& font, const QColor& colour = Qt::black) {
  return {.kind = kind,
          .place = {5, top, 44, font.lineHeight()},
          .text = text,
          .font = font,
          .alignment = Qt::AlignHCenter,
          .colour = colour};
}

CardItem stripe(double top, double height) {
  return {.kind = ItemKind::TQRShape, .place = {0, top, 54, height}, .colour = kBlue, .background = kBlue};
}

CardLayout staffCard() {
  using enum ItemKind;
  CardLayout layout{.isTwoSided = true};
  layout.bands[0].items = {
      stripe(0, 16),
      line(TQRLabel, 5, "Head Office", {.points = 14, .bold = true}, Qt::white),
      {.kind = TQRDBjpegImage, .place = {12, 21, 30, 33}, .background = QColor("#e4e8ee"), .stretch = true},
      line(TQRExpr, 56, "_FIRST_NAME", {.points = 11}),
      line(TQRExpr, 61, "_LAST_NAME", {.points = 13, .bold = true}),
      line(TQRExpr, 68, "_DEPARTMENT", {.italic = true}, kBlue),
      line(TQRExpr, 75, "'No. ' + _USER_NUMBER", {.points = 8})};
  layout.bands[1].items = {line(TQRLabel, 34, "If you find this card,", {.points = 9}),
                           line(TQRLabel, 39, "please hand it in at reception.", {.points = 9}), stripe(77.6, 8)};
  return layout;
}

}  // namespace

// The upload from the panels brings their cards, and leaves the department.
void createStaffCards(TMyDatabase& database) {
  writeLayout(staffCard(), dataFile(DataFolder::CardFormat, kFile));
  database.insert("DEPARTMENT", {{"SYSTEMNO", 1}, {"DEVICENO", 1}, {"DESCRIPTION", kDepartment}, {"CARDFRONT", kFile}});
  int user = 0;
  // Users are numbered from 1 in the order of the list. Everything after the first space becomes
  // the last name, so "Ann van Dam" gives "Ann" and "van Dam".
  for (const QString name : sim::kUsers)
    database.insert("USERS", {{"SYSTEMNO", 1},
                              {"DEVICENO", ++user},
                              {"DESCRIPTION", name},
                              {"FIRST_NAME", name.section(' ', 0, 0)},
                              {"LAST_NAME", name.section(' ', 1)},
                              {"DEPARTMENT", kDepartment},
                              {"USERTYPE", 0},
                              {"STATUS", 1}});
}
