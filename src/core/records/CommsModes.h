#pragma once

// How a port reaches its panels: the COMMSMODE of its record.
enum class CommsMode { None, Direct, Modem, CardProgrammer, Udp, Usb };

// How a panel is reached: the MODE of its record.
enum class DialStyle { None, Direct, MultiRing, CallBack, Udp, Usb };
constexpr bool isDialled(DialStyle style) {
  return style == DialStyle::MultiRing || style == DialStyle::CallBack;
}
