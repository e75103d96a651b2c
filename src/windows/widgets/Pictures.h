#pragma once

#include <QIcon>

// The small pictures on buttons, drawn with one pen so that all windows look alike.
enum class Picture {
  Search,
  Print,
  New,
  Save,
  Cancel,
  Delete,
  First,
  Prior,
  Next,
  Last,
  Upload,
  Download,
  Help,
  BulkSave,
  Clone,
  Pick,
  Edit,
  ZoomIn,
  ZoomOut,
  FitPage,
  FitWidth,
  Folder
};

QIcon icon(Picture picture);
