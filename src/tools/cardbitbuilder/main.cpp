#include "tools/cardbitbuilder/CardBitWindow.h"
#include "windows/program/MorvaApplication.h"

int main(int argc, char** argv) {
  return MorvaApplication(argc, argv, "34Bit Card data").run<CardBitWindow>();
}
