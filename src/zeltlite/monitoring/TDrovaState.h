#pragma once

#include <QListWidget>
#include <QTimer>

#include "core/site/PanelCommunications.h"

class Workspace;
struct TDataModule1;

// "Active Drovanteers": a line for every panel of the running communications, drawn anew every two seconds.
class TDrovaState : public QListWidget {
  Q_OBJECT

 public:
  explicit TDrovaState(Workspace& workspace);

  void Refresh();

 private:
  Workspace& workspace_;
  QTimer Timer1;
};

// What the line says. The model is the text for the panel's node type; empty when it isn't known.
QString panelStateLine(const PanelState& panel, const QString& model);
