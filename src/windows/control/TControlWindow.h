#pragma once

#include <QCache>
#include <QWidget>
#include <set>
#include <span>

#include "database/longwork/Steps.h"
#include "windows/control/ControlKind.h"
#include "windows/control/ControlSelection.h"

class ControlInputs;
class FloorList;
class QCheckBox;
class QHBoxLayout;
class QLayout;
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

  // Makes a device that has a record the whole selection; for windows that open this one for it.
  void SelectDevice(int panel, int device);

 private:
  // Narrows the list of devices to a number while its box is ticked.
  struct NumberFilter {
    QCheckBox* box = nullptr;
    TVEdit* edit = nullptr;

    std::optional<int> number() const;
  };

  QWidget* commandPage();
  QWidget* deviceLists();
  QWidget* filterBox();
  NumberFilter addFilter(QHBoxLayout* row, const QString& caption, const ValueKind& kind);
  QLayout* commandButtons();
  void showHelp();
  QWidget* statusPage();
  QMenu* filterMenu();
  void openLineMenu(const QPoint& position);

  TFlushTable devices() const;
  ControlTarget targetOf(const Row& record) const;
  ControlTarget targetOf(const TStatusRespType& status) const;
  QVariantList keyOf(const ControlTarget& target) const;  // of its record
  QString describe(const ControlSelection::Entry& entry) const;
  QStringList nameOf(const ControlTarget& target) const;
  void applyFilter();
  void showFloors();
  void selectAll();
  void addRange();

  void run(const ControlCommand& command);
  void runForLines(const ControlCommand& command, const std::vector<ControlTarget>& targets);
  void clearAnswers();
  void requestStatus();
  bool askArgument(const ControlCommand& command, std::optional<int>& argument);
  bool isSomethingSelected();
  void QueueSelection(const ControlCommand& command, std::optional<int> argument);
  bool queue(const ControlCommand& command, std::vector<ControlTarget> targets, std::optional<int> argument);
  void send(const ControlCommand& command, std::span<const ControlTarget> targets, std::optional<int> argument);
  std::vector<ControlSelection::Entry> takeVanished();
  void tellVanished(const std::vector<ControlSelection::Entry>& vanished);
  void ParseResponse(const QByteArray& reply);

  Workspace& workspace_;
  TDataModule1& site_;
  const ControlKind& kind_;
  ControlSelection* selection_;
  StatusLines* lines_;
  Steps reading_;                  // what "All" selects; meanwhile the pages are grey
  std::set<ControlTarget> asked_;  // for their state, the last time
  mutable QCache<qint64, QString> descriptions_{500};

  QTabWidget* pages_;
  RowTable* list_;
  FloorList* floors_ = nullptr;
  NumberFilter byPanel_;
  NumberFilter byLift_;
  ControlInputs* inputs_ = nullptr;
  QTreeView* answers_;
  QPushButton* filter_;
};
