/*
 * Runs the pack window and returns the application's exit code.
 */
#include "tools/dbpacker/PackWindow.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  return MorvaApplication(argc, argv, "MORVA Pack Tables").run<PackWindow>();
}
