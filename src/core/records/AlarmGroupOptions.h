#pragma once

inline constexpr int kFixedAlarmGroups = 10;  // 1 to 10 are the same in every panel

// The bits of an alarm group's ALRMGRPFLAGS that rules depend on.
namespace AlarmGroupOption {
inline constexpr int AlarmControl = 1;
inline constexpr int ResetOnly = 2;
inline constexpr int ArmAndResetOnly = 3;
inline constexpr int ForUsers = 5;
inline constexpr int DisarmOnly = 19;

inline constexpr int kCategories = 8;
constexpr int category(int number) {
  return 7 + number;
}
}  // namespace AlarmGroupOption

// What an alarm group may do with an area, as in AREAFLAGS.
namespace AreaRight {
inline constexpr int Arm = 1;
inline constexpr int Disarm = 2;
inline constexpr int Reset = 4;
inline constexpr int Time = 8;
}  // namespace AreaRight
