#pragma once

#include <vector>

#include "windows/WindowRegistry.h"
#include "windows/control/ControlKind.h"

extern const ControlKind TCommand_Area;
extern const ControlKind TCommand_AutomationZone;
extern const ControlKind TCommand_DGP;
extern const ControlKind TCommand_Door;
extern const ControlKind TCommand_Input;
extern const ControlKind TCommand_Lift;
extern const ControlKind TCommand_RAS;
extern const ControlKind TCommand_Relay;
extern const ControlKind TCmd_Drovanteer;

// A control window for each of these.
std::vector<WindowSpec> controlWindows();

// Whether the operator may give such devices commands.
bool mayControl(const Workspace& workspace, RecordType type);
