#pragma once

#include <QDialog>
#include <vector>

#include "database/Row.h"

class QCheckBox;

// What an area group does to an area: the column, and what the operator reads.
struct AreaOption {
  const char* column;
  const char* caption;
};
inline constexpr AreaOption kAreaOptions[] = {
    {"ARM", "Arm"}, {"DISARM", "Disarm"}, {"RESET", "Reset"}, {"TIME", "Timed"}};

// Asks for the options that several areas of a group get at once.
class TAreaOptionSelDlg : public QDialog {
 public:
  TAreaOptionSelDlg(QWidget* owner, const Row& options);

  Row options() const;

 private:
  std::vector<QCheckBox*> boxes_;
};
