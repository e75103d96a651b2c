#pragma once

#include "tools/tablerepair/TableRepair.h"

// The findings in a modal window; without any, a box that says so.
void showVerifyReport(QWidget* parent, const std::vector<Finding>& findings);
