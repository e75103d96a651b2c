#include "windows/program/MorvaApplication.h"
#include "zeltlite/shell/Program.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv);
  Program program(application);
  return application.run([&] { program.start(); });
}
