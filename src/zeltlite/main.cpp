/*
 * Builds the application and a program with allWindows(), then starts it inside run().
 */
#include "windows/program/MorvaApplication.h"
#include "zeltlite/AllWindows.h"
#include "zeltlite/shell/Program.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv);
  Program program(application, allWindows());
  return application.run([&] { program.start(); });
}
