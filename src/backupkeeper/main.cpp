/*
 * Hands the program's start to the application's run(), whose result becomes the exit code.
 */
#include "backupkeeper/window/KeeperProgram.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv, "Morva backupkeeper");
  KeeperProgram program(application);
  return application.run([&] { program.start(); });
}
