#include <QTimer>

#include "windows/program/MorvaApplication.h"
#include "zeltlite/shell/Program.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv);
  Program program(application);
  QTimer::singleShot(0, &program, &Program::start);
  return application.exec();
}
