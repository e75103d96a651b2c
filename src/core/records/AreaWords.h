#pragma once

#include <QStringList>

// A door's areas, sixteen to a field. V8 panels have the first field alone.
inline constexpr int kAreasOfWord = 16;
inline constexpr int kLastArea = 99;
inline const QStringList kAreaWords{"AREAS",
                                    "AREASPANEL_17_32",
                                    "AREASPANEL_33_48",
                                    "AREASPANEL_49_64",
                                    "AREASPANEL_65_80",
                                    "AREASPANEL_81_96",
                                    "AREASPANEL_97_99"};
