#include "windows/editor/RecordWindow.h"

#include <QHash>
#include <QWidget>

#include "windows/Workspace.h"
#include "windows/dialogs/Questions.h"

bool OpenEditorByName(Workspace& workspace, const QString& table, int panel) {
  static const QHash<QString, QString> kEditors{
      {"Inputs", "TEd_InputFrm"},        {"TxtWrd", "TE_UTextWordFrm"},
      {"", "TE_UTextWordFrm"},           {"ALRMGRP", "TE_AlarmGrpFrm"},
      {"Drova", "TE_DrovaFrm"},          {"Area", "TE_AreaFrm"},
      {"AreaGroup", "TE_AreaGroupFrm"},  {"Ras", "TE_RasForm"},
      {"RelayMap", "TE_MapRelaysFrm"},   {"DGP", "TE_DGPFrm"},
      {"TimeZone", "TE_TimeZonesFrm"},   {"UsrCat", "TE_UserCatFrm"},
      {"AUTACC", "TE_AutoAccSec"},       {"Arealk", "TE_LnkAreaFrm"},
      {"INPTSHNT", "TE_InputShuntfrm"},  {"SoftTz", "TE_SoftTzFrm"},
      {"MCRLOGIC", "TE_McrLogFrm"},      {"Door", "TE_DoorFrm"},
      {"Region", "TE_regionFrm"},        {"CONTRLR", "TE_DoorCtrlrFrm"},
      {"CONTRLRM", "TE_CtlMcrlogicFrm"}, {"Lifts", "TE_LiftFrm"},
      {"Floor", "TE_FloorFrm"},          {"Ports", "TE_PortFrm"},
      {"Users", "TE_UserFrm"},           {"Department", "TE_DepartmentFrm"},
      {"DoorGrp", "TInstall_DoorGroup"}, {"FloorGrp", "TInstall_FloorGroup"},
      {"AlrmSys", "TE_SystemFrm"},       {"holiday", "TE_HolidaysFrm"},
      {"EvntDsc", "TInstaller_Events"},
  };
  if (!kEditors.contains(table)) showInformation(nullptr, "Unknown Database Table Name: " + table);
  auto* editor = dynamic_cast<RecordWindow*>(workspace.open(kEditors.value(table)));
  if (editor) editor->New1Click(panel);
  return editor != nullptr;
}
