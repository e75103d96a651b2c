#pragma once

#include <QWidget>
#include <map>

#include "core/site/TMorvaPreferences.h"

class QComboBox;
class Workspace;

// "Morva Preferences": one control for each preference, named after its key.
class TPreferencesForm : public QWidget {
  Q_OBJECT

 public:
  static constexpr int kHelp = 66;

  explicit TPreferencesForm(Workspace& workspace);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  QWidget* createPage(int page);
  bool validate();
  bool refuse(const QString& key, const QString& why);
  void OKClick();

  Workspace& workspace_;
  TMorvaPreferences shown_;  // as they were when the dialog opened
  std::map<QString, QWidget*> controls_;
};
