#include <gtest/gtest.h>

#include <QApplication>

#include "support/OwnHome.h"

// Every test program with windows starts here.
int main(int argc, char** argv) {
  static const OwnHome home;
  testing::InitGoogleTest(&argc, argv);
  QApplication application(argc, argv);
  application.setQuitOnLastWindowClosed(false);
  return RUN_ALL_TESTS();
}
