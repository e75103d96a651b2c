#pragma once

#include <QWidget>
#include <functional>
#include <optional>
#include <set>
#include <vector>

#include "core/site/queue/CommandQueue.h"

class ByteReader;
class ControlSelection;
class PanelDialog;
class QBoxLayout;
class QPushButton;
class ResultLines;
class Workspace;

struct ResultColumn {
  QString title;
  int width = 120;  // pixels; the last one takes the rest
};

// "Recall" asks each selected panel one thing. Its answer is a line: key, description, and what it says.
struct PanelQuestion {
  Command command;
  bool emptiesResults = false;
  QString unknownPanel = {};  // the description of one without a record
  // Reads what follows the panel's number in the reply; nothing when that is cut short.
  std::function<std::optional<QString>(ByteReader&)> answer;
};

struct PanelDialogSpec {
  QString caption;
  int helpTopic = 0;
  std::vector<ResultColumn> columns;
  QString nothingSelected = "At least one drovanteer must be selected";
  std::function<void(PanelDialog&)> more = {};  // adds controls and buttons of its own, as a derived class may
  std::optional<PanelQuestion> question = {};
};

// A window in which the operator selects panels, sends them something, and reads their answers in a list.
class PanelDialog : public QWidget {
  Q_OBJECT

 public:
  PanelDialog(Workspace& workspace, const PanelDialogSpec& spec);

  Workspace& workspace() const { return workspace_; }
  ResultLines& results() const { return *results_; }

  void addControls(QWidget* controls);  // between the selection and the results
  QPushButton* addButton(const QString& caption, std::function<void()> pressed);

  bool NeedsSelection();  // true, and the operator is told, while no panel is selected
  std::set<int> selectedPanels() const;
  void QueueSelection(Command command);  // once for each selected panel

  QSize sizeHint() const override;

 private:
  QString describe(int panel) const;
  void selectAll();
  void recall();
  void ParseResponse(const QByteArray& reply);

  Workspace& workspace_;
  const PanelDialogSpec& spec_;
  ControlSelection* selection_;
  ResultLines* results_;
  QBoxLayout* controls_;
  QBoxLayout* buttons_;
  QWidget* lastControl_;  // in the order of the Tab key
  QWidget* lastButton_;
};
