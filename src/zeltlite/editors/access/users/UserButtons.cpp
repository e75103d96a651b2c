/*
 * Builds a row of buttons that lead from the user on show to a dialog, a report program, other
 * windows and card issuing. A constant table describes the buttons: caption, function to call, and
 * the right and program it depends on. The constructor makes one button per table entry, and
 * setUser later greys or frees them for the current user. A click tests the entry again, has
 * pending changes settled where the entry asks for it, and then calls the function with the stored
 * user number.
 */
#include "zeltlite/editors/access/users/UserButtons.h"

#include <QHBoxLayout>
#include <QPushButton>

#include "core/work/launchhistoryreport.h"
#include "machine/programs/Programs.h"
#include "windows/editor/EditorWindow.h"
#include "zeltlite/editors/access/users/TE_CrdJnlFrm.h"
#include "zeltlite/shell/dialogs/TE_LstDoor.h"
#include "zeltlite/shell/libraries/BadgeLibrary.h"

namespace {

// A user who isn't found becomes an empty row, so he gets the same message as one without a door
// time.
void showLastDoor(EditorWindow& editor, int number) {
  const Row user = editor.database().find("USERS", {editor.site().system(), number}).value_or(Row());
  if (user.isNothing("LSTDR_TIME")) return editor.inform("This user hasn't been seen at a door yet.");
  auto* details = new TE_LstDoor({.panel = user.integer("LST_DROVA"),
                                  .panelText = user.text("LST_DROVASTR"),
                                  .door = user.integer("LST_DOOR"),
                                  .doorText = user.text("LST_DOORSTR"),
                                  .time = user.dateTime("LSTDR_TIME").toString("dd/MM/yyyy HH:mm:ss"),
                                  .region = user.integer("LSTDR_REGION"),
                                  .regionText = user.text("LST_REGIONSTR")},
                                 editor.window());
  // open() returns at once and the dialog outlives this function, so it has to delete itself when
  // it is closed.
  details->setAttribute(Qt::WA_DeleteOnClose);
  details->open();
}

void showHistory(EditorWindow& editor, int user) {
  launchhistoryreport(editor.site(), HistoryOf::User, {user});
}

void showJournal(EditorWindow& editor, int user) {
  // If the window doesn't open, or is of another class, the cast gives null and there is nothing
  // to narrow to the user.
  if (auto* journal = dynamic_cast<TE_CrdJnlFrm*>(editor.workspace().open("TE_CrdJnlFrm"))) journal->showUser(user);
}

void issueCard(EditorWindow& editor, int user) {
  if (BadgeLibrary* badges = BadgeLibrary::of(editor.workspace())) badges->IssueCard(user);
}

// The user number is ignored: the report opens without being narrowed to him. The parameter is
// there to fit the signature of Lead::follow.
void showAlbum(EditorWindow& editor, int) {
  editor.workspace().open("DoUserMug_Report");
}

struct Lead {
  const char* text;
  void (*follow)(EditorWindow& editor, int user);
  const char* right = nullptr;  // a window or menu item
  const char* program = nullptr;
  bool needsSavedUser = false;  // it makes something of what is stored

  // A right or program that is left null sets no condition. "Last Door" has neither and is
  // therefore open to everyone, while "History" needs both its right and its program.
  bool isOpen(const Workspace& workspace) const {
    return (!right || workspace.allowed(right)) && (!program || hasProgram(program));
  }
};

// The order here is the order on screen, and setUser pairs buttons with entries by index. Both
// loops therefore have to run over this same table.
const Lead kLeads[] = {
    {"Last Door", showLastDoor},
    {"History", showHistory, "Custom1", "histview"},
    {"Journal", showJournal, "TE_CrdJnlFrm"},
    {.text = "Issue Card", .follow = issueCard, .right = BadgeLibrary::kIssue, .needsSavedUser = true},
    {"Photo Album", showAlbum, "DoUserMug_Report"},
};

}  // namespace

UserButtons::UserButtons(EditorWindow& editor, const std::function<void()>& settleChanges) : editor_(editor) {
  auto* row = new QHBoxLayout(this);
  row->setContentsMargins({});
  for (const Lead& lead : kLeads) {
    row->addWidget(buttons_.emplace_back(new QPushButton(lead.text)));
    // The entry may be captured by reference because the table lives as long as the program.
    // settleChanges is captured as a copy, since the constructor's argument may be gone by the
    // time of a click.
    const auto follow = [this, &lead, settleChanges] {
      // Tested again at the click, because the grey state dates from the last setUser.
      if (!lead.isOpen(editor_.workspace())) return;
      editor_.attempt([&] {
        // Settling comes first, so that the function finds the stored user up to date. An
        // exception from it skips the function, and user_ is read afterwards, so a number set
        // while settling is the one used.
        if (lead.needsSavedUser) settleChanges();
        lead.follow(editor_, user_);
      });
    };
    connect(buttons_.back(), &QPushButton::clicked, this, follow);
  }
  row->addStretch(1);
}

void UserButtons::setUser(int user) {
  user_ = user;
  // Until the first call of setUser the buttons keep Qt's default and are enabled, though user_ is
  // 0.
  for (size_t i = 0; i < buttons_.size(); ++i)
    buttons_[i]->setEnabled(user != 0 && kLeads[i].isOpen(editor_.workspace()));
}
