#pragma once

#include <QList>

struct TDataModule1;

// What the history query program shows: the events that the operator asks it for, those of a device, or of a user.
enum class HistoryOf { Anything = 1756, Device = 1757, User = 1758 };

// Starts it for the current system, or tells the operator why it can't. The numbers are those of the device (record
// type, panel and device) or of the user. It tells its progress to this process.
void launchhistoryreport(TDataModule1& site, HistoryOf what = HistoryOf::Anything, const QList<int>& numbers = {});

// Brings the windows of all that run to the front.
void showHistoryReports();

// What the history query program may be asked, in lParam.
inline constexpr int WM_CUSTHISTCMD = 1379;
inline constexpr int CHR_CLOSE_REQUEST = 1770, CHR_SHOW_REQUEST = 1771;
