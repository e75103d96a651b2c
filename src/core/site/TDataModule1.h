#pragma once

#include "core/records/PanelModels.h"
#include "core/records/RememberedRows.h"
#include "core/site/Session.h"
#include "core/site/ShellServices.h"
#include "core/site/TMorvaPreferences.h"
#include "core/site/TStdRefreshMsgSender.h"
#include "core/site/events/EventLog.h"
#include "core/site/events/PendingAlarms.h"
#include "core/site/queue/CommandQueue.h"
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

  // Tells the operator when it isn't so. The panel is what was typed for one.
  bool CheckDrovanteerExists(int system, const QString& panel);

  TMyDatabase& database;
  ShellServices& shell;
  Session session;
  TMorvaPreferences preferences;
  PanelModels models;
  RememberedRows remembered;
  CommandQueue queue;
  EventLog events;
  TStdRefreshMsgSender refresh;
  PendingAlarms alarms;
};
