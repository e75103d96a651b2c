/*
 * Offers a simulated serial port and, with a modem on it, panels that can be dialled. Bytes read
 * from the pseudo-terminal go to arrived(), which hands them to the panels. The modem stands in
 * between: it passes them on only while it is connected, and otherwise gathers them into commands
 * that it obeys. Its state decides the way in both directions, and timers complete a dialled call
 * and an escape.
 */
#include "panel/SerialLine.h"

#include <fcntl.h>
#include <stdlib.h>
#include <termios.h>
#include <unistd.h>

#include <QFile>
#include <system_error>

namespace sim {

SerialLine::SerialLine() : PanelLine(Wire::Serial) {
  end_ = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
  if (end_ < 0 || grantpt(end_) != 0 || unlockpt(end_) != 0)
    throw std::system_error(errno, std::generic_category(), "No pseudo-terminal");
  path_ = folder_.filePath("line");
  if (!QFile::link(ptsname(end_), path_)) throw std::runtime_error("No link to the pseudo-terminal");
  held_ = open(ptsname(end_), O_RDWR | O_NOCTTY | O_CLOEXEC);
  termios raw{};
  tcgetattr(held_, &raw);
  // Raw mode keeps the terminal from echoing the frames or changing control bytes and line ends in
  // them.
  cfmakeraw(&raw);
  tcsetattr(held_, TCSANOW, &raw);

  readable_ = std::make_unique<QSocketNotifier>(end_, QSocketNotifier::Read);
  connect(readable_.get(), &QSocketNotifier::activated, this, [this] {
    char buffer[4096];
    const ssize_t count = ::read(end_, buffer, sizeof buffer);
    if (count > 0) arrived(QByteArray(buffer, count));
  });
}

SerialLine::~SerialLine() {
  unplug();
}

void SerialLine::unplug() {
  QFile::remove(path_);
  // The notifier goes before the descriptor that it watches is closed. A second call, as by the
  // destructor, finds -1 and closes nothing.
  readable_.reset();
  for (int* end : {&end_, &held_}) {
    if (*end >= 0) ::close(*end);
    *end = -1;
  }
}

void SerialLine::write(const QByteArray& bytes) {
  // What a full line doesn't take is lost, as on a cable.
  if (end_ >= 0 && ::write(end_, bytes.constData(), size_t(bytes.size())) < 0) return;
}

ModemLine::ModemLine() : ModemLine(Timings()) {}

ModemLine::ModemLine(const Timings& timings) : timings_(timings) {
  dialling_.setSingleShot(true);
  connect(&dialling_, &QTimer::timeout, this, [this] {
    state_ = isAnswered_ ? State::Connected : State::Idle;
    if (!isAnswered_) return say("NO CARRIER");
    // X0 gets a bare CONNECT; with another X and the default speed it is CONNECT 9600/ARQ.
    say(results_ == 0 ? "CONNECT" : "CONNECT " + QByteArray::number(speed_) + "/ARQ");
  });
  ringing_.setInterval(timings_.ring);
  connect(&ringing_, &QTimer::timeout, this, [this] { say("RING"); });
  escaping_.setSingleShot(true);
  connect(&escaping_, &QTimer::timeout, this, [this] {
    state_ = State::Escaped;
    say("OK");
  });
  lastByte_.start();
}

void ModemLine::joined(SimulatedPanel& panel) {
  // The panel's answer to the hang-up goes out first.
  connect(&panel, &SimulatedPanel::hungUp, this, &ModemLine::loseCarrier, Qt::QueuedConnection);
}

void ModemLine::ring() {
  if (state_ != State::Idle) return;
  state_ = State::Ringing;
  say("RING");
  ringing_.start();
}

// Goes on as a dialled call does, and so uses up the next of calls_ too.
void ModemLine::answer() {
  ringing_.stop();
  dial();
}

void ModemLine::loseCarrier() {
  if (!isConnected()) return;
  state_ = State::Idle;
  // A pending escape would otherwise put the modem into Escaped, which counts as connected, after
  // the carrier is gone.
  escaping_.stop();
  say("NO CARRIER");
}

void ModemLine::write(const QByteArray& bytes) {
  // In command mode the panels' bytes are dropped, not kept for later.
  if (state_ == State::Connected) SerialLine::write(bytes);
}

void ModemLine::say(const QByteArray& result) {
  SerialLine::write("\r\n" + result + "\r\n");
}

void ModemLine::arrived(const QByteArray& bytes) {
  if (!isOn_) return;
  if (state_ == State::Connected) {
    listenForEscape(bytes);
    receive(bytes);
  } else {
    for (const char character : bytes) type(character);
  }
}

// "+++" with silence around it brings the modem back to its commands.
void ModemLine::listenForEscape(const QByteArray& bytes) {
  // Four bytes are kept so that ++++ or a+++ doesn't match: only three pluses after a silence do,
  // and any byte after them stops the timer.
  burst_ = lastByte_.hasExpired(timings_.guard.count()) ? bytes : (burst_ + bytes).right(4);
  lastByte_.restart();
  escaping_.stop();
  if (burst_ == "+++") escaping_.start(timings_.guard);
}

void ModemLine::type(char character) {
  if (state_ == State::Dialling) {  // any key ends a call that isn't through
    dialling_.stop();
    state_ = State::Idle;
    say("NO CARRIER");
  }
  if (echo_) SerialLine::write(QByteArray(1, character));
  if (character != '\r') {
    typed_ += character;
    return;
  }
  // A modem listens for "AT" and passes over what came before it, such as the rest of a frame after a lost carrier.
  const QByteArray line = std::exchange(typed_, {}).trimmed().toUpper();
  // 7EATH0 is obeyed as ATH0. Without an AT the index is -1 and the whole line goes on, to be
  // answered with ERROR.
  const QByteArray command = line.sliced(std::max<qsizetype>(0, line.lastIndexOf("AT")));
  if (!command.isEmpty()) obey(command);
}

void ModemLine::obey(const QByteArray& command) {
  commands_ += command;
  if (!command.startsWith("AT")) return say("ERROR");
  if (command.startsWith("ATD")) return dial();
  if (command == "ATA") {
    if (state_ != State::Ringing) return say("NO CARRIER");
    return answer();
  }
  if (command.startsWith("ATH")) {
    // No NO CARRIER is told for a call that the computer ends itself; configure() answers the
    // command.
    state_ = State::Idle;
    ringing_.stop();
  }
  configure(command);
}

// An old one, which doesn't know the names of standards.
void ModemLine::configure(const QByteArray& command) {
  if (command.contains("+MS")) return say("ERROR");
  if (command.startsWith("ATZ") || command.contains("&F")) {
    echo_ = true;
    results_ = 4;
  }
  const QByteArray settings = command.startsWith("ATZ") ? stored_ : command;
  // Settings apply before the answer is given, so ATQ1 gets none and ATV0 gets 0.
  if (settings.contains("Q0") || settings.contains("Q1")) isQuiet_ = settings.contains("Q1");
  if (settings.contains("V0") || settings.contains("V1")) usesWords_ = settings.contains("V1");
  if (command.contains("E0") || command.contains("E1")) echo_ = command.contains("E1");
  if (const qsizetype results = command.indexOf('X'); results >= 0) results_ = command.mid(results + 1, 1).toInt();
  if (!isQuiet_) say(usesWords_ ? "OK" : "0");
}

// What its settings don't let it tell, it finds out as with nobody at the other end.
void ModemLine::dial() {
  const Call call = calls_.empty() ? Call::Connects : calls_.front();
  if (!calls_.empty()) calls_.erase(calls_.begin());
  state_ = State::Idle;
  // BUSY takes X3 or more, NO DIALTONE an even X above 0. Under X1 a busy call dials on
  // unanswered, and NO CARRIER comes after giveUp, 50 s by default.
  if (call == Call::Busy && results_ >= 3) return say("BUSY");
  if (call == Call::NoDialTone && results_ % 2 == 0 && results_ > 0) return say("NO DIALTONE");
  if (call == Call::Voice) return say("VOICE");
  if (call == Call::NoCarrier) return say("NO CARRIER");
  state_ = State::Dialling;
  isAnswered_ = call == Call::Connects;
  dialling_.start(isAnswered_ ? timings_.connect : timings_.giveUp);
}

}  // namespace sim
