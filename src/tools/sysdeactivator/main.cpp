/*
 * Runs the deactivator window and returns the application's exit code.
 */
#include "tools/sysdeactivator/DeactivatorWindow.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  return MorvaApplication(argc, argv, "System Deactivator").run<DeactivatorWindow>();
}
