#pragma once

#include <QWidget>

class EditorWindow;
class QPushButton;

// The buttons that lead from a user to other windows and programs. One whose target is forbidden, or isn't installed,
// is grey.
class UserButtons : public QWidget {
 public:
  explicit UserButtons(EditorWindow& editor);

  void setUser(int user);  // 0: he isn't stored

 private:
  EditorWindow& editor_;
  std::vector<QPushButton*> buttons_;
  int user_ = 0;
};
