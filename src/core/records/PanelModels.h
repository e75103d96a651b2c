#pragma once

#include <QHash>
#include <QObject>

#include "core/records/PanelModel.h"

class TMyDatabase;

// Which model every panel is, from memory: it is asked for every record. Changes of the panel table count at once, by
// whomever they are made.
class PanelModels : public QObject {
  Q_OBJECT

 public:
  explicit PanelModels(TMyDatabase& database);

  // 2, 0 or 1 (or another number, which counts as V8); 2 for an unknown panel, or when none was ever read.
  int GetNodeType(int system, int panel) const;
  PanelModel model(int system, int panel) const { return modelOfNodeType(GetNodeType(system, panel)); }

 private:
  void load() const;

  TMyDatabase& database_;
  mutable bool current_ = false;
  mutable QHash<std::pair<int, int>, int> nodeTypes_;
};
