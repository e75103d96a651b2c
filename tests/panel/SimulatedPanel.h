#pragma once

#include <QDateTime>
#include <QObject>
#include <chrono>
#include <deque>
#include <optional>
#include <vector>

#include "panel/Devices.h"
#include "panel/FirmwareSlots.h"
#include "panel/Records.h"

namespace sim {

struct PanelSettings {
  int address = 1;
  QByteArray route;  // one to five digits when it is reached through other panels
  PanelModel model = PanelModel::Drovanteer10;
  QByteArray code = "5819273642";  // of the security login
  QByteArray user;                 // of the login by name; empty: it isn't offered
  QByteArray password;
  QByteArray version;  // 12 characters; empty: a usual one of the model
};

// What a panel, or the line to it, does wrong.
enum class Fault {
  Deaf,          // the request is lost
  Mute,          // the request is carried out, the answer is lost
  Twice,         // the answer comes twice
  AckFirst,      // data come after an acknowledgement, in a frame of their own
  Slow,          // the answer takes a while
  BadCheckSum,   //
  WrongAddress,  // the answer names the next panel
  OldSequence,   // UDP: the answer belongs to the request before
  InPieces,      // the answer comes in several pieces
  Noise,         // some bytes that mean nothing come before the answer
  Echo,          // the request comes back, then the answer
  Refusal,       // the answer is the code, and nothing is carried out
  EventInstead,  // serial: the oldest event is the answer, and nothing is carried out
};

struct Trouble {
  Fault fault = Fault::Deaf;
  int times = 1;                  // below 0: from now on
  std::optional<quint8> command;  // only requests with this command byte
  QByteArray data = {};           // and data that begin with this
  quint8 code = PanelFrame::BufferFull;
  int pauses = 10;  // of 20 milliseconds before a slow answer
};

// A panel: its login, its events, its records and its devices. It knows bytes, not how they travel.
class SimulatedPanel : public QObject {
  Q_OBJECT

 public:
  explicit SimulatedPanel(PanelSettings settings = {});

  const PanelSettings& settings() const { return settings_; }
  bool isLoggedIn() const { return loggedIn_; }
  bool isCalled(const HostFrame& request) const;

  Records& records() { return records_; }
  Devices& devices() { return devices_; }
  FirmwareSlots& firmware(quint8 node = 0);  // of the panel, or of the device with this node address

  // What it was programmed with, and the state of its devices.
  void save(QDataStream& out) const;
  void load(QDataStream& in);

  // What it puts on the wire for a request, in the pieces that travel by themselves.
  std::vector<QByteArray> answer(const HostFrame& request, Wire wire);

  // An event: type and up to 7 bytes of data, stamped with the present time; or the 12 bytes as they are.
  void report(quint8 type, const QByteArray& data);
  void report(const QByteArray& record);
  int waitingEvents() const { return int(events_.size()); }
  int confirmedEvents() const { return confirmed_; }

  // On UDP a panel speaks by itself, and before any login: its oldest event, until the computer has confirmed it.
  std::optional<QByteArray> eventFrame();

  void misbehave(const Trouble& trouble) { troubles_.push_back(trouble); }
  void behave() { troubles_.clear(); }
  // Without power it answers nothing; then it wants a new login. Records and events outlast that.
  void vanish();
  void comeBack() { powered_ = true; }
  void restart(std::chrono::milliseconds duration);

 signals:
  void heard(const sim::HostFrame& request);
  void reported();  // an event waits to be fetched
  void hungUp();

 private:
  std::optional<Trouble> troubleWith(const HostFrame& request);
  std::optional<PanelFrame> reply(const HostFrame& request, Wire wire);
  PanelFrame oldestEvent();
  void confirm();
  PanelFrame login(const QByteArray& data);
  PanelFrame carryOut(quint8 command, const QByteArray& data, quint8 node = 0);
  PanelFrame passOn(const QByteArray& data);
  PanelFrame upload(const QByteArray& data, quint8 node);
  QByteArray nodeType() const;
  QDateTime now() const;

  const PanelSettings settings_;
  Records records_;
  Devices devices_;
  std::map<quint8, FirmwareSlots> firmware_;
  QByteArray code_;          // of the login: five bytes
  qint64 clockAheadBy_ = 0;  // seconds
  bool powered_ = true;
  bool loggedIn_ = false;
  std::deque<QByteArray> events_;
  bool eventSent_ = false;
  quint8 eventSequence_ = 1;  // UDP
  int confirmed_ = 0;
  std::vector<Trouble> troubles_;
};

}  // namespace sim
