#pragma once

#include <QHash>
#include <QStringList>
#include <functional>
#include <vector>

class QWidget;
class Workspace;
struct EditorSpec;

// Where a monitoring window stands in the main window, so that all of them can be seen at once.
enum class MonitorPlace { Anywhere = -1, Whole, TopLeft, TopRight, Middle, Bottom };

// A kind of window. The menu opens it by its key, which is the name of its class or declaration; the menu item that
// does so also permits it, and the pop-up menu's item shows whether it is open. A QDialog opens above the main window,
// every other widget within it. Windows are deleted when they close.
struct WindowSpec {
  QString key;
  std::function<QWidget*(Workspace&)> create;
  bool single = false;  // opening it again brings the open one forward
  MonitorPlace place = MonitorPlace::Anywhere;
  bool staysOnTop = false;   // of a QDialog: the other windows can be used meanwhile
  QString permittedBy = {};  // a menu item; a window that no menu opens needs one, or nobody may open it
  bool needsLine = false;    // refused, and closed, while Workspace::lineRefusal() has a reason
  std::function<QString(Workspace&)> refusal = {};  // tells the operator why it can't open now; empty text: it can
  const EditorSpec* editor = nullptr;               // of a record editor: its declaration, which tells its table
  QString table = {};                               // of an editor without such a declaration
};

// Every window that the program can open. The folders of the main program add theirs to the list in AllWindows.cpp.
class WindowRegistry {
 public:
  void add(const WindowSpec& window);
  void add(const std::vector<WindowSpec>& windows) {
    for (const WindowSpec& window : windows) add(window);
  }
  const WindowSpec* find(const QString& key) const {
    const auto found = windows_.constFind(key);
    return found == windows_.cend() ? nullptr : &*found;
  }
  QStringList keys() const { return windows_.keys(); }

  // The key of the window that edits a table, whose name may be in any case of letters; empty when there is none.
  // Where several do, the one that was added first.
  QString editorOf(const QString& table) const { return editors_.value(table.toUpper()); }

 private:
  QHash<QString, WindowSpec> windows_;
  QHash<QString, QString> editors_;  // by table
};
