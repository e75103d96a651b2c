#pragma once

class TMyDatabase;

// Panels and ports of a system that work over a panel's USB plug. A port row keeps the COM number less one.

bool HasUsbDrova(TMyDatabase& database, int system);
bool OtherUsbDrovaExists(TMyDatabase& database, int system, int panel);  // a system may have one
bool UsbDrovaOnComPort(TMyDatabase& database, int system, int com);

// The system gives the plug a new number whenever it likes.
void UpdateUsbPorts(TMyDatabase& database, int system, int com);
