#pragma once

#include <QLineEdit>
#include <vector>

class QPushButton;
class Workspace;

// "User Defined Titles": the names of the twenty free fields that a system's users have.
class TUsrDefFrm : public QWidget {
  Q_OBJECT

 public:
  static constexpr int kHelp = 72;

  explicit TUsrDefFrm(Workspace& workspace);

 private:
  void load();
  void ApplyClick();

  Workspace& workspace_;
  const int system_;
  std::vector<QLineEdit*> titles_;
  QPushButton* Apply;
};
