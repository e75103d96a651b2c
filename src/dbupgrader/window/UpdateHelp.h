#pragma once

// The page of data/help/update.md.
inline constexpr int kUpdateHelp = 1500;
