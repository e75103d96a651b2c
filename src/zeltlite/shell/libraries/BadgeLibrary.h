#pragma once

#include <QObject>

#include "zeltlite/shell/libraries/SuiteLibrary.h"

// The main program's way to the library that designs and prints cards. Workspace::allowed answers for the two names.
class BadgeLibrary : public QObject {
  Q_OBJECT

 public:
  static constexpr const char *kEditor = "CardLayoutEditor1", *kIssue = "IssueCard";

  BadgeLibrary(Workspace& workspace, QObject* parent) : QObject(parent), workspace_(workspace) {}
  ~BadgeLibrary() override { UnloadBadgeLibrary(); }

  static BadgeLibrary* of(Workspace& workspace);  // nullptr where that is no main window

  void LoadBadgeLibrary() { library_.load("badgelib.so", workspace_); }  // a site without cards needs no message
  void UnloadBadgeLibrary() { library_.unload(); }
  bool isLoaded() const { return library_.isLoaded(); }

  void DisplayCardEditor();
  void IssueCard(int user);
  void CloseAllWindows();  // without a question: the designer has been asked with the editors

 private:
  Workspace& workspace_;
  SuiteLibrary library_;
};
