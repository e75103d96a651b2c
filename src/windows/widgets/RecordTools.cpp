/*
 * Adds buttons whose usual name and key come from one table. add() lets the caller's own name
 * replace the usual one, and gives a key only if there is a keyWindow_ and the table has one for
 * the picture.
 */
#include "windows/widgets/RecordTools.h"

#include <map>

namespace {

struct Tool {
  const char *name = "", *key = "";
};

// Help has no key here: F1 belongs to the window, with or without a toolbar.
Tool toolOf(Picture picture) {
  static const std::map<Picture, Tool> tools{
      {Picture::Print, {"Print", "Ctrl+P"}},
      {Picture::New, {"New", "F2"}},
      {Picture::Save, {"Save", "F3"}},
      {Picture::Cancel, {"Cancel", "F4"}},
      {Picture::Delete, {"Delete", "F5"}},
      {Picture::First, {"First Record", "F6"}},
      {Picture::Prior, {"Previous Record", "F7"}},
      {Picture::Next, {"Next Record", "F8"}},
      {Picture::Last, {"Last Record", "F9"}},
      {Picture::Help, {"Help (F1)"}},
  };
  // A picture without an entry gets an empty name and no key, so its caller has to pass ownName.
  return tools.contains(picture) ? tools.at(picture) : Tool();
}

}  // namespace

RecordTools::RecordTools(QWidget* keyWindow) : keyWindow_(keyWindow) {
  setIconSize({20, 20});
}

QAction* RecordTools::add(Picture picture, std::function<void()> pressed, const QString& ownName) {
  const Tool tool = toolOf(picture);
  QAction* action = addAction(icon(picture), ownName.isEmpty() ? tool.name : ownName);
  connect(action, &QAction::triggered, this, std::move(pressed));
  if (!keyWindow_ || !*tool.key) return action;
  action->setShortcut(QKeySequence(tool.key));
  // The key works while the keyboard is in a widget that has the action, or in a child of it.
  // Hence the action is added to keyWindow_ too: the toolbar alone would hardly ever have the
  // keyboard.
  action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
  action->setToolTip(QString("%1 (%2)").arg(action->text(), tool.key));
  keyWindow_->addAction(action);
  return action;
}
