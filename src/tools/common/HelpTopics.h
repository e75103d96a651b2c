#pragma once

// The pages of data/help/tools.md.
inline constexpr int kRepairHelp = 1301, kPackHelp = 1302, kPermissionsHelp = 1303, kDeactivatorHelp = 1304,
                     kSharesHelp = 1305, kCardDataHelp = 1306;
