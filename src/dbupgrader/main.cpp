/*
 * Runs the update window with the command line's arguments, and exits with 1 whenever hasFailed is
 * set.
 */
#include "dbupgrader/window/TMorvaDatabaseUpdate.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv, "KDBUPDAT.EXE");
  bool hasFailed = false;
  const int code = application.run<TMorvaDatabaseUpdate>(application.arguments().mid(1), hasFailed);
  return hasFailed ? 1 : code;
}
