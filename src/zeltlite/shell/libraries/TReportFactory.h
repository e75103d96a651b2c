#pragma once

#include <QTimer>
#include <optional>

#include "reports/layout/ReportRun.h"
#include "zeltlite/shell/libraries/SuiteLibrary.h"

// The main program's way to the report library. A report is known by the name of its entry point, and starts a moment
// after it was asked for, when the handler that asked has returned; of two within that moment only the second does.
//
// Menus and editors start reports by Workspace::open(entry), and Workspace::allowed(entry) tells whether they can.
class TReportFactory : public QTimer {
  Q_OBJECT

 public:
  TReportFactory(Workspace& workspace, QObject* parent);
  ~TReportFactory() override { UnloadReportLibrary(); }

  static TReportFactory* of(Workspace& workspace);  // nullptr where that is no main window
  static bool isReport(const QString& key) { return key.startsWith("Do") && key.contains("_Report"); }
  static QString permittedBy(const QString& entry);

  std::optional<QString> LoadReportLibrary();  // nothing, or why it can't be loaded
  void UnloadReportLibrary();
  void CloseReportWindows();
  bool isLoaded() const { return library_.isLoaded(); }
  bool offers(const QString& entry) const { return library_.find<void()>(entry); }

  void StartSystemReport(const QString& entry);
  void StartReportIntIntStr(int system, bool useSql, const RowCondition& users);              // the user report
  void StartReportIntStrStr(int system, const RowCondition& users, const QString& criteria);  // the album
  void StartReportIntInt(int system, int user);                                               // the journal

 private:
  void request(const QString& entry, std::function<void()> report);
  void FireReport();

  Workspace& workspace_;
  SuiteLibrary library_;
  QString entry_;
  std::function<void()> report_;
};
