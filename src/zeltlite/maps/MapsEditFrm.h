#pragma once

#include "windows/Workspace.h"
#include "zeltlite/maps/TMapsFrm.h"

class QLineEdit;
class QToolBar;

// Makes the maps of the current system. A map's name and picture wait for "Save"; icons are stored at once.
class MapsEditFrm : public TMapsFrm, public UnsavedWork {
  Q_OBJECT

 public:
  explicit MapsEditFrm(Workspace& workspace);

  bool mayClose() override { return ConfirmSaveMap(); }

 private:
  void createTools();
  QWidget* fields();
  void createIconBar();
  void enableButtons();

  void loaded(bool isVisit) override;
  bool mayLeave() override { return ConfirmSaveMap(); }
  void RefreshMsg() override;
  void openMenu(const TMyShape& icon, QPoint onScreen) override;
  void closeEvent(QCloseEvent* event) override;

  SiteMap& draft();
  void newMap();
  void browse();
  void takePicture(const QString& name);
  bool save();
  void cancel();
  bool ConfirmSaveMap();  // false: it couldn't be saved, or the window is gone
  void offerDeletion();
  void DeleteMap(int id);
  void makeDefault();

  std::optional<AlarmDevice> pick(const IconKind& kind);
  std::optional<AlarmDevice> pickMap();
  bool isRefusedAsSecond(const TMyShape& icon);
  void addIcon(const IconKind& kind);
  QPoint takePlace();
  void changeIcon(const TMyShape& icon);
  bool write(const std::function<void()>& change);

  std::optional<SiteMap> draft_;  // while the map is changed or new
  int visits_ = 0;
  QPoint PlacePoint;  // of the next device icon
  bool PressedOnIcon = false;

  QLineEdit* description_;
  QLineEdit* fileName_;
  QToolBar* iconBar_;
  QAction* new_ = nullptr;
  QAction* save_ = nullptr;
  QAction* cancel_ = nullptr;
  QAction* delete_ = nullptr;
  QAction* default_ = nullptr;
};
