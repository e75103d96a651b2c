#pragma once

#include "windows/editor/EditorWindow.h"

class RecordGrid;

// Descriptions of the panels' event flags, typed into a grid.
class TInstaller_Events : public EditorWindow {
 public:
  explicit TInstaller_Events(Workspace& workspace);

  void New1Click(int panel = 0) override;
  void showRecord(int panel, int number) override;
  bool mayClose() override;

 protected:
  bool finishEdit() override;
  bool isAllowed(EditorCommand command) const override;
  void carryOut(EditorCommand command) override;

 private:
  void insert(int panel);
  void settlePending();
  void post();
  void store(const Row& stored, Row& row);
  void save();
  void remove();
  void transferShown(EditorCommand command);

  RecordGrid* grid_;
};
