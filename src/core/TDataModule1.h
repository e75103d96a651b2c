#pragma once

#include "core/CommandQueue.h"
#include "core/EventLog.h"
#include "core/PanelModels.h"
#include "core/PendingAlarms.h"
#include "core/Session.h"
#include "core/ShellServices.h"
#include "core/TMorvaPreferences.h"
#include "core/TStdRefreshMsgSender.h"
#include "database/TMyDatabase.h"

// The site as the program knows it: its database and the services that keep it. Made once, handed to all who work on
// it.
struct TDataModule1 {
  TDataModule1(TMyDatabase& database, ShellServices& shell);

  // The current system's shorthand, asked everywhere.
  int system() const { return session.GlobalSystemNo; }
  int GetNodeType(int panel) const { return models.GetNodeType(system(), panel); }
  PanelModel model(int panel) const { return models.model(system(), panel); }
  bool isV8(int panel) const { return model(panel) == PanelModel::V8; }

  TMyDatabase& database;
  ShellServices& shell;
  Session session;
  TMorvaPreferences preferences;
  PanelModels models;
  CommandQueue queue;
  EventLog events;
  PendingAlarms alarms;
  TStdRefreshMsgSender refresh;
};
