// The smallest program with a window and a long job: for the tests of the common start, and to begin a new one from.

#include <QLabel>
#include <QThread>
#include <cstdio>

#include "database/longwork/LongJob.h"
#include "windows/program/Help.h"
#include "windows/program/MorvaApplication.h"

namespace {

void say(const char* line) {
  std::puts(line);
  std::fflush(stdout);
}

class SampleWindow : public QLabel {
 public:
  explicit SampleWindow(bool closesItself) : QLabel("Working until the program ends...") {
    setMargin(24);
    offerHelp(this, 70);
    connect(&job_, &LongJob::finished, this, [] { say("finished"); });
    job_.start([this, closesItself](LongJob::Worker& worker) {
      say("working");
      if (closesItself) worker.post([this] { close(); });
      while (!worker.isCancelled()) QThread::msleep(10);
      QThread::msleep(100);  // what a real job has to clear away
      say("cleared");
    });
  }

 private:
  LongJob job_;
};

}  // namespace

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv, "Sample Tool");
  return application.run<SampleWindow>(application.arguments().contains("close"));
}
