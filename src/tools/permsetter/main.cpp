/*
 * Runs the dialog, and returns 1 unless its work succeeded.
 */
#include "tools/permsetter/TPermsetter_Form.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  bool isDone = false;
  const int code = MorvaApplication(argc, argv, "Set Permissions").run<TPermsetter_Form>(isDone);
  return isDone ? code : 1;
}
