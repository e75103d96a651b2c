#pragma once

#include <QString>

class PanelCommunications;
class QWidget;
class StatusReplies;
enum class RecordType : quint8;
struct TDataModule1;

// How a window comes to the front. One that opens by itself, such as the alarm list, leaves the keyboard to whoever is
// typing.
enum class Opening { WithKeyboard, WithoutKeyboard };

// What a window finds around it: the site, the panels and what the main window does for its windows. The main window
// implements it and hands it to every window that it makes.
class Workspace {
 public:
  virtual ~Workspace() = default;

  virtual TDataModule1& site() = 0;
  virtual PanelCommunications& communications() = 0;
  virtual StatusReplies& replies() = 0;

  // The one question on every road: may the operator open this window (its key), or do what this item of the main menu
  // does (its name)? open() asks it by itself; a button that leads there asks it to be grey.
  virtual bool allowed(const QString& what) const = 0;

  // Why this program can't do what needs the line or its answers, such as "Computer GATE talks to the panels."; empty
  // when it can. A window that is good for nothing else says needsLine in its WindowSpec; others ask before they act.
  virtual QString lineRefusal() const = 0;

  // Windows by their key in the registry. open() brings a single window forward when it is open already; it gives
  // nullptr when the operator may not see it, when its records can't be read, or when there is no such window.
  virtual QWidget* open(const QString& key, Opening opening = Opening::WithKeyboard) = 0;
  virtual QWidget* find(const QString& key) const = 0;       // the newest open one, or nullptr
  virtual QString editorOf(const QString& table) const = 0;  // its key, without opening it; empty: there is none
  // The help page of a topic. The details, as Markdown, are what the window can say of itself: its fields and ranges.
  virtual void showHelp(int topic, const QString& details = {}) = 0;

  // Before a system is switched: closes every window but this one, or none, when the operator wants to go on with
  // unsaved work. Then store what is to change, and switch.
  virtual bool CloseAllChildWindows(QWidget* keep) = 0;
  virtual void ChangeSystem(int system) = 0;

  // After a save: the panels' own log gets the notice that the computer has changed this record.
  virtual void LogRecordChange(int panel, int device, RecordType type) = 0;
};

// Implemented by windows that may hold unsaved work.
class UnsavedWork {
 public:
  virtual ~UnsavedWork() = default;

  // Asks the operator what is to become of it, if there is any. False: go on working, nothing closes. After true the
  // window may be deleted without another question, or stay as it is because another window's answer was false.
  virtual bool mayClose() = 0;
};
