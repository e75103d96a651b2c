#pragma once

#include <memory>
#include <optional>

#include "core/site/queue/CommandQueue.h"
#include "panel/codecs/Codec.h"
#include "panel/codecs/PanelFrame.h"

class TDrova;

// A frame to a panel and the answer that it waits for. A port has one at a time.
struct Exchange {
  enum class Kind { Login, Poll, Command, Firmware };

  Kind kind = Kind::Poll;
  TDrova* panel = nullptr;
  HostFrame frame;
  quint8 sequence = 0;        // UDP
  bool isRepetition = false;  // goes with the sequence byte of the frame before
  bool isHurried = false;     // others wait to be asked, and this one will be asked again
  bool isGarbled = false;     // an answer came that can't be read

  // Of a command from the queue.
  std::optional<QueuedCommand> command;
  std::unique_ptr<TCommandBase> codec;
};
