#pragma once

#include <QCheckBox>

#include "database/longwork/Steps.h"

class EditorWindow;

// The system's SENDSTARTENDTIMETOPANEL, in the user editor. It is no field of a user: a click asks, stores it at once,
// and downloads the users who have dates.
class DatesOption : public QCheckBox {
 public:
  explicit DatesOption(EditorWindow& editor);

  void LoadSendStartEndOption();
  void finishDownloads() { steps_.finish(); }  // before the editor closes

 private:
  void nextCheckState() override;
  void store(bool sendsDates);

  EditorWindow& editor_;
  Steps steps_;
};
