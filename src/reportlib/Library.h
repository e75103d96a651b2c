#pragma once

#include "reportlib/ReportSpec.h"
#include "reports/windows/PageJob.h"

class PageWindows;

// The library between InstallDLL and DeinstallDLL. Before and after, the two below throw.
Workspace& hostWorkspace();
PageWindows& pageWindows();

// The course of an entry point: the report's dialog, if it has one, and then preview or printer. It returns at once and
// throws nothing. The preset is the run as the dialog begins with it; it has the system's number at least.
void startReport(const ReportSpec& spec, const ReportRun& preset) noexcept;

// One run, with its own connection to the site's database. It logs and tells its failure itself.
PageJob pageJob(const ReportSpec& spec, const ReportRun& run);

// Traces an exported function, such as "installdll". An error goes no further: it is logged and told with the prefix,
// or as its line in the log where there is none.
void guarded(const QString& traceName, const QString& errorPrefix, const std::function<void()>& body) noexcept;
void tellError(const QString& traceName, const QString& errorPrefix, const std::exception& error);
