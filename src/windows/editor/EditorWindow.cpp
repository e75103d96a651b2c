#include "windows/editor/EditorWindow.h"

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QPointer>
#include <QScopeGuard>
#include <QToolButton>

#include "core/work/transfers/Transfers.h"
#include "windows/widgets/Pictures.h"

namespace {

struct CommandInfo {
  EditorCommand command;
  Picture picture;
  const char* hint;
  int key;  // alone or with Shift; a letter with Ctrl
};

const CommandInfo kCommands[] = {
    {EditorCommand::Search, Picture::Search, "Search (Ctrl+F)", Qt::Key_F},
    {EditorCommand::Print, Picture::Print, "Print (Ctrl+P)", Qt::Key_P},
    {EditorCommand::New, Picture::New, "New (F2)", Qt::Key_F2},
    {EditorCommand::Save, Picture::Save, "Save (F3)", Qt::Key_F3},
    {EditorCommand::Cancel, Picture::Cancel, "Cancel (F4)", Qt::Key_F4},
    {EditorCommand::Delete, Picture::Delete, "Delete (F5)", Qt::Key_F5},
    {EditorCommand::First, Picture::First, "First Record (F6)", Qt::Key_F6},
    {EditorCommand::Prior, Picture::Prior, "Previous Record (F7)", Qt::Key_F7},
    {EditorCommand::Next, Picture::Next, "Next Record (F8)", Qt::Key_F8},
    {EditorCommand::Last, Picture::Last, "Last Record (F9)", Qt::Key_F9},
    {EditorCommand::Upload, Picture::Upload, "Upload From Drovanteer (Ctrl+U)", Qt::Key_U},
    {EditorCommand::Download, Picture::Download, "Download to Drovanteer (Ctrl+D)", Qt::Key_D},
    {EditorCommand::Help, Picture::Help, "Help (F1)", Qt::Key_F1},
};

bool endsGroup(EditorCommand command) {
  return command == EditorCommand::Print || command == EditorCommand::Delete || command == EditorCommand::Last ||
         command == EditorCommand::Download;
}

std::optional<EditorCommand> commandOf(const QKeyEvent& event) {
  const auto modifiers = event.modifiers() & ~Qt::KeypadModifier;
  for (const CommandInfo& info : kCommands) {
    const bool isLetter = info.key < Qt::Key_Escape;
    const bool fits = isLetter ? modifiers == Qt::ControlModifier : (modifiers & ~Qt::ShiftModifier) == Qt::NoModifier;
    if (event.key() == info.key && fits) return info.command;
  }
  return std::nullopt;
}

QToolButton* toolButton(Picture picture, const QString& hint) {
  auto* button = new QToolButton;
  button->setIcon(icon(picture));
  button->setIconSize({20, 20});
  button->setToolTip(hint);
  button->setAutoRaise(true);
  button->setFocusPolicy(Qt::NoFocus);
  return button;
}

}  // namespace

EditorWindow::EditorWindow(Workspace& workspace) : workspace_(workspace), toolbar_(new QHBoxLayout) {
  toolbar_->setSpacing(1);
  for (const CommandInfo& info : kCommands) {
    auto* button = toolButton(info.picture, info.hint);
    connect(button, &QToolButton::clicked, this, [this, command = info.command] { run(command); });
    toolbar_->addWidget(button);
    buttons_.push_back(button);
    if (endsGroup(info.command)) toolbar_->addSpacing(10);
  }
  toolbar_->addStretch(1);
  qApp->installEventFilter(this);
}

void EditorWindow::addButton(Picture picture, const QString& hint, std::function<void()> pressed) {
  auto* button = toolButton(picture, hint);
  connect(button, &QToolButton::clicked, this, [this, pressed = std::move(pressed)] {
    attempt([&] {
      if (finishEdit()) pressed();
    });
  });
  toolbar_->insertWidget(toolbar_->count() - 2, button);
}

void EditorWindow::enableButtons() {
  for (const CommandInfo& info : kCommands) button(info.command)->setEnabled(isAllowed(info.command));
}

void EditorWindow::run(EditorCommand command) {
  attempt([&] {
    // Cancel drops what was typed, so there is nothing to finish.
    const bool mayRun = command == EditorCommand::Cancel || command == EditorCommand::Help || finishEdit();
    if (mayRun) isAllowed(command) ? carryOut(command) : refuse(command);
  });
}

bool EditorWindow::attempt(const std::function<void()>& step) {
  const QPointer<EditorWindow> self(this);
  ++steps_;
  const auto ended = qScopeGuard([&] {
    if (self) --steps_;
  });
  const auto tell = [&](const QString& text) {
    if (!self) return;
    interrupt();
    showError(this, text);
  };
  try {
    step();
    return true;
  } catch (const Stopped&) {
    if (self) interrupt();
  } catch (const Refusal& refusal) {
    tell(refusal.text);
    if (self && !refusal.column.isEmpty()) focusColumn(refusal.column);
  } catch (const DatabaseError& error) {
    // What is to be done about a damaged database is for the whole program to say.
    if (error.kind() == DatabaseError::Kind::Damaged) throw;
    tell(error.kind() == DatabaseError::Kind::KeyViolation ? "There is already a record with this number."
                                                           : error.message());
  }
  return false;
}

bool EditorWindow::confirm(const QString& question, Buttons buttons) {
  const QPointer<EditorWindow> self(this);
  const bool yes = confirmed(this, question, buttons);
  if (!self) throw Stopped();
  interrupt();
  return yes;
}

void EditorWindow::inform(const QString& text) {
  const QPointer<EditorWindow> self(this);
  showInformation(this, text);
  if (!self) throw Stopped();
  interrupt();
}

void EditorWindow::complain(const QString& text) {
  const QPointer<EditorWindow> self(this);
  showError(this, text);
  if (!self) throw Stopped();
  interrupt();
}

void EditorWindow::transfer(EditorCommand command, RecordType type, RangeQuestion question, const DeviceRange& start) {
  const DeviceRange range = askTransfer(command, std::move(question), start);
  TCommand request(site(), type);
  transfer(command, request, range);
}

static RangeQuestion TUp_Down_LoadFrm(EditorCommand command, RangeQuestion question) {
  question.caption = "Down/Up Load";
  question.title = command == EditorCommand::Upload ? "Upload From Drovanteer" : "Download To Drovanteer";
  question.all = true;
  question.wrongOrder = "Do not allow download From No > To No";
  return question;
}

DeviceRange EditorWindow::askTransfer(EditorCommand command, RangeQuestion question, const DeviceRange& start) {
  const QPointer<EditorWindow> self(this);
  const auto range = askRange(site(), TUp_Down_LoadFrm(command, std::move(question)), start, this);
  if (!self || !range) throw Stopped();
  return *range;
}

void EditorWindow::transfer(EditorCommand command, TCommand& request, const DeviceRange& range) {
  const bool isUpload = command == EditorCommand::Upload;
  if (range.all)
    queueTransfer(request, isUpload ? TransferDirection::Upload : TransferDirection::Download, range.panel);
  else if (isUpload)
    request.Upload(range.panel, range.controller, range.first, range.last);
  else
    request.Download(range.panel, range.controller, range.first, range.last);
}

void EditorWindow::settle(bool modified, const QString& question, const std::function<void()>& save) {
  if (!modified) return;
  const QPointer<EditorWindow> self(this);
  const Answer answer = askYesNoCancel(this, question);
  if (!self || answer == Answer::Cancel) throw Stopped();
  interrupt();
  if (answer == Answer::Yes) save();
}

// Enter must not give a user the access back that another operator has taken from him.
void EditorWindow::confirmIfDeleted(const QString& table, const QVariantList& key) {
  if (database().exists(table, key)) return;
  if (!confirm("This record has been deleted meanwhile.\nDo you want to create it again?", Buttons::NoByDefault))
    throw Stopped();
}

void EditorWindow::closeEvent(QCloseEvent* event) {
  event->setAccepted(mayClose());
}

// The window sees keys before its controls and the main menu do.
bool EditorWindow::eventFilter(QObject* object, QEvent* event) {
  if (event->type() != QEvent::ShortcutOverride && event->type() != QEvent::KeyPress) return false;
  auto* widget = qobject_cast<QWidget*>(object);
  // The frame around the window gets the keyboard when the control that had it goes away or turns grey.
  if (!widget || (widget != this && widget != parentWidget() && !isAncestorOf(widget))) return false;
  const auto& key = static_cast<const QKeyEvent&>(*event);
  const auto command = commandOf(key);
  const bool closes = key.key() == Qt::Key_Escape && key.modifiers() == Qt::NoModifier;
  if (!command && !closes) return false;
  event->accept();
  if (event->type() == QEvent::KeyPress) {
    if (closes)
      (parentWidget() && parentWidget()->inherits("QMdiSubWindow") ? parentWidget() : this)->close();
    else if (*command != EditorCommand::Save || !key.isAutoRepeat())  // held, it would fill the command queue
      run(*command);
  }
  return true;
}
