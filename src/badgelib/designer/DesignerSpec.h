#pragma once

#include "badgelib/cards/CardLayout.h"
#include "machine/files/Folders.h"

// All in which the designers of the main program and of the clients differ.
struct DesignerSpec {
  QString windowCaption;  // until a layout has been open
  QString caption, namedCaption;
  int help = 0;
  DataFolder folder = DataFolder::CardFormat;
  ItemKind photo = ItemKind::TQRDBjpegImage;
  QString photoHint;
  bool showsSample = false;  // and asks for no user's number
  QString client = {};       // its name in messages
};

const DesignerSpec& designerOf(int connectionKind);
