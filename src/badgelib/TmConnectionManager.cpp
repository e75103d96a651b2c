/*
 * Connects the card designer, the card preview and the card data with the host that asked for
 * them. The constructors of the derived classes set data_; when that fails it stays null, and the
 * calls that need it return without a word. BadgeEditorFrm is set only while a designer is open.
 * News for the host collects in news_ and is handed over by tellHost(), which a timer runs once
 * control is back in the event loop.
 */
#include "badgelib/TmConnectionManager.h"

#include <QMdiArea>
#include <QMdiSubWindow>

#include "badgelib/cards/CardPages.h"
#include "badgelib/cards/LayoutFile.h"
#include "badgelib/cards/WholeContent.h"
#include "badgelib/data/TMorvaDataModule.h"
#include "badgelib/data/TZeltDataModule.h"
#include "badgelib/designer/TBadgeEditorFrm.h"
#include "core/site/TDataModule1.h"
#include "windows/program/Box.h"

namespace {

// Raising alone doesn't restore a minimised window, so that comes first. A window inside an MDI
// area is activated through the area, any other one by itself.
void bringForward(QWidget* window) {
  if (window->isMinimized()) window->showNormal();
  window->raise();
  if (auto* frame = qobject_cast<QMdiSubWindow*>(window))
    frame->mdiArea()->setActiveSubWindow(frame);
  else
    window->activateWindow();
}

}  // namespace

// The cast gives null for no workspace, and for one that is no widget.
TmConnectionManager::TmConnectionManager(Workspace* App) : workspace_(App), windows_(dynamic_cast<QWidget*>(App)) {}

TmConnectionManager::~TmConnectionManager() = default;

// Errors end here, so that none reaches the host. A damaged database is reported to the shell if
// there is a workspace; everything else gets a message box. Only std::exception is caught:
// anything else thrown by a step would end the program.
void TmConnectionManager::guarded(const std::function<void()>& step) noexcept try {
  step();
} catch (const std::exception& error) {
  const auto* ofDatabase = dynamic_cast<const DatabaseError*>(&error);
  if (workspace_ && ofDatabase && ofDatabase->kind() == DatabaseError::Kind::Damaged)
    return workspace_->site().shell.DatabaseCorrupt(error.what());
  showBox(windows_.mainWindow(), QMessageBox::Critical, error.what());
}

// One designer at a time: spec and SystemNo count when the window is created, and a later call
// only brings it forward.
void TmConnectionManager::DisplayCardEditor(int SystemNo, const DesignerSpec& spec) {
  if (!data_) return;
  if (!BadgeEditorFrm) {
    // Must come before the designer is created, or the active window taken for the host's could be
    // the designer itself.
    noteHostWindow();
    auto* window = new TBadgeEditorFrm(spec, *data_, SystemNo, windows_, [this](const auto& step) { guarded(step); });
    QObject::connect(&window->designer(), &TQRBadgeEditor::OnSaveReport, &windows_,
                     [this, window] { DoCallback(BadgeExports::kLayoutSaved, window->designer().fileName()); });
    // The exchange clears the pointer and lets the news of the closing out only once, even if the
    // signal should come again.
    QObject::connect(window, &TBadgeEditorFrm::closed, &windows_, [this, window] {
      window->discard();
      if (std::exchange(BadgeEditorFrm, nullptr)) DoCallback(BadgeExports::kEditorClosed, {});
    });
    BadgeEditorFrm = window;
    // What show() returns may be a frame around the designer, and it is this that bringForward()
    // has to get.
    editorFrame_ = windows_.show(window);
  }
  bringForward(editorFrame_);
}

CardLayout TmConnectionManager::LoadCardLayout(const QString& fileName) {
  if (!QFile::exists(fileName)) throw CardError("Could not find required Card Format file.");
  try {
    return readLayout(fileName);
  } catch (const CardError& error) {
    throw CardError(QString("Card Format File could not be loaded: ") + error.what());
  }
}

// Works from the user to the card file of the department, then to the layout and the preview. A
// missing link throws a CardError. User 41 of system 3 is named "3.41" in the messages.
void TmConnectionManager::IssueCard(int SystemNo, int UserNo) {
  if (!data_) return;
  const QString who = QString("%1.%2").arg(SystemNo).arg(UserNo);
  const std::optional<Row> user = data_->FindUser(SystemNo, UserNo);
  if (!user) throw CardError(QString("ERROR issuing card: user %1 does not exist.").arg(who));
  const QString file = data_->GetCardFile(SystemNo, *user);
  if (file.isEmpty())
    throw CardError(QString("ERROR issuing card: User %1 has an invalid department\n\n"
                            "A card is printed with the Card File of the user's department (Admin, Department).")
                        .arg(who));
  windows_.preview(cardJob(LoadCardLayout(file), *user, QFileInfo(file).fileName()));
}

// The main program has already asked whether to save the layout; for a client the designer asks now.
void TmConnectionManager::CloseAllWindows() {
  if (BadgeEditorFrm && workspace_) BadgeEditorFrm->discard();
  windows_.closeAll();
}

// Needs an open designer. A name without a file starts a new layout under that path.
void TmConnectionManager::EditCard(const QString& name) {
  if (!BadgeEditorFrm) return;
  TQRBadgeEditor& designer = BadgeEditorFrm->designer();
  const QString path = designer.pathOf(name);
  bringForward(editorFrame_);
  QFile::exists(path) ? designer.LoadFromFile(path) : designer.newLayout(path);
}

void TmConnectionManager::NewCard() {
  if (BadgeEditorFrm) BadgeEditorFrm->designer().newLayout();
}

void TmConnectionManager::SetCardFile(const QString& name) {
  if (data_) data_->SetCardFile(name);
}

// A client doesn't say which window is its own.
void TmConnectionManager::noteHostWindow() {
  if (!hostWindow_) hostWindow_ = windows_.mainWindow() ? windows_.mainWindow() : QApplication::activeWindow();
}

// When the designer is at rest again, since the host may answer by closing it, or by ending the library.
void TmConnectionManager::DoCallback(int code, const QString& data) {
  // Kept as UTF-8 bytes, since the callback takes a plain char pointer, which must stay valid
  // until the call.
  news_.emplaceBack(code, data.toUtf8());
  // Bound to windows_, so the timer does nothing if the manager has gone before it fires.
  QTimer::singleShot(0, &windows_, [this] { tellHost(); });
}

void TmConnectionManager::tellHost() {
  // Everything needed is moved into locals first: a callback may destroy this manager, and no
  // member is touched after the loop has begun. Emptying news_ beforehand also keeps a nested call
  // from telling the same news twice. Without a callback the news is dropped. The QPointer turns
  // null if the host's window is deleted meanwhile.
  const auto callback = callback_;
  const QPointer<QWidget> host = hostWindow_;
  const auto news = std::exchange(news_, {});
  if (!callback || news.isEmpty()) return;
  for (const auto& [code, data] : news) callback(code, data.constData());
  if (host) bringForward(host);
}

TmMorvaConnectionManager::TmMorvaConnectionManager(Workspace* App) : TmConnectionManager(App) {
  // A failure is shown at once and leaves a manager without data, instead of making the
  // construction fail.
  guarded([&] {
    if (!App) throw CardError("Error initialising the Card dll DB: the program has no site.");
    data_ = std::make_unique<TMorvaDataModule>(App->site().database);
  });
}

TmZeltConnectionManager::TmZeltConnectionManager(Workspace* App, const QString& client) : TmConnectionManager(App) {
  // Only a CardError leaves a manager without data. Any other exception leaves the constructor,
  // and then no manager is installed.
  try {
    data_ = std::make_unique<TZeltDataModule>();
  } catch (const CardError& error) {
    showBox(
        nullptr, QMessageBox::Critical,
        "Error initialising the " + client + " Card dll DB\r\nNo card writing functions will work.\r\n" + error.what());
  }
}

void TmZeltConnectionManager::ReadyForEditPreview() {
  if (BadgeEditorFrm) BadgeEditorFrm->BadgeEditPreviewReport();
}
