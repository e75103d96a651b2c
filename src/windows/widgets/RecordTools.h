#pragma once

#include <QToolBar>
#include <functional>

#include "windows/widgets/Pictures.h"

// The toolbar of a window that is no record editor. A picture has the size, name and key that it has in the editors.
class RecordTools : public QToolBar {
 public:
  // The keys work while the keyboard is in that window. A second toolbar of a window names none, and has no keys.
  explicit RecordTools(QWidget* keyWindow = nullptr);

  QAction* add(Picture picture, std::function<void()> pressed, const QString& ownName = {});

 private:
  QWidget* keyWindow_;
};
