/*
 * Passes requests for the card editor, for issuing a card and for closing the windows on to the
 * badge library, the first two only if the workspace allows them.
 */
#include "zeltlite/shell/libraries/BadgeLibrary.h"

#include "core/site/TDataModule1.h"
#include "reports/BadgeExports.h"
#include "windows/Workspace.h"

BadgeLibrary* BadgeLibrary::of(Workspace& workspace) {
  // The result is also nullptr for a window that has no BadgeLibrary as a direct child, so callers
  // must test it.
  const auto* window = dynamic_cast<QObject*>(&workspace);
  return window ? window->findChild<BadgeLibrary*>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

// The library reads the workspace's own database, so it is told no alias.
void BadgeLibrary::DisplayCardEditor() {
  if (!workspace_.allowed(kEditor)) return;
  library_.call<BadgeExports::DisplayCardEditor>("DisplayCardEditor", workspace_.site().system(), "",
                                                 dynamic_cast<QWidget*>(&workspace_));
}

void BadgeLibrary::IssueCard(int user) {
  if (!workspace_.allowed(kIssue)) return;
  library_.call<BadgeExports::IssueCard>("IssueCard", workspace_.site().system(), user, "");
}

void BadgeLibrary::CloseAllWindows() {
  library_.call<BadgeExports::CloseAllWindows>("CloseAllWindows");
}
