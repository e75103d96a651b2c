/*
 * Makes a simulated panel or a UDP port fail and compares the engine's trace with what it may
 * tell. The fixture logs a panel in over a serial line, spoils one command and hands back the
 * whole trace as one string. The tests look in it for the reasons of the failure, for the password
 * in each form it could take, and for silence without DebugMode.
 */
#include <gmock/gmock.h>

#include "RunningEngine.h"

namespace {

using sim::Fault;
using testing::HasSubstr;
using testing::Not;

class PortLogTest : public testing::Test {
 protected:
  // The log of a login and of a command that meets every kind of trouble.
  std::string logOfAFailure() {
    engine_.addSerialPort(3, line_);
    engine_.addPanel(2, 3, DialStyle::Direct);
    engine_.communications.start(1);
    EXPECT_TRUE(engine_.isSettled(2));
    constexpr quint8 kAreaControl = 0x02;
    // Set only after the login has settled, and bound to one command, so that the trouble meets
    // the arming of area 4 and not the login.
    panel_.misbehave({.fault = Fault::BadCheckSum, .command = kAreaControl});
    panel_.misbehave({.fault = Fault::Refusal, .times = -1, .command = kAreaControl, .code = RC_CommandFailed});
    engine_.site.queue.AddCommand(
        {.request = RequestType::Arm, .record = RecordType::Area, .panel = 2, .first = 4, .last = 4});
    EXPECT_TRUE(comesTrue([&] { return !engine_.failed().isEmpty(); }));
    return engine_.shell.trace.join('\n').toStdString();
  }

  RunningEngine engine_;
  sim::SerialLine line_;
  sim::SimulatedPanel& panel_ = line_.add({.address = 2});
};

TEST_F(PortLogTest, TellsWhyACommandFailedAndNoPassword) {
  engine_.site.session.DebugMode = true;
  const std::string log = logOfAFailure();
  for (const char* line : {"Add Drovanteer  2", "DrovaNo 2 Address 2", "Port 3: Sending Drova Init : 2",
                           "==> Drova = 2 DevStart = 4 DevEnd = 4", "BAD CRC: ", "<<< TDrova.TimeOut >>>",
                           "TransCount=2", "Nak Received ", "CMDERROR : Command Failed"})
    EXPECT_THAT(log, HasSubstr(line));
  // Each byte carries two digits in swapped order, so a search for the plain digits alone would
  // miss it.
  EXPECT_THAT(log, Not(HasSubstr("85 91 72")));  // the password, as it travels
  EXPECT_THAT(log, Not(HasSubstr("5819273642")));
}

// No datagram leaves this machine from its loopback address.
TEST_F(PortLogTest, TellsOfADatagramThatCouldNotBeSentAndOfTheUserNameAlone) {
  engine_.site.session.DebugMode = true;
  engine_.addUdpPort(1);
  engine_.database->update("PORTS", {1, 1}, {{"IP_ADDRESS", "192.0.2.1"}});
  engine_.addPanel(1, 1, DialStyle::Udp, {{"AUTHENTICATIONMETHOD", 1}, {"USERNAME", "ann"}, {"PASSWORD", "sesame"}});
  engine_.communications.start(1);
  const auto log = [&] { return engine_.shell.trace.join('\n'); };
  ASSERT_TRUE(comesTrue([&] { return log().contains("UDPSocket.SendBuf: "); }));
  EXPECT_THAT(log().toStdString(),
              AllOf(HasSubstr("User Name ann"), Not(HasSubstr("sesame")), Not(HasSubstr("73 65 73"))));
}

// The helper itself expects the command to fail, so an empty trace can't come from a run without
// trouble.
TEST_F(PortLogTest, IsSilentOutsideDebugMode) {
  EXPECT_EQ(logOfAFailure(), "");
}

}  // namespace
