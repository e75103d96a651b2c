/*
 * Builds the pop-up menu of a map icon and carries out its commands. The caller adds the entries
 * it wants, and each is enabled by the operator's rights. A chosen command is put off until the
 * event loop runs again, by which time the menu may be deleted. Commands therefore hold copies of
 * the icon, and the only thing they refer to is the workspace, which must outlive them.
 */
#include "zeltlite/maps/IconMenu.h"

#include <QTimer>

#include "core/site/TDataModule1.h"
#include "core/work/launchhistoryreport.h"
#include "machine/programs/Programs.h"
#include "windows/Workspace.h"
#include "windows/control/ControlParts.h"
#include "windows/control/QueueInSteps.h"
#include "windows/control/TControlWindow.h"
#include "windows/dialogs/Questions.h"
#include "windows/editor/RecordWindow.h"

namespace {

// Stops with a message when the line refuses, and silently when mayBeQueued() says no. The single
// device is given as a range whose first and last number are the same.
void queue(Workspace& workspace, const AlarmDevice& device, RequestType request, const char* description,
           const QWidget* from) {
  if (const QString refusal = workspace.lineRefusal(); !refusal.isEmpty()) return showInformation(from, refusal);
  if (!mayBeQueued(workspace, from, {device.panel})) return;
  queueInSteps(workspace.site(), {{.request = request,
                                   .record = RecordType(device.type),
                                   .panel = device.panel,
                                   .first = device.number,
                                   .last = device.number,
                                   .description = description}});
}

void control(Workspace& workspace, const TMyShape& icon) {
  // The cast gives null when no such window was opened, and then nothing is selected.
  if (auto* window = qobject_cast<TControlWindow*>(workspace.open(icon.kind->controlWindow)))
    window->SelectDevice(icon.device.panel, icon.device.number);
}

void EditIconDevice(Workspace& workspace, const TMyShape& icon) {
  // A panel is found by its own number, not by the fixed one: panel 5 is looked up as 5, 5, but
  // area 3 of that panel as 5, 3.
  if (auto* editor = dynamic_cast<RecordWindow*>(workspace.open(workspace.editorOf(icon.kind->table))))
    editor->FindRecord(icon.device.panel, icon.kind->fixedNumber ? icon.device.panel : icon.device.number);
}

void StartHistoryViewer(Workspace& workspace, const AlarmDevice& device) {
  launchhistoryreport(workspace.site(), HistoryOf::Device, {device.type, device.panel, device.number});
}

}  // namespace

IconMenu::IconMenu(Workspace& workspace, const TMyShape& icon, QWidget* window)
    : QMenu(window), workspace_(workspace), icon_(icon) {
  setAttribute(Qt::WA_DeleteOnClose);
  // Qt takes a single ampersand in a caption as the mark of a shortcut key, so "A & B" is passed
  // as "A && B".
  QAction* header = addAction(SiteMaps(workspace.site()).text(icon.kind->header, icon).replace('&', "&&"));
  QFont bold = font();
  bold.setBold(true);
  header->setFont(bold);
  addSeparator();
}

// A command may ask the operator, so it runs when the menu is gone.
void IconMenu::add(const QString& caption, std::function<void()> command, bool isEnabled) {
  QAction* action = addAction(caption);
  action->setEnabled(isEnabled);
  // Both the connection and the timer hang on the window rather than the menu, which deletes
  // itself on closing. If the window goes first, the command is dropped.
  connect(action, &QAction::triggered, parent(),
          [window = parent(), command] { QTimer::singleShot(0, window, command); });
}

void IconMenu::addEdit() {
  // Needs the general right, the kind's own right and an editor for its table.
  const bool mayEdit = workspace_.allowed("Installer1") && workspace_.allowed(icon_.kind->editRight);
  add(
      "Edit", [&workspace = workspace_, icon = icon_] { EditIconDevice(workspace, icon); },
      mayEdit && !workspace_.editorOf(icon_.kind->table).isEmpty());
}

void IconMenu::addDeviceCommands(const QString& deisolate) {
  // Locals, so that the lambdas below copy the icon instead of capturing this menu.
  Workspace& workspace = workspace_;
  const TMyShape icon = icon_;
  const QWidget* from = parentWidget();
  const auto command = [&](RequestType request, const char* description) {
    // Only the pointer to the description is copied, so it has to be a literal.
    return [=, &workspace] { queue(workspace, icon.device, request, description, from); };
  };
  const bool mayControl = workspace.allowed(icon.kind->controlRight);
  if (icon.kind->canBeIsolated) {
    add("Isolate", command(RequestType::Isolate, "Isolate"), mayControl);
    // The caller words the caption, but what is queued is described as "Deisolate" either way.
    add(deisolate, command(RequestType::Deisolate, "Deisolate"), mayControl);
  }
  const auto openControl = [=, &workspace] { control(workspace, icon); };
  add("Control", openControl, mayControl);
  const auto openHistory = [=, &workspace] { StartHistoryViewer(workspace, icon.device); };
  // Greyed out when the viewer program isn't there.
  add("History", openHistory, workspace.allowed("Custom1") && hasProgram("histview"));
}
