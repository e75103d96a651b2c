#include "tools/accountsetter/TAccountsetterForm.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  bool hasFailed = false;
  const int code = MorvaApplication(argc, argv, "MORVA Server Account Manager").run<TAccountsetterForm>(hasFailed);
  return hasFailed ? 1 : code;
}
