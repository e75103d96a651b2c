/*
 * Asks the print server and sends it jobs by running lpstat, lpoptions and lp as child processes.
 * Each run is a Tool, which belongs to the caller's context, collects what the program prints,
 * calls back from the event loop and then deletes itself. The three questions are killed after
 * kLongestQuestion, while lp may take as long as it needs. Only askPrinters keeps its result, in
 * `latest`, for latestPrinters.
 */
#include "reports/output/Printers.h"

#include <QProcess>
#include <QRegularExpression>

#include "reports/pages/Page.h"

namespace {

using namespace std::chrono_literals;
constexpr auto kLongestQuestion = 4s;

class Tool : public QProcess {
 public:
  using Ended = std::function<void(const QString& output, const QString& error)>;

  Tool(QObject* context, const QString& program, const QStringList& arguments, Ended ended)
      : QProcess(context), ended_(std::move(ended)) {
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("LC_ALL", "C.UTF-8");  // its answers are read
    setProcessEnvironment(environment);
    setStandardInputFile(nullDevice());
    // Queued, because a failed start can be reported while the constructor is still in start().
    // Such a program emits no finished(), and a crashed one emits both signals, so only
    // FailedToStart is handled below and end() runs once.
    connect(
        this, &QProcess::finished, this, [this] { end(failure()); }, Qt::QueuedConnection);
    connect(
        this, &QProcess::errorOccurred, this,
        [this, program](ProcessError error) {
          if (error == FailedToStart) end(program + " can't be started: " + errorString());
        },
        Qt::QueuedConnection);
    start(program, arguments);
  }

  // The finished() that this wait brings is queued for an object about to vanish, so the callback
  // doesn't run once the context is gone.
  ~Tool() override {
    if (state() == NotRunning) return;
    kill();
    waitForFinished();
  }

 private:
  QString failure() {
    if (exitStatus() == NormalExit && exitCode() == 0) return {};
    const QString told = QString::fromUtf8(readAllStandardError()).trimmed();
    return told.isEmpty() ? program() + " has failed." : told;
  }

  void end(const QString& error) {
    deleteLater();
    // A program that didn't start leaves the device closed. deleteLater() acts only back in the
    // event loop, so the members can still be used here.
    const QString output = isOpen() ? QString::fromUtf8(readAllStandardOutput()) : QString();
    std::exchange(ended_, {})(output, error);
  }

  Ended ended_;
};

PrinterList latest;

}  // namespace

const PrinterList& latestPrinters() {
  return latest;
}

// Both runs share `list` and `open`, and whichever ends last publishes the list. If one fails, the
// other's result is still in it.
void askPrinters(QObject* context, std::function<void(const PrinterList&)> answered) {
  const auto list = std::make_shared<PrinterList>();
  const auto open = std::make_shared<int>(2);
  const auto ask = [&](const QString& option, auto read) {
    auto* tool = new Tool(context, "lpstat", {option}, [=](const QString& output, const QString& error) {
      if (error.isEmpty())
        read(output);
      else
        list->failure = error;
      if (--*open > 0) return;
      latest = *list;
      answered(*list);
    });
    // A killed program counts as crashed, so failure() gives a text. The timer lapses if the tool
    // is deleted first.
    QTimer::singleShot(kLongestQuestion, tool, &QProcess::kill);
  };
  ask("-e", [list](const QString& output) { list->names = output.simplified().split(' ', Qt::SkipEmptyParts); });
  ask("-d", [list](const QString& output) { list->usual = output.section("default destination: ", 1).trimmed(); });
}

void askPaper(QObject* context, const QString& printer, std::function<void(QSizeF)> answered) {
  auto* tool =
      new Tool(context, "lpoptions", {"-p", printer, "-l"}, [answered](const QString& options, const QString&) {
        // lpoptions marks the current choice with an asterisk: `PageSize/Media Size: A4 *Letter`
        // gives Letter. Without any output the answer is A4.
        static const QRegularExpression letter("^PageSize.*\\*Letter", QRegularExpression::MultilineOption);
        answered(options.contains(letter) ? Paper::Letter : Paper::A4);
      });
  QTimer::singleShot(kLongestQuestion, tool, &QProcess::kill);
}

void askIfStopped(QObject* context, const QString& printer, std::function<void(bool)> answered) {
  auto* tool = new Tool(context, "lpstat", {"-p", printer}, [answered](const QString& state, const QString&) {
    answered(state.contains(" disabled since "));
  });
  QTimer::singleShot(kLongestQuestion, tool, &QProcess::kill);
}

void sendToPrinter(QObject* context, const QString& pdf, const QString& title, const PrinterSetup& setup,
                   const QStringList& options, std::function<void(const QString&)> sent) {
  QStringList arguments{"-d", setup.printer, "-t", title, "-n", QString::number(setup.copies)};
  if (setup.copies > 1)
    arguments << "-o"
              << "collate=true";
  // After `--`, a file name that begins with a dash isn't read as an option.
  arguments << "-o" << (setup.twoSided ? "sides=two-sided-long-edge" : "sides=one-sided") << options << "--" << pdf;
  new Tool(context, "lp", arguments, [sent](const QString&, const QString& error) { sent(error); });
}
