#pragma once

// Arming stations and doors share one row of numbers: the door beside a station has the station's.
constexpr bool isArmingStation(int number) {
  return number <= 16 || (number >= 65 && number <= 80);
}
