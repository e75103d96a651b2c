#pragma once

#include <QWidget>

class QTreeWidget;
class Workspace;

// "System List": a double click makes a system live, or ends that.
class TSystemListFrm : public QWidget {
  Q_OBJECT

 public:
  static constexpr int kHelp = 35;

  explicit TSystemListFrm(Workspace& workspace);

 private:
  void load();
  void changeState(int system);

  Workspace& workspace_;
  QTreeWidget* list_;
};
