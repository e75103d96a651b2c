#pragma once

class TMyDatabase;

// Time zone 0 of every panel is "24 Hour Time Zone": always, every day. Adds it where it is missing in a system.
void CreateDefaultTimeZone(TMyDatabase& database, int system);
