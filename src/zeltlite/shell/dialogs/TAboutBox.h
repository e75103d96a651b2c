#pragma once

#include <QDialog>

class Workspace;

// The version of the program and of the suite's other parts.
class TAboutBox : public QDialog {
  Q_OBJECT

 public:
  static constexpr int kHelp = 11;

  explicit TAboutBox(Workspace& workspace);
};
