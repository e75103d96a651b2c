#pragma once

#include <QApplication>
#include <functional>

// The start and the end of every program with windows, so that all look and fail alike:
//
//   int main(int argc, char** argv) {
//     return MorvaApplication(argc, argv, "Table Repair").run<RepairWindow>();
//   }
//
// What no handler has caught ends here, as a message for the operator; the program goes on.
class MorvaApplication : public QApplication {
  Q_OBJECT

 public:
  MorvaApplication(int& argc, char** argv, const QString& name = "Morva");
  static MorvaApplication* instance() { return qobject_cast<MorvaApplication*>(QApplication::instance()); }

  // Reads the settings, takes the program's first step and runs until end(). When either throws, the program fails with
  // that text. The answer is the exit code.
  int run(const std::function<void()>& start);

  // The same for a program that is one window, and ends when that is closed.
  template <class Window, class... Arguments>
  int run(Arguments&&... arguments) {
    return runWindow([&] { return new Window(std::forward<Arguments>(arguments)...); });
  }

  // Cancels the long jobs and ends the program after the last of them. The first code counts.
  void end(int code = 0);
  bool isEnding() const { return isEnding_; }
  void fail(const QString& text);  // tells it, then ends with 1

  void AppException(const std::exception& exception);  // what becomes of an error that nobody has caught
  // For a program that shows it for as long as it lasts: what its clocks can't do meanwhile brings no box.
  void setShowsSilentServer() { showsSilentServer_ = true; }
  bool notify(QObject* receiver, QEvent* event) override;

 signals:
  // When nobody listens, a damaged database is told like any other error.
  void DatabaseCorrupt(const QString& reason);
  // No questions now. Whoever listens calls end() when all is closed; when nobody does, the program ends by itself.
  void sessionEnds();

 protected:
  bool event(QEvent* event) override;

 private:
  int runWindow(const std::function<QWidget*()>& make);
  void endSession();

  bool isEnding_ = false;
  bool showsSilentServer_ = false;
};
