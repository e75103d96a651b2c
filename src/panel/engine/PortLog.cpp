/*
 * Turns what happens on one port into lines for the debug window. The port reports each step of an
 * Exchange, from sending() and sent() to received() and answered() or timedOut(), and its kind
 * decides which lines appear. Frames are shown in hex unless their command byte is in kSecret;
 * then only the command and a length are written. Where texts are built here, isOn() is asked
 * first to spare the work, and refused() relies on answered() having done so.
 */
#include "panel/engine/PortLog.h"

#include <algorithm>

#include "core/site/ShellServices.h"
#include "panel/engine/TDrova.h"

namespace {

// Logins, readers, users, security codes and communication options; and the wrappers in which all of them can travel.
constexpr quint8 kSecret[] = {0x01, 0x16, 0x17, 0x1D, 0x37, 0x40, 0x4A, 0x80, 0x7D, 0x7E};
// Counted from the byte after the leading 5e, which isn't part of frame.bytes: the texts put it in
// front themselves.
constexpr int kHeaderBytes = 2;
constexpr int kCrcBytes = 2;

bool isSecret(quint8 command) {
  return std::ranges::find(kSecret, command) != std::end(kSecret);
}

QString hex(const QByteArray& bytes) {
  return QString::fromLatin1(bytes.toHex(' '));
}

// The length is that of the data without the command byte. Command 0x01 with eight bytes gives
// "command 01, 8 bytes not shown".
QString withheld(quint8 command, qsizetype length) {
  return QString("command %1, %2 bytes not shown").arg(command, 2, 16, QChar('0')).arg(length);
}

// Nothing after the header: the command byte that tells a secret may be the damaged one.
QString damaged(const PanelFrame& frame) {
  // The checksum covers all but the last two bytes. It is printed low byte first, so 0x1234
  // appears as "34 12" beside the two bytes that came.
  const quint16 crc = panelCrc(frame.bytes.chopped(kCrcBytes));
  return "BAD CRC: Recv 5e " + hex(frame.bytes.left(kHeaderBytes)) +
         QString::asprintf(" ... Expected %2.2x %2.2x, Got ", crc & 0xFF, crc >> 8) + hex(frame.bytes.right(kCrcBytes));
}

QString whoLogsIn(const TDrova& panel) {
  return QString("DrovaNo %1 Address %2").arg(panel.number).arg(panel.address) +
         (panel.loginName.isEmpty() ? "" : " User Name " + panel.loginName);
}

// The start is passed separately because goesOn() names the place where a command continues. One
// for 1 to 50 that goes on at 17 is logged with DevStart = 17 DevEnd = 50.
QString named(const QueuedCommand& command, int first) {
  return command.describe() +
         QString(" ==> Drova = %1 DevStart = %2 DevEnd = %3").arg(command.panel).arg(first).arg(command.last);
}

QString counted(const QueuedCommand& command) {
  return QString("FCmdID=%1, TransCount=%2").arg(command.id).arg(command.sends);
}

}  // namespace

// The debug window has two channels for all ports.
void PortLog::write(Level level, const QString& text) const {
  // Odd ports go to channel 1 and even ones to channel 2, so ports 1 and 3 share a channel. The
  // port number in the line keeps them apart.
  const QString line = QTime::currentTime().toString("hh:mm:ss.zzz") + QString(" Port %1: ").arg(port_) + text;
  shell_.DebugLog(port_ % 2 == 1 ? 1 : 2, level, line);
  shell_.AddLine(line);
}

void PortLog::added(const TDrova& panel) const {
  if (!isOn()) return;
  (*this)("TPort.AddDrova: Drova = %1", panel.number);
  write(Frames, QString("Add Drovanteer  %1 ").arg(panel.number) + panel.dialTime.toString("dd/MM/yyyy hh:mm:ss"));
}

void PortLog::opened(const Row& port, int com) const {
  if (!isOn()) return;
  if (CommsMode(port.integer("COMMSMODE")) == CommsMode::Udp)
    (*this)("Using UDP/IP: Port %1, Address %2", port.text("IP_PORT"), port.text("IP_ADDRESS"));
  else
    (*this)("PortNo %1 CommsNo %2 InitStr %3", port_, com, port.text("MODEMINIT"));
}

// Written from the intention, before any bytes are known; sent() adds those.
void PortLog::sending(const Exchange& exchange, bool isUdp) const {
  if (!isOn()) return;
  const QString panel = QString::number(exchange.panel->number);
  switch (exchange.kind) {
    case Exchange::Kind::Login:
      write(Steps, whoLogsIn(*exchange.panel));
      write(Frames, "Sending Drova Init : " + panel);
      if (!isUdp) write(Frames, "Send 5E 5E 5E 5E 5E 5E");
      return;
    case Exchange::Kind::Poll:
      write(Polls, "Poll Drova " + panel);
      if (exchange.frame.type == MessageType::Heartbeat) write(Polls, "!!!!!heartbeat - TPollObj.Poll!!!!!!");
      return;
    case Exchange::Kind::Command:
      // An exchange of this kind must have its command set, since the optional is read without a
      // test.
      write(Steps, "build cmd - " + counted(*exchange.command));
      return write(Steps, "CMD: " + named(*exchange.command, exchange.command->first));
    // No step is named for firmware; its frames still show up through sent().
    case Exchange::Kind::Firmware:
      return;
  }
}

void PortLog::sent(const HostFrame& frame, const QByteArray& wire) const {
  if (!isOn()) return;
  const bool isData = frame.type == MessageType::Data;
  // A data frame counts its payload and one byte more: five bytes of payload give 2 + 5 + 1 = 8.
  // Other frames count as 2.
  const qsizetype size = kHeaderBytes + (isData ? frame.payload.size() + 1 : 0);
  // A data frame must have a payload, as its first byte is the command. For the other types 0
  // stands in, which isn't in kSecret, so they are shown in full.
  const quint8 command = isData ? quint8(frame.payload.at(0)) : 0;
  write(Frames, QString("Send to Port %1, Drova %2 - size %3").arg(port_).arg(frame.panel).arg(size));
  write(Frames, "Buffer " + (isSecret(command) ? withheld(command, frame.payload.size() - 1) : hex(wire)) +
                    (frame.acknowledge ? "  Ack" : ""));
}

void PortLog::received(const PanelFrame& frame) const {
  if (!isOn()) return;
  // Must come before the test for secrets, which would rely on a command byte that may be damaged.
  if (!frame.intact) return write(Steps, damaged(frame));
  write(Frames,
        "Recv " + (isSecret(frame.command) ? withheld(frame.command, frame.data.size()) : "5e " + hex(frame.bytes)));
}

void PortLog::answered(const Exchange& exchange, const PanelFrame& frame) const {
  // Frames with data are passed over here, since received() has logged them. A login that is
  // accepted leaves no line either.
  if (!isOn() || frame.code == RC_Data) return;
  const int panel = exchange.panel->number;
  if (exchange.kind == Exchange::Kind::Login) {
    if (frame.code == RC_ImmediateRetry || frame.code == RC_Reconnect)
      (*this)("DrovaNo %1 refuses the login ############# got a NACK ################", panel);
    return;
  }
  // Comes before the return for polls, so that this answer is noted for polls and commands alike.
  if (frame.code == RC_Reconnect) (*this)("IssueConnectionPoll for %1 is true", panel);
  if (exchange.kind == Exchange::Kind::Poll) return;
  frame.code == RC_Ack ? write(Steps, "Ack Received ") : refused(frame.code);
}

void PortLog::refused(quint8 code) const {
  write(Steps, "Nak Received ");
  (*this)("*****TDrovaCmd.ProcessNak : %1", int(code));
  // RC_Reconnect gets no reason of its own below, because answered() has already written one.
  if (code == RC_BufferFull)
    write(Steps, "NACK : buffer full------------------------");
  else if (code == RC_ImmediateRetry)
    write(Steps, "NACK : Drovanteer Immediate Retry----------------------");
  else if (code != RC_Reconnect)
    write(Steps, "CMDERROR : Processing NAK where ppp > 2");
}

void PortLog::timedOut(const Exchange& exchange) const {
  const TDrova& panel = *exchange.panel;
  (*this)("DrovaNo %1 <<< TDrova.TimeOut >>>", panel.number);
  // Reads the flag as it is now, so the panel must have been declared silent before this call for
  // the line to appear.
  if (panel.isSilent) (*this)("DrovaNo %1 Drovanteer Off Line", panel.number);
}

void PortLog::hasNothingToSend(const QueuedCommand& command) const {
  if (!isOn()) return;
  // An UploadComplete command carries nothing for the panel, so finding nothing to send is
  // expected and isn't logged as an error.
  const bool isMarker = command.request == RequestType::UploadComplete;
  write(Steps, "CMD: " + named(command, command.first));
  write(Steps, isMarker ? "Deleting RT_ULComplete Command" : "CMDERROR : Setting a null command : Stream.Size <= 2");
}

void PortLog::waitsForRetry(const QueuedCommand& command) const {
  if (isOn()) write(Steps, "retry wait - " + counted(command));
}

void PortLog::goesOn(const QueuedCommand& command, int next) const {
  if (isOn()) write(Steps, "Reloading Cmd Que: " + named(command, next));
}

void PortLog::failed(const QueuedCommand& command, const QString& why) const {
  if (isOn()) write(Steps, "CMDERROR : " + why + " : " + named(command, command.first));
}
