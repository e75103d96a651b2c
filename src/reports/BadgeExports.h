#pragma once

class QWidget;
class Workspace;

// The shapes of the functions that badgelib.so exports. They open their windows and return; no exception leaves any of
// them. Those with a result give 0 while the library isn't installed, and else 1. Texts are UTF-8.
namespace BadgeExports {

enum ConnectionKind { kMainProgram = 0, kZeltClient = 1, kKolt = 2 };
enum CallbackCode { kLayoutSaved = 1, kEditorClosed = 3 };
using Callback = void(int Code, const char* Data);  // the layout's file name, or an empty text

using InstallDLL = void(Workspace* App);
using InstallDLL1 = void();
using InstallDLL2 = void(Workspace* App);  // for another product's client, which has no workspace
using DeinstallDLL = void();
using GetVersionNo = void(char* Version);  // needs room for ten letters
using SetConnectionType = void(int Kind);
using DefaultPrinterAvailable = int();

using DisplayCardEditor = void(int SystemNo, const char* Alias, QWidget* Owner);  // only the system counts
using IssueCard = void(int SystemNo, int UserNo, const char* Alias);
using EditCard = int(const char* FileName);
using NewCard = int();
using CloseAllWindows = int();
using SetCardFile = int(const char* FileName);
using ReadyForEditPreview = int();
using AddCallback = int(Callback* Proc);

}  // namespace BadgeExports
