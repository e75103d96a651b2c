/*
 * Plays the device's side of a firmware transfer: a start empties the image and names the version
 * for the slot that isn't running, numbered blocks fill the image, and an end sets the status told
 * afterwards. Installing makes the other slot the running one, unless it is to fail, and queues
 * statuses that later requests take one by one. The first byte of a request chooses the step.
 */
#include "panel/FirmwareSlots.h"

#include "base/ByteReader.h"
#include "base/ByteWriter.h"

namespace sim {
namespace {

enum Request : quint8 {
  Start = 0x06,
  Block = 0x07,
  End = 0x08,
  TellStatus = 0x0D,
  Upgrade = 0x0E,
  Rollback = 0x0F,
  TellVersions = 0x10,
};

constexpr quint8 kFirmware = 0x51;
constexpr quint8 kVersionReply = 0x24;
constexpr int kVersionBytes = 12;

}  // namespace

FirmwareSlots::FirmwareSlots(QByteArray version) : versions_{version.leftJustified(kVersionBytes, '\0', true), {}} {
  // A version with a dot differs in the other slot, so a switch shows: 4.3 becomes 4.03.
  versions_[1] = QByteArray(versions_[0]).replace('.', ".0").left(kVersionBytes);
}

PanelFrame FirmwareSlots::version() const {
  return {.code = PanelFrame::Data, .command = kVersionReply, .data = '\0' + running()};
}

PanelFrame FirmwareSlots::answer(const QByteArray& data) {
  switch (data.isEmpty() ? 0 : data[0]) {
    case Start:
      versions_[1 - active_] = data.sliced(1).leftJustified(kVersionBytes, '\0', true);
      image_.clear();
      blocks_ = 0;
      inOrder_ = true;
      statuses_ = {Idle};
      return {};
    case Block:
      return takeBlock(data.sliced(1));
    case End:
      statuses_ = {inOrder_ && !image_.isEmpty() ? verdict : Damaged};
      return {};
    case TellStatus:
      return tellStatus();
    case Upgrade:
      return install(outcome);
    case Rollback:
      return install(RolledBack);
    case TellVersions:
      return {.code = PanelFrame::Data,
              .command = kFirmware,
              .data = ByteWriter().byte(TellVersions).bytes(versions_[0]).bytes(versions_[1]).byte(active_).data()};
  }
  return {.code = PanelFrame::Undefined};
}

// A block that comes again, since its answer was lost, counts once.
PanelFrame FirmwareSlots::takeBlock(const QByteArray& block) {
  ByteReader reader(block);
  const int number = reader.word().value_or(0);
  // Numbers are 16 bits wide, so block 65536 comes as 0. Without the check of blocks_, an opening
  // 0 would pass as a repetition.
  if (number == (blocks_ & 0xFFFF) && blocks_ > 0) return {};
  const QByteArrayView bytes = reader.rest();
  if (number != ((blocks_ + 1) & 0xFFFF) || bytes.isEmpty()) {
    inOrder_ = false;
    return {.code = PanelFrame::CommandFailed};
  }
  ++blocks_;
  image_ += bytes;
  return {};
}

PanelFrame FirmwareSlots::install(Status status) {
  if (status != Failed) active_ = 1 - active_;
  // With two stale statuses after Verified, the device tells Verified, Verified, Upgrading,
  // Upgraded.
  statuses_ = std::deque(size_t(staleStatuses), statuses_.front());
  statuses_.insert(statuses_.end(), {Upgrading, status});
  restart();
  return {};
}

PanelFrame FirmwareSlots::tellStatus() {
  const Status told = statuses_.front();
  // The last one stays, so front() always has a status to tell.
  if (statuses_.size() > 1) statuses_.pop_front();
  return {.code = PanelFrame::Data,
          .command = kFirmware,
          .data = QByteArray{}.append(TellStatus).append('\0').append(char(told))};
}

}  // namespace sim
