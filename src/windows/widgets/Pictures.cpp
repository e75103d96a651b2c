/*
 * Keeps the shape of each picture as text for drawStrokes and makes an icon of it. drawnIcon calls
 * the drawing once for each size, so the lines are drawn anew and not stretched. The colour is
 * fetched then, so an icon made earlier doesn't follow a change of the palette.
 */
#include "windows/widgets/Pictures.h"

#include <QPainter>

#include "windows/widgets/Strokes.h"

namespace {

// The coordinates stay between 3 and 21, which leaves room at the rim for the width of the pen.
const char* strokes(Picture picture) {
  switch (picture) {
    case Picture::Search:
      // A ring of radius 6 around 10,10, then the handle, which starts about 6.4 from that centre
      // and so touches the ring.
      return "o10,10,6|14.5,14.5 21,21";
    case Picture::Print:
      return "7,9 7,3 17,3 17,9|7,17 3,17 3,9 21,9 21,17 17,17|7,14 17,14 17,21 7,21 7,14";
    case Picture::New:
      return "14,3 5,3 5,21 19,21 19,8 14,3 14,8 19,8|12,11 12,18|8.5,14.5 15.5,14.5";
    case Picture::Save:
      return "4,4 17,4 20,7 20,20 4,20 4,4|8,4 8,9 15,9 15,4|7,20 7,13 17,13 17,20";
    case Picture::Cancel:
      return "9,4 4,9 9,14|4,9 15,9 19,11 20,15 18,19 14,20 9,20";
    case Picture::Delete:
      return "4,6 20,6|9,6 9,3 15,3 15,6|6,6 7,21 17,21 18,6|10,10 10,17|14,10 14,17";
    case Picture::First:
      // The bar is a plain line. The triangle needs only its three corners, as "#" closes it.
      return "5,5 5,19|#19,5 9,12 19,19";
    case Picture::Prior:
      return "#16,5 7,12 16,19";
    case Picture::Next:
      return "#8,5 17,12 8,19";
    case Picture::Last:
      return "19,5 19,19|#5,5 15,12 5,19";
    case Picture::Upload:
      return "12,16 12,3|7,8 12,3 17,8|4,15 4,21 20,21 20,15";
    case Picture::Download:
      return "12,3 12,16|7,11 12,16 17,11|4,15 4,21 20,21 20,15";
    case Picture::Help:
      return "o12,12,9|9,9.5 10,7.5 12,7 14,7.5 15,9.5 14,11 12,12.5 12,14|12,16.5 12,17";
    case Picture::BulkSave:
      // The sheet behind is an open line that stops short of the front one: outlines aren't
      // filled, so it would show through.
      return "8,8 18,8 21,11 21,21 8,21 8,8|11,21 11,15 18,15 18,21|5,17 3,17 3,3 14,3 16,5";
    case Picture::Clone:
      return "9,8 20,8 20,21 9,21 9,8|5,16 4,16 4,3 15,3 15,4";
    case Picture::Pick:
      return "9,6 20,6|9,12 20,12|9,18 20,18|4,6 5,6|4,12 5,12|4,18 5,18";
    case Picture::Edit:
      return "4,20 5,15 16,4 20,8 9,19 4,20|13,7 17,11";
    case Picture::ZoomIn:
      return "o10,10,7|15.5,15.5 21,21|7,10 13,10|10,7 10,13";
    case Picture::ZoomOut:
      return "o10,10,7|15.5,15.5 21,21|7,10 13,10";
    case Picture::FitPage:
      return "3,8 3,3 8,3|16,3 21,3 21,8|21,16 21,21 16,21|8,21 3,21 3,16|9,8 15,8 15,16 9,16 9,8";
    case Picture::FitWidth:
      return "3,4 3,20|21,4 21,20|7,12 17,12|9,9.5 6.5,12 9,14.5|15,9.5 17.5,12 15,14.5";
    case Picture::Folder:
      return "3,19 3,5 9,5 11,8 21,8 21,19 3,19";
  }
  return "";
}

}  // namespace

QIcon icon(Picture picture) {
  return drawnIcon([&](QPainter& painter) { drawStrokes(painter, strokes(picture), ink()); });
}
