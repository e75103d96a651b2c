#include "windows/program/MorvaApplication.h"

#include <langinfo.h>

#include <QAbstractButton>
#include <QMetaMethod>
#include <QPointer>
#include <QTimer>
#include <clocale>
#include <csignal>

#include "database/longwork/LongJob.h"
#include "machine/Settings.h"
#include "machine/programs/SessionEnd.h"
#include "windows/program/Box.h"
#include "windows/program/SuiteStyle.h"

namespace {

bool isSilentServer(const std::exception& exception) {
  const auto* error = dynamic_cast<const DatabaseError*>(&exception);
  return error && error->kind() == DatabaseError::Kind::NoAnswer;
}

// A button that is pressed by its key clicks when its timer runs out.
bool comesUnasked(const QObject* receiver, const QEvent* event) {
  return event->type() == QEvent::MetaCall || event->type() == QEvent::Paint ||
         (event->type() == QEvent::Timer && !qobject_cast<const QAbstractButton*>(receiver));
}

// Qt gives Firebird's client the password in UTF-8, and the client reads it by the locale, of which a service has none.
// Only the environment holds: Qt takes the locale from there again at the first key. For before any thread runs.
void takeUtf8Locale() {
  if (std::setlocale(LC_CTYPE, "") && qstrcmp(::nl_langinfo(CODESET), "UTF-8") == 0) return;
  if (!qEnvironmentVariableIsEmpty("LC_ALL")) qputenv("LANG", qgetenv("LC_ALL"));
  qunsetenv("LC_ALL");
  qputenv("LC_CTYPE", "C.UTF-8");
}

// Qt keeps the colour of hints as it is on a light desktop, where a dark one doesn't name its own.
QPalette withHints(const QPalette& desktop) {
  QColor pale = desktop.color(QPalette::Text);
  pale.setAlphaF(0.6F);
  QPalette hints;
  hints.setColor(QPalette::PlaceholderText, pale);
  return hints;
}

int& beforeQt(int& argc) {
  // A program may outlive whoever read its output, as the automatic restore does. A warning must not end it then.
  std::signal(SIGPIPE, SIG_IGN);
  takeUtf8Locale();
  // Wayland lets no program come to the front by itself, as it must for an alarm. Through its X server Morva may.
  if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "xcb;wayland");
  return argc;
}

}  // namespace

MorvaApplication::MorvaApplication(int& argc, char** argv, const QString& name) : QApplication(beforeQt(argc), argv) {
  setStyle(new SuiteStyle);
  setPalette(withHints(palette()));
  setApplicationName(name);
  setApplicationVersion(MORVA_VERSION);
  setWindowIcon(QIcon(":/data/morva.png"));
  setQuitOnLastWindowClosed(false);  // between two steps, such as a log-off and the next login, no window is open
  connect(new SessionEnd(this), &SessionEnd::asked, this, &MorvaApplication::endSession);
}

int MorvaApplication::run(const std::function<void()>& start) {
  QTimer::singleShot(0, this, [this, start] {
    try {
      Settings();  // throws when they can't be read
      start();
    } catch (const std::exception& error) {
      fail(QString::fromUtf8(error.what()));
    }
  });
  return exec();
}

int MorvaApplication::runWindow(const std::function<QWidget*()>& make) {
  QPointer<QWidget> window;
  const int code = run([&] {
    window = make();
    window->setAttribute(Qt::WA_DeleteOnClose);
    connect(
        window, &QObject::destroyed, this, [this] { end(); }, Qt::QueuedConnection);
    window->show();
  });
  delete window;
  return code;
}

void MorvaApplication::end(int code) {
  if (!std::exchange(isEnding_, true)) LongJob::stopAll(this, [code] { exit(code); });
}

void MorvaApplication::fail(const QString& text) {
  showBox(nullptr, QMessageBox::Critical, text, QMessageBox::Ok, [this](auto) { end(1); });
}

void MorvaApplication::endSession() {
  if (isSignalConnected(QMetaMethod::fromSignal(&MorvaApplication::sessionEnds)))
    emit sessionEnds();
  else
    end();
}

bool MorvaApplication::notify(QObject* receiver, QEvent* event) {
  const bool isSilenceShown = showsSilentServer_ && comesUnasked(receiver, event);
  try {
    return QApplication::notify(receiver, event);
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& exception) {
    if (!isSilenceShown || !isSilentServer(exception)) AppException(exception);
  }
  return true;
}

void MorvaApplication::AppException(const std::exception& exception) {
  const QString text = QString::fromUtf8(exception.what());
  const auto* error = dynamic_cast<const DatabaseError*>(&exception);
  if (error && error->kind() == DatabaseError::Kind::Damaged &&
      isSignalConnected(QMetaMethod::fromSignal(&MorvaApplication::DatabaseCorrupt))) {
    emit DatabaseCorrupt("A database exception occured. The exception message is:\n\n" + text);
    return;
  }
  if (isSilentServer(exception)) return showBox(activeWindow(), QMessageBox::Critical, text);
  showBox(activeWindow(), QMessageBox::Critical,
          "An exception occured while running the program. The exception message is:\n\n" + text);
}

// The session manager sends it when the desktop session really ends. The program itself leaves by end().
bool MorvaApplication::event(QEvent* event) {
  if (event->type() != QEvent::Quit) return QApplication::event(event);
  endSession();
  return true;
}
