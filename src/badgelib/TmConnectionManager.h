#pragma once

#include "badgelib/data/TDataModuleBase.h"
#include "badgelib/designer/DesignerSpec.h"
#include "reports/BadgeExports.h"
#include "reports/windows/PageWindows.h"

class TBadgeEditorFrm;

// The library between its installation and DeinstallDLL: the host's data, its callback, and the open windows. Without
// data it does nothing. Its operations throw; `guarded` tells that.
class TmConnectionManager {
 public:
  explicit TmConnectionManager(Workspace* App);
  virtual ~TmConnectionManager();

  void DisplayCardEditor(int SystemNo, const DesignerSpec& spec);
  void IssueCard(int SystemNo, int UserNo);
  void CloseAllWindows();
  void EditCard(const QString& name);
  void NewCard();
  void SetCardFile(const QString& name);
  virtual void ReadyForEditPreview() {}
  void AddCallback(BadgeExports::Callback* Proc) { callback_ = Proc; }

  void guarded(const std::function<void()>& step) noexcept;
  void tellHost();  // what the callback hasn't heard yet

 protected:
  std::unique_ptr<TDataModuleBase> data_;
  QPointer<TBadgeEditorFrm> BadgeEditorFrm;

 private:
  static CardLayout LoadCardLayout(const QString& fileName);
  void DoCallback(int code, const QString& data);
  void noteHostWindow();

  Workspace* const workspace_;
  BadgeExports::Callback* callback_ = nullptr;
  QList<std::pair<int, QByteArray>> news_;
  QPointer<QWidget> editorFrame_, hostWindow_;
  PageWindows windows_;  // goes before the data
};

// The main program's, on the site's tables.
struct TmMorvaConnectionManager : TmConnectionManager {
  explicit TmMorvaConnectionManager(Workspace* App);
};

// The other product's, on its files.
struct TmZeltConnectionManager : TmConnectionManager {
  TmZeltConnectionManager(Workspace* App, const QString& client);
  void ReadyForEditPreview() override;
};
