#pragma once

#include <QCache>
#include <QWidget>

#include "windows/control/ControlKind.h"
#include "windows/control/ControlSelection.h"

class QCheckBox;
class QMenu;
class QPushButton;
class QTabWidget;
class QTreeView;
class RowTable;
class StatusLines;
class TFlushTable;
class TVEdit;
class Workspace;
struct TDataModule1;

// Controls devices of one kind: the operator selects some, queues commands for them, and reads what the panels answer.
class TControlWindow : public QWidget {
  Q_OBJECT

 public:
  TControlWindow(Workspace& workspace, const ControlKind& kind);

  // Selects a device that has a record; for windows that open this one for it.
  void SelectDevice(int panel, int device);

 private:
  QWidget* commandPage();
  QWidget* statusPage();
  QMenu* filterMenu();
  void openLineMenu(const QPoint& position);

  TFlushTable devices() const;
  ControlTarget targetOf(const Row& record) const;
  QString describe(const ControlSelection::Entry& entry) const;
  void applyFilter();
  void ResetFilter();
  void selectAll();
  void addRange();

  void run(const ControlCommand& command);
  void runForLine(const ControlCommand& command);
  void requestStatus();
  bool isSomethingSelected();
  void QueueSelection(const ControlCommand& command, std::optional<int> argument);
  Command commandFor(const ControlCommand& command, const ControlTarget& target, std::optional<int> argument) const;
  std::vector<ControlSelection::Entry> takeVanished();
  void ParseResponse(const QByteArray& reply);

  Workspace& workspace_;
  TDataModule1& site_;
  const ControlKind& kind_;
  ControlSelection* selection_;
  StatusLines* lines_;
  mutable QCache<qint64, QString> descriptions_{500};

  QTabWidget* pages_;
  RowTable* list_;
  QCheckBox* byPanel_ = nullptr;
  TVEdit* panel_ = nullptr;
  QTreeView* answers_;
  QPushButton* filter_;
};
