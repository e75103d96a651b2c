#pragma once

class TMyDatabase;

// A department with a two-sided card layout, and the simulated buildings' people in it.
void createStaffCards(TMyDatabase& database);
