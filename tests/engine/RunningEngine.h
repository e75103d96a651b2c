#pragma once

#include <gtest/gtest.h>

#include "panel/PanelLine.h"
#include "panel/SerialLine.h"
#include "panel/engine/TCommunications.h"
#include "support/TestDatabase.h"
#include "support/ToldShell.h"
#include "support/Waiting.h"

using namespace std::chrono_literals;

// Addresses of this machine: the computer has the first, panels the others.
inline QString loopback(int number) {
  return QHostAddress(0x7F00'0000 + quint32(number)).toString();
}

// The port through which the computer reaches the panels at address number + 1.
inline Row udpPort(int number = 1) {
  return {{"SYSTEMNO", 1},
          {"DEVICENO", number},
          {"COMMSMODE", int(CommsMode::Udp)},
          {"IP_ADDRESS", loopback(1 + number)},
          {"IP_PORT", sim::freePort()}};
}

// A second of the system's settings lasts 20 milliseconds.
inline Timings inAHurry() {
  return {.second = 20ms,
          .v8Gap = 2ms,
          .bufferFull = 5ms,
          .betweenPolls = 1ms,
          .lineAnswer = 50ms,
          .beforeOpening = 1ms,
          .afterClosing = 1ms,
          .beforeReopening = 20ms,
          .beforeModem = 1ms,
          .modemReset = 200ms,
          .modemAnswer = 200ms,
          .modemRest = 300ms,
          .modemConnect = 1s,
          .settling = 10ms,
          .modemPause = 1ms,
          .modemSilence = 40ms,
          .afterHangUp = 10ms,
          .ring = 20ms,
          .beforeRinging = 10ms,
          .multiRingCall = 3s,
          .callBackCall = 3s};
}

inline void stop(TCommunications& communications) {
  bool isStopped = false;
  communications.stop([&] { isStopped = true; });
  EXPECT_TRUE(comesTrue([&] { return isStopped; }));
}

// A site with an engine that talks to simulated panels.
struct RunningEngine {
  explicit RunningEngine(const Timings& timings = inAHurry(),
                         DatabaseAlias::Engine engine = TestDatabase::usualEngine())
      : timings(timings), database(engine) {
    database->insert("ALRMSYS", {{"SYSTEMNO", 1}, {"LIVESYSTEM", true}, {"POLLRATE", 5}});
    site.session.GlobalSystemLive = true;
    site.session.OperatorName = "Ann";
  }
  ~RunningEngine() { stop(communications); }

  void addUdpPort(int number) { database->insert("PORTS", udpPort(number)); }
  // The COM number is the port's, its device the line's.
  void addSerialPort(int number, const sim::SerialLine& line, CommsMode mode = CommsMode::Direct) {
    devices[number] = line.path();
    database->insert(
        "PORTS",
        {{"SYSTEMNO", 1}, {"DEVICENO", number}, {"COMMSMODE", int(mode)}, {"COMMSPORT", number - 1}, {"BAUDRATE", 9}});
  }
  void addPanel(int number, int port, DialStyle style, Row fields = {}) {
    Row row{{"SYSTEMNO", 1}, {"DROVANTEERNO", number}, {"PORT", port}, {"MODE", int(style)}, {"NODETYPE", 2}};
    row.merge(fields);
    database->insert("DROVA", row);
  }

  // Event types in the order of their arrival, those of the suite itself as minus their kind.
  QList<int> events() {
    QList<int> types;
    for (const Row& event : database->rows("ALARM", {1}))
      types.prepend(event.integer("INTERNAL") ? -event.integer("DATA2") : event.integer("DATA1"));
    return types;
  }

  // Logged in, told what it is, and nothing left to do.
  bool isSettled(int panel) {
    return comesTrue([=, this] {
      const auto found = communications.FindDrova(panel);
      return found && found->onLine && found->build > 0 && site.queue.count(1) == 0;
    });
  }

  // The lines of the failed commands list.
  QStringList failed() const { return shell.said.filter(QRegularExpression("^failed: ")); }

  const Timings timings;
  std::map<int, QString> devices;  // of COM numbers
  TestDatabase database;
  ToldShell shell;
  TDataModule1 site{*database, shell};
  EngineOptions options{
      .ownAddress = QHostAddress::LocalHost,
      .comDevice = [this](int com) { return devices[com]; },
      .timings = timings,
  };
  TCommunications communications{site, options};
};
