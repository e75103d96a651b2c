// A host of badgelib.so that knows nothing of the suite but the library's exports. Each line of its input is a call,
// "IssueCard 7", and is answered with a line; what the callback hears is printed as it comes.

#include <unistd.h>

#include <QAction>
#include <QLibrary>
#include <QSocketNotifier>
#include <cstdio>

#include "reports/BadgeExports.h"

namespace {

QLibrary library;

// Flushed at once because stdout may be a pipe, whose reader waits for the line and would time out
// on a buffered one.
void say(const QString& line) {
  std::puts(qUtf8Printable(line));
  std::fflush(stdout);
}

// Lacks the leading '=' of an answer, so that the caller can tell the two apart.
void heard(int code, const char* data) {
  say(QString("callback %1 %2").arg(code).arg(data));
}

// Sorted because Qt promises no order for topLevelWidgets; a message box counts with its text,
// line breaks turned into spaces.
QString windowTitles() {
  QStringList titles;
  for (const QWidget* window : QApplication::topLevelWidgets()) {
    const auto* box = qobject_cast<const QMessageBox*>(window);
    if (window->isVisible()) titles += box ? box->text().simplified() : window->windowTitle();
  }
  titles.sort();
  return titles.join('|');
}

// One name serves as the function's type and as its symbol, so CALL needs a name that the library
// exports.
#define CALL(name, ...) reinterpret_cast<BadgeExports::name*>(library.resolve(#name))(__VA_ARGS__)

QString answer(const QString& call, const char* argument) {
  // Room for R02.00.01, nine characters and the ending zero. Calls that return nothing themselves
  // fall through and answer with this text, empty unless GetVersionNo filled it.
  char version[10] = "";
  if (call == "Windows") return windowTitles();
  if (call == "Exports") return QString::number(library.resolve(argument) != nullptr);
  if (call == "Press")
    for (const QWidget* window : QApplication::topLevelWidgets())
      if (auto* action = window->findChild<QAction*>(argument)) action->trigger();
  if (call == "SetConnectionType") CALL(SetConnectionType, std::atoi(argument));
  if (call == "InstallDLL2") CALL(InstallDLL2, nullptr);
  if (call == "DeinstallDLL") CALL(DeinstallDLL);
  if (call == "GetVersionNo") CALL(GetVersionNo, version);
  if (call == "DisplayCardEditor") CALL(DisplayCardEditor, 1, nullptr, nullptr);
  if (call == "IssueCard") CALL(IssueCard, 1, std::atoi(argument), nullptr);
  if (call == "AddCallback") return QString::number(CALL(AddCallback, heard));
  if (call == "EditCard") return QString::number(CALL(EditCard, argument));
  if (call == "NewCard") return QString::number(CALL(NewCard));
  if (call == "SetCardFile") return QString::number(CALL(SetCardFile, argument));
  if (call == "ReadyForEditPreview") return QString::number(CALL(ReadyForEditPreview));
  if (call == "CloseAllWindows") return QString::number(CALL(CloseAllWindows));
  if (call == "DefaultPrinterAvailable") return QString::number(CALL(DefaultPrinterAvailable));
  return version;
}

void readCall() {
  QByteArray line;
  // Read byte by byte from the descriptor: a buffered reader could take in the next line too, and
  // the notifier would not fire for it. End of input quits with 0.
  for (char letter = 0; letter != '\n'; line += letter)
    if (read(STDIN_FILENO, &letter, 1) != 1) return QCoreApplication::exit();
  const QString text = QString::fromUtf8(line).trimmed();
  say("= " + answer(text.section(' ', 0, 0), qUtf8Printable(text.section(' ', 1))));
}

}  // namespace

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  library.setFileName(application.applicationDirPath() + "/badgelib.so");
  // Keeps the library's code mapped until the process ends, as Qt may still call into it on the
  // way out.
  library.setLoadHints(QLibrary::PreventUnloadHint);
  if (!library.load()) return say(library.errorString()), 1;

  // Also keeps the loop running: by default Qt quits when the last window closes, as it could
  // after CloseAllWindows.
  QLabel window("This client's cards are drawn and printed by the badge library.");
  window.setWindowTitle("Client");
  window.setMargin(24);
  window.show();
  QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
  QObject::connect(&input, &QSocketNotifier::activated, readCall);
  const int result = application.exec();
  // Called while the QApplication still exists, which widgets need for as long as they live.
  CALL(DeinstallDLL);
  return result;
}
