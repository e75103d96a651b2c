#pragma once

#include "badgelib/designer/TQRBadgeEditor.h"
#include "windows/Workspace.h"

class PageWindows;
class QLineEdit;

// The window around the designer: whose card it shows, previews and prints.
class TBadgeEditorFrm : public QWidget, public UnsavedWork {
  Q_OBJECT

 public:
  // Runs a step, and tells what it throws.
  using Guard = std::function<void(const std::function<void()>&)>;

  TBadgeEditorFrm(const DesignerSpec& spec, TDataModuleBase& data, int SystemNo, PageWindows& windows, Guard guard);

  TQRBadgeEditor& designer() { return *designer_; }
  void BadgeEditPreviewReport();
  void discard();  // the next closing asks nothing

  bool mayClose() override { return isDiscarded_ || designer_->mayClose(); }
  QSize sizeHint() const override { return {760, 760}; }

 signals:
  void closed();

 protected:
  void closeEvent(QCloseEvent* event) override;

 private:
  std::optional<Row> chosenUser();
  void showUser();
  struct PageJob job();

  TDataModuleBase& data_;
  const int system_;
  PageWindows& windows_;
  const Guard guard_;
  TQRBadgeEditor* designer_;
  QLineEdit* EUserNo;
  class QLabel* name_;
  bool isDiscarded_ = false;
};
