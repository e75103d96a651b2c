#pragma once

#include <QWidget>
#include <functional>

class EditorWindow;
class QPushButton;

// The buttons that lead from a user to other windows and programs. One whose target is forbidden, or isn't installed,
// is grey.
class UserButtons : public QWidget {
 public:
  UserButtons(EditorWindow& editor, const std::function<void()>& settleChanges);

  void setUser(int user);  // 0: he isn't stored

 private:
  EditorWindow& editor_;
  std::vector<QPushButton*> buttons_;
  int user_ = 0;
};
