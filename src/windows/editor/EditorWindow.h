#pragma once

#include <QWidget>
#include <functional>
#include <optional>

#include "core/site/TDataModule1.h"
#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"
#include "windows/dialogs/RangeDialog.h"
#include "windows/editor/EditorCommand.h"
#include "windows/editor/RecordWindow.h"

class QHBoxLayout;
class QKeyEvent;
class QToolButton;
class TCommand;
enum class Picture;

// Ends a step of the operator with a message.
struct Refusal {
  QString text;
  QString column = {};  // gets the focus
};

// Ends a step without a word: the operator has had the answer, or the window is gone.
struct Stopped {};

// What all record editors share: the toolbar, its keys, and how a step of the operator ends.
//
// Every step runs in attempt(). A function that can't go on throws a Refusal, or Stopped; what was typed then stays as
// it is, and nothing has been stored.
class EditorWindow : public QWidget, public RecordWindow, public UnsavedWork {
  Q_OBJECT

 public:
  void run(EditorCommand command);
  QToolButton* button(EditorCommand command) const { return buttons_[size_t(command)]; }

  // The rest is for the editor itself and the classes that it is made of.

  // A step of the operator. False when it ended early; the operator knows why.
  bool attempt(const std::function<void()>& step);
  bool isInStep() const { return steps_ > 0; }  // while a question is open, for one

  // These throw Stopped when the window is gone afterwards.
  bool confirm(const QString& question, Buttons buttons = Buttons::YesNo);
  void inform(const QString& text);
  void complain(const QString& text);
  void settle(bool modified, const QString& question, const std::function<void()>& save);
  void confirmIfDeleted(const QString& table, const QVariantList& key);  // before a loaded record is saved

  // Asks for panel and numbers, then queues the upload or download.
  void transfer(EditorCommand command, RecordType type, RangeQuestion question, const DeviceRange& start);
  DeviceRange askTransfer(EditorCommand command, RangeQuestion question, const DeviceRange& start);  // its two halves
  static void transfer(EditorCommand command, TCommand& request, const DeviceRange& range);

  Workspace& workspace() const { return workspace_; }
  TDataModule1& site() const { return workspace_.site(); }
  TMyDatabase& database() const { return workspace_.site().database; }

 protected:
  explicit EditorWindow(Workspace& workspace);

  // A command first finishes the edit that has the focus. False when that showed a message or another record: then the
  // command was meant for something else than what is there now.
  virtual bool finishEdit() = 0;
  virtual bool isAllowed(EditorCommand command) const = 0;
  virtual void carryOut(EditorCommand command) = 0;
  virtual void refuse(EditorCommand /*command*/) {}  // a key of a disabled button: mostly nothing happens
  virtual void focusColumn(const QString& /*column*/) {}

  QHBoxLayout* toolbar() const { return toolbar_; }
  void addButton(Picture picture, const QString& hint, std::function<void()> pressed);
  void enableButtons();
  int interruptions() const { return interruptions_; }  // messages shown and records loaded
  void interrupt() { ++interruptions_; }

  void closeEvent(QCloseEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  Workspace& workspace_;
  QHBoxLayout* toolbar_;
  std::vector<QToolButton*> buttons_;
  int interruptions_ = 0;
  int steps_ = 0;  // one can begin within another
};
