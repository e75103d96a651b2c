#pragma once

#include <QWidget>

#include "badgelib/designer/DesignerSpec.h"
#include "badgelib/designer/Draft.h"

class CardView;
class QToolBar;

// The designer: its commands, and the file behind the open layout. Its title is the caption for the window around it.
// What asks a question may return when the designer is gone.
class TQRBadgeEditor : public QWidget {
  Q_OBJECT

 public:
  explicit TQRBadgeEditor(const DesignerSpec& spec);
  ~TQRBadgeEditor() override;

  Draft& draft() { return draft_; }
  const QString& fileName() const { return fileName_; }
  QString pathOf(const QString& name) const { return layoutPath(spec_.folder, name); }

  void newLayout(const QString& fileName = {});  // without a name it gets the first free one, and Save asks
  void LoadFromFile(const QString& fileName);
  bool mayClose();  // asks, and saves

 signals:
  void OnSaveReport();
  void OnPreviewReport();
  void printWanted();
  void setupWanted();

 private:
  QAction* addCommand(const QIcon& icon, const QString& name, const QKeySequence& key, std::function<void()> command);
  void CreateEditorToolbar();
  void createInsertButtons();
  void createZoomButtons();
  void showMenu(QPoint pixel);
  void showState();

  void open();
  void closeLayout();
  bool save(bool asksName);
  QString askFile(bool isToSave);
  QString firstFreeName() const;
  void SetFileName(const QString& name, bool isNew);
  void changeSettings();
  void moveItem(bool isToFront);

  const DesignerSpec& spec_;
  Draft draft_;
  QString fileName_, folder_;
  bool isNew_ = false;      // the name is only a proposal
  bool isWritten_ = false;  // the layout has been in its file
  QToolBar* tools_;
  CardView* view_;
  QList<QAction*> needLayout_;
};
