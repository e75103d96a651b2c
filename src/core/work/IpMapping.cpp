/*
 * Tells the pass-through interface which panel has which IP address, as text over a serial port.
 * SetSystemRange() decides whether the system needs it, SendIpMapping() picks the port, and a
 * TextForPort writes, waits, closes the port and reports back through timers, so an event loop
 * must run. The callback comes after the port is closed, which leaves the port free for what the
 * caller starts next.
 */
#include "core/work/IpMapping.h"

#include <QDeadlineTimer>
#include <QSerialPort>
#include <QTimer>

#include "core/records/Panels.h"
#include "core/site/TDataModule1.h"
#include "machine/devices/ComPorts.h"

namespace {

constexpr int kBeforeClosing = 250;  // milliseconds
constexpr int kLongestRest = 2000;
constexpr int kGrace = 2000;  // on top of the time that the line needs for the text

Rows passThroughPanels(TMyDatabase& database, int system) {
  Rows found = panels(database, system);
  std::erase_if(found, [&](const Row& panel) {
    return !panel.boolean("QUORVAFLO") || !database.exists("IPCFG", {system, panel.value("DROVANTEERNO")});
  });
  return found;
}

// Lives until it has told how it went.
class TextForPort : public QObject {
 public:
  // Create it with new only, as it deletes itself. Even when the port can't be opened, done is
  // called later from a timer and not from within the constructor.
  TextForPort(const Row& port, const QByteArray& text, int rest, std::function<void(const QString&)> done)
      : rest_(std::clamp(rest, 0, kLongestRest)), done_(std::move(done)) {
    port_.setPortName(comPortDevice(comNumber(port)));
    port_.setBaudRate(baudRate(port));
    if (!port_.open(QIODevice::ReadWrite)) {
      finish(port_.errorString());
      return;
    }
    // The system takes the text faster than the line, and what the line still has to send is lost with the port.
    const auto needed = text.size() * 10'000 / port_.baudRate();
    // At ten bits a byte, 96 bytes at 9600 baud need 100 ms. If the port's buffer is empty after
    // 30 ms, the remaining 70 are still waited for.
    connect(&port_, &QSerialPort::bytesWritten, this, [this, sent = QDeadlineTimer(needed)] {
      if (port_.bytesToWrite() == 0) QTimer::singleShot(int(sent.remainingTime()), this, [this] { finish(); });
    });
    connect(&port_, &QSerialPort::errorOccurred, this, [this] { finish(port_.errorString()); });
    // The last resort when the buffer never empties, in the example after 2100 ms. If finish() has
    // run before, this does nothing.
    QTimer::singleShot(kGrace + needed, this, [this] { finish("The serial port takes no data"); });
    port_.write(text);
  }

 private:
  // Success, error and timeout all end here, and the first one decides the result; isFinished_
  // turns the others away.
  void finish(const QString& error = {}) {
    if (std::exchange(isFinished_, true)) return;
    port_.disconnect(this);
    QTimer::singleShot(kBeforeClosing, this, [this, error] {
      port_.close();
      QTimer::singleShot(rest_, this, [this, error] {
        // The deletion waits for the event loop, so done_ can still be called on the next line.
        deleteLater();
        done_(error);
      });
    });
  }

  QSerialPort port_;
  const int rest_;
  const std::function<void(const QString&)> done_;
  bool isFinished_ = false;
};

}  // namespace

QByteArray ipMapping(TMyDatabase& database, int system) {
  QString text = "\nSTART IPMAPPING\r";
  for (const Row& panel : passThroughPanels(database, system)) {
    const int number = panel.integer("DROVANTEERNO");
    // passThroughPanels() leaves out panels without this record, so value() finds one.
    const Row address = database.find("IPCFG", {system, number}).value();
    QStringList parts;
    for (const char* part : {"DROVANTEER_IP3", "DROVANTEER_IP2", "DROVANTEER_IP1", "DROVANTEER_IP0"})
      parts += address.text(part);
    text += QString("\nAAA=%1,IP=%2\r").arg(number).arg(parts.join('.'));
  }
  return (text + "\nEND IPMAPPING\r").toLatin1();
}

// The first panel with a usable port is enough, since the text names all panels of the system.
// Without such a port done is called before this returns, otherwise later.
void SendIpMapping(TMyDatabase& database, int system, int rest, std::function<void(const QString& error)> done) {
  for (const Row& panel : passThroughPanels(database, system))
    if (const auto port = database.find("PORTS", {system, panel.value("PORT")}); port && comNumber(*port) > 0) {
      new TextForPort(*port, ipMapping(database, system), rest, std::move(done));
      return;
    }
  done("No panel behind the pass-through interface has a serial port");
}

// then() runs in every case: at once if the system isn't live or has no such interface, else after
// the sending, even a failed one, which is only logged. POLLRATE serves as the rest after closing,
// in milliseconds and limited to 2000. The site must outlive the sending.
void SetSystemRange(TDataModule1& site, std::function<void()> then) {
  const auto current = site.database.find("ALRMSYS", {site.system()});
  if (!current || !current->boolean("LIVESYSTEM") || !current->boolean("QUORVAFLO")) return then();
  SendIpMapping(site.database, site.system(), current->integer("POLLRATE"),
                [&site, then = std::move(then)](const QString& error) {
                  if (!error.isEmpty()) site.shell.LogToMessageWindow("IP mapping not sent: " + error);
                  then();
                });
}
