#pragma once

#include "reports/layout/ReportRun.h"

class Workspace;

// The shapes of the functions that reportlib.so exports. An entry point opens its dialog and returns; no exception
// leaves any of them.
namespace ReportExports {

using InstallDLL = void(Workspace* App);
using DeinstallDLL = void();
using CloseAllWindows = void();
using SetPrintPreview = void(bool Preview);
using GetVersionNumber = void(unsigned char* Version);  // a length and that many letters, at most 255

using SystemReport = void(int SystemNo);
// SQLText is a condition on USERS; the report adds system and range.
using DoUser_Report = void(int SystemNo, bool UseSQL, const RowCondition& SQLText);
using DoUserMug_Report = void(int SystemNo, const RowCondition& SQLText, const QString& CriteriaText);
using DoUserJournal_Report = void(int SystemNo, int UserNo);

}  // namespace ReportExports
