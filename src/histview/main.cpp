/*
 * Starts the history window with the command-line arguments, less the program's name.
 */
#include "histview/THistQryFrm.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv, "Custom History");
  return application.run<THistQryFrm>(application.arguments().mid(1));
}
