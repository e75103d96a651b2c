#pragma once

#include <functional>
#include <optional>

#include "backupkeeper/jobs/Job.h"

class JobTab;
class QWidget;

// One row of a tab: what it shows, and what it puts into the job. Rows are read in their order, so a row's conditions
// may look at what the rows before it have said.
struct TabControl {
  using Condition = bool (*)(const TJob&);

  QString name, label;
  std::function<QWidget*(JobTab&)> make;
  std::function<void(QWidget*, TJob&)> read = {};  // may throw a JobRefusal
  int TJob::*number = nullptr;                     // that it gives, for a refusal to find it
  Condition enabled = nullptr, shown = nullptr;    // a hidden one says nothing
  bool isTyped = false;                            // and so is emptied, and says nothing, while it is off
  bool isMultiUserOnly = false;

  TabControl enabledIf(Condition condition) const;
  TabControl shownIf(Condition condition) const;
};

struct TabGroup {
  enum Place { Left, Right };

  Place place;
  QString title;
  std::vector<TabControl> controls;
};

// The archive that a tab writes or reads.
struct TabFile {
  QString name = {}, title = {}, hint = {};
  QString folderSetting = {};  // where its last folder is kept
  TabControl::Condition enabled = nullptr;

  // Of one that is read: the entry that marks it, and what is said of a file that won't do.
  QString description = {};
  QString notThere = {}, notSuch = {}, notChosen = {}, invalid = {};

  bool isRead() const { return !description.isEmpty(); }
};

struct TabSpec {
  QString caption;
  JobKind kind;
  std::optional<TabFile> file = {};
  std::vector<TabGroup> groups = {};
  QString warning = {}, note = {};
  QString multiUserNote = {};  // where that differs

  QString clients = {};  // of a kind that needs the others stopped: the wizard's word for them
};

const std::vector<TabSpec>& tabSpecs();

// The words for declaring rows.
namespace tab {

TabControl systemList(const QString& name, int TJob::*system);
TabControl panelList(const QString& name, const QString& label, int TJob::*system, int TJob::*panel);
TabControl moment(const QString& dateName, const QString& timeName, const QString& label, WallTime TJob::*field,
                  QTime initially = {},    // without a time: now
                  QTime ofWholeDay = {});  // when another day is chosen
TabControl check(const QString& name, const QString& text, bool TJob::*field, bool initially = false);
TabControl forceExit(const QString& name);
TabControl historyKind(const QStringList& names);
TabControl runList(const QString& name);
TabControl formatList(const QString& name);
TabControl packLevel(const QString& name);
TabControl volumeSize(const QString& name);
TabControl exportedSystem(const QString& name);  // these two show what the chosen archive holds
TabControl exportedPanel(const QString& name);
TabControl newSystem(const QString& name);
TabControl newPanel(const QString& name);
TabControl description(const QString& name, QString TJob::*field);

}  // namespace tab
