#include <gtest/gtest.h>

#include <QCoreApplication>

#include "support/OwnHome.h"

// Test programs with windows bring a main function of their own.
int main(int argc, char** argv) {
  static const OwnHome home;
  testing::InitGoogleTest(&argc, argv);
  QCoreApplication application(argc, argv);
  return RUN_ALL_TESTS();
}
