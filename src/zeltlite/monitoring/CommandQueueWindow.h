#pragma once

#include <QWidget>

class RowTable;
class Workspace;

// The commands that wait for the panels, either those to be sent at once or the timed ones.
struct CommandQueueView {
  QString caption;
  int helpTopic = 0;
  bool timed = false;
  QString emptyText;
};

extern const CommandQueueView TCmdQueFrm;
extern const CommandQueueView TCmdQueIdleFrm;

class CommandQueueWindow : public QWidget {
  Q_OBJECT

 public:
  CommandQueueWindow(Workspace& workspace, const CommandQueueView& view);

 private:
  void refresh();
  void clear();
  void remove();

  Workspace& workspace_;
  const CommandQueueView& view_;
  RowTable* list_;
};
