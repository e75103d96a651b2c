/*
 * Sends the list of panel addresses over a simulated serial line and compares what arrives byte by
 * byte. The settings map a port name to that line, and the database says which panels use the
 * interface and at what speed the port runs. SendIpMapping reports through a callback, so the test
 * waits for the outcome before it looks.
 */
#include "core/work/IpMapping.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>

#include "machine/Settings.h"
#include "panel/SerialLine.h"
#include "support/TestDatabase.h"
#include "support/Waiting.h"

namespace {

class ListeningLine : public sim::SerialLine {
 public:
  QByteArray heard;

 protected:
  void arrived(const QByteArray& bytes) override { heard += bytes; }
};

TEST(IpMappingTest, ThePassThroughInterfaceLearnsWhereItsPanelsAre) {
  const QTemporaryDir folder;
  // Has to be set before Settings() is used, so that the port is written to the temporary file;
  // the end of the test unsets it for those that follow.
  qputenv("MORVA_SETTINGS", folder.filePath("settings.json").toUtf8());
  ListeningLine line;
  Settings().setText("Ports", "COM 3", line.path());
  TestDatabase database;

  // COMMSPORT counts from 0, so 2 means "COM 3". In system 1 panels 3 and 7 use the interface, in
  // system 2 just panel 3.
  database->insert("PORTS", {{"SYSTEMNO", 1}, {"DEVICENO", 2}, {"COMMSPORT", 2}, {"BAUDRATE", 9}});
  for (int system = 1; system <= 2; ++system)
    for (int panel : {3, 5, 7}) {
      database->insert("DROVA", {{"SYSTEMNO", system},
                                 {"DROVANTEERNO", panel},
                                 {"PORT", 2},
                                 {"QUORVAFLO", panel != 5 && (system == 1 || panel == 3)}});
      database->insert("IPCFG", {{"SYSTEMNO", system},
                                 {"DROVANTEERNO", panel},
                                 {"DROVANTEER_IP3", 10},
                                 {"DROVANTEER_IP2", 0},
                                 {"DROVANTEER_IP1", system - 1},
                                 {"DROVANTEER_IP0", panel}});
    }

  std::optional<QString> outcome;
  SendIpMapping(*database, 1, 0, [&](const QString& error) { outcome = error; });
  EXPECT_TRUE(comesTrue([&] { return outcome.has_value(); }));
  EXPECT_EQ(outcome->toStdString(), "");
  EXPECT_EQ(line.heard, "\nSTART IPMAPPING\r\nAAA=3,IP=10.0.0.3\r\nAAA=7,IP=10.0.0.7\r\nEND IPMAPPING\r");

  // A port that is closed too early cuts the text off.
  database->update("PORTS", {1, 2}, {{"BAUDRATE", 3}});
  constexpr int kBaudRate = 2400;
  QElapsedTimer clock;
  clock.start();
  outcome.reset();
  SendIpMapping(*database, 1, 0, [&](const QString& error) { outcome = error; });
  EXPECT_TRUE(comesTrue([&] { return outcome.has_value(); }));
  EXPECT_EQ(outcome->toStdString(), "");
  // A byte takes ten bits on the line, with its start and stop bit. The text has 70 bytes, so 70 *
  // 10,000 / 2400 gives 291 ms, and with the 250 ms on top the port must stay open for at least
  // 541 ms.
  EXPECT_GE(clock.elapsed(), 250 + ipMapping(*database, 1).size() * 10'000 / kBaudRate);

  // Another system: its own panels, and none of them has a serial port.
  SendIpMapping(*database, 2, 0, [&](const QString& error) { outcome = error; });
  // There is no wait here, so the error has to be reported before the call returns; outcome still
  // holds the earlier result until then.
  EXPECT_FALSE(outcome->isEmpty());
  EXPECT_EQ(ipMapping(*database, 2), "\nSTART IPMAPPING\r\nAAA=3,IP=10.0.1.3\r\nEND IPMAPPING\r");
  qunsetenv("MORVA_SETTINGS");
}

}  // namespace
