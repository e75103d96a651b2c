#pragma once

#include "backupkeeper/jobs/json/JsonItems.h"

// What each record of a panel becomes in the JSON export. The names are the document's, misspelt ones included.
namespace json {

// Devices.
Group AddArea();
Group AddAreaGroup();
Group AddInput();
Group AddRas();
Group AddDgp();
Group AddRelay();
Group AddMacroLogic();
Group AddDgpMacroLogic();
Group AddDoor();
Group AddFloor();
Group AddLift();
Group AddRegion();
Group AddAutomationZone();

// Options.
Group AddSystemOptions();
Group AddTimers();
Group AddAutoArmDisarm();
Group AddUserCategory();
Group AddAreaLink();
Group AddInputShunt();
Group AddEventDescription();
Group AddSummaryEvents();
Group AddPrinter();
Group AddTextWord();

// The panel itself, and how it communicates.
Group AddPanelRecord();
Group AddCommHardware();
Group AddCommPath();
Group AddV8Ethernet();
Group AddV8Comms();

// Groups and schedules.
Group AddAlarmGroup();
Group AddDoorGroup();
Group AddFloorGroup();
Group AddPanelTimeZone();
Group AddSoftTimeZone();
Group AddHoliday();
Group AddHolidayType();

}  // namespace json
