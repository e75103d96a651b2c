#pragma once

// How a port reaches its panels: COMMSMODE of PORTS.
struct CommsMode {
  enum { None, Direct, Modem, CardProgrammer, Udp, Usb };
};

// How a panel is reached: MODE of DROVA.
struct PanelMode {
  enum { None, Direct, MultiRing, CallBack, Udp, Usb };
};
