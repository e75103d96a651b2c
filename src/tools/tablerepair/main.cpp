/*
 * Starts the application with the repair window, passing the first argument as access code.
 */
#include "tools/tablerepair/RepairWindow.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  MorvaApplication application(argc, argv, "MORVA Verify and Rebuild Utility");
  return application.run<RepairWindow>(application.arguments().value(1));
}
