#pragma once

#include <QElapsedTimer>
#include <QSocketNotifier>
#include <QTemporaryDir>

#include "panel/PanelLine.h"

namespace sim {

// A serial line: a pseudo-terminal whose other end the computer opens by its path.
class SerialLine : public PanelLine {
 public:
  SerialLine();
  ~SerialLine() override;

  QString path() const { return path_; }
  void unplug();  // as a USB plug that is pulled: the computer's end reports errors from then on

 protected:
  void write(const QByteArray& bytes) override;
  virtual void arrived(const QByteArray& bytes) { receive(bytes); }

 private:
  int end_ = -1;
  int held_ = -1;  // the computer's end, kept open so that the line outlives each opening of the port
  QTemporaryDir folder_;
  QString path_;  // not the terminal's own: another program's may get that once this one is unplugged
  std::unique_ptr<QSocketNotifier> readable_;
};

// A modem on the serial line, and panels behind the telephone.
class ModemLine : public SerialLine {
 public:
  enum class Call { Connects, Busy, Voice, NoCarrier, NoDialTone, RingsOnly };
  struct Timings {
    std::chrono::milliseconds connect{15'000};  // from the dialling, or the answering, until both ends agree
    std::chrono::milliseconds giveUp{50'000};   // when nobody is there to agree with
    std::chrono::milliseconds guard{1000};      // silence before and after +++
    std::chrono::milliseconds ring{3000};
  };

  ModemLine();
  explicit ModemLine(const Timings& timings);

  void nextCalls(std::vector<Call> calls) { calls_ = std::move(calls); }  // then every call connects
  void ring();                                                            // a panel calls
  void answer();                                                          // that call, without being told to
  void loseCarrier();
  void setPower(bool isOn) { isOn_ = isOn; }
  void setSpeed(int speed) { speed_ = speed; }                            // that it tells
  void storeSettings(const QByteArray& settings) { stored_ = settings; }  // for ATZ, such as "V0"
  bool isConnected() const { return state_ == State::Connected || state_ == State::Escaped; }
  const QList<QByteArray>& commands() const { return commands_; }  // since the beginning, such as "ATDT5551234"

 protected:
  void arrived(const QByteArray& bytes) override;
  void write(const QByteArray& bytes) override;
  void joined(SimulatedPanel& panel) override;

 private:
  enum class State { Idle, Dialling, Ringing, Connected, Escaped };

  void type(char character);
  void obey(const QByteArray& command);
  void dial();
  void configure(const QByteArray& command);
  void say(const QByteArray& result);
  void listenForEscape(const QByteArray& bytes);

  const Timings timings_;
  State state_ = State::Idle;
  bool isOn_ = true;
  int speed_ = 9600;
  bool echo_ = true;
  int results_ = 4;  // the X of its settings: what it tells of a call
  bool isQuiet_ = false;
  bool usesWords_ = true;
  QByteArray stored_;
  QByteArray typed_;
  QList<QByteArray> commands_;
  std::vector<Call> calls_;
  bool isAnswered_ = false;  // the call that it dials
  QTimer dialling_;
  QTimer ringing_;
  QTimer escaping_;
  QElapsedTimer lastByte_;
  QByteArray burst_;
};

}  // namespace sim
