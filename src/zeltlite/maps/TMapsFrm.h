#pragma once

#include <QWidget>

#include "zeltlite/maps/MapView.h"

class QLabel;
class QSplitter;
class QStatusBar;
class RecordTools;
class Workspace;

// What both map windows share: one map of the current system in a view, the buttons that lead to the others, and the
// status bar. MapsViewFrm watches alarms with it, MapsEditFrm makes the maps.
class TMapsFrm : public QWidget {
  Q_OBJECT

 public:
  bool LoadMap(int id);   // false: there is no such map; the operator has been told, and nothing has changed
  void LoadDefaultMap();  // without one, the first
  int mapId() const { return map_ ? map_->id : 0; }
  MapView& view() const { return *view_; }

 protected:
  enum class Step { First, Previous, Next, Last };

  TMapsFrm(Workspace& workspace, int helpTopic, const QString& withoutMaps);

  void addSteps(RecordTools* bar, const QString& label, const std::function<void(Step)>& go);
  void addMapSteps();
  void addHelp();

  void visit(const std::optional<SiteMap>& map);  // from its corner
  void visitFirst();
  void reload();                                       // the same map, as it is stored now
  void showPicture(const QString& name);               // of the picture folder
  QString missingPicture() const { return missing_; }  // the file; empty while there is none to miss
  void setStatus(const QString& text);

  virtual void loaded(bool isVisit) = 0;
  virtual bool mayLeave() { return true; }  // after false the window may be gone
  virtual void RefreshMsg() { reload(); }
  virtual void iconClicked(const TMyShape& icon);
  virtual void openMenu(const TMyShape& icon, QPoint onScreen) = 0;

  Workspace& workspace_;
  TDataModule1& site_;
  SiteMaps maps_;
  std::optional<SiteMap> map_;  // as stored

  RecordTools* tools_;
  QSplitter* middle_;
  MapView* view_;

 private:
  void go(Step step);
  void load(const std::optional<SiteMap>& map);

  int helpTopic_;
  QString withoutMaps_;
  QString missing_;
  QLabel* status_;
  QLabel* fault_;
};
