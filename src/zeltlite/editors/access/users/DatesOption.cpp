/*
 * Shows a setting of the whole system as a checkbox and starts the downloads that a change calls
 * for. A click only asks; after a yes, store() writes the setting, sets the box and hands the
 * downloads to steps_. If they fail, the finished signal brings up the message.
 */
#include "zeltlite/editors/access/users/DatesOption.h"

#include "core/work/transfers/UserDownloads.h"
#include "windows/editor/EditorWindow.h"

DatesOption::DatesOption(EditorWindow& editor)
    : QCheckBox("Send Start/End Dates to Panels (Drovanteer10 Only)"), editor_(editor), steps_(editor.database()) {
  setToolTip("For all users of this system");
  connect(&steps_, &Steps::finished, this, [this](const LongJob::Outcome& outcome) {
    if (outcome.error)
      editor_.site().shell.showError("Not all users with dates were sent. Download the users to all panels.\n" +
                                     outcome.error->message());
  });
}

void DatesOption::LoadSendStartEndOption() {
  const auto system = editor_.database().find("ALRMSYS", {editor_.site().system()});
  // A missing record and any text but T both leave the box unchecked.
  setChecked(system && system->text("SENDSTARTENDTIMETOPANEL") == "T");
}

// The question waits until the click is over, since the box may be gone after it.
void DatesOption::nextCheckState() {
  // The wanted state is fixed at the click, but the box changes only in store(), so a no leaves it
  // as it was.
  const auto ask = [this, sendsDates = !isChecked()] {
    editor_.attempt([&] {
      const QString what = sendsDates ? "Drovanteer10 panels will keep the start and end dates of users themselves."
                                      : "Users will start and end only while this program talks to their panels.";
      if (editor_.confirm(what + "\nAll users who have dates are downloaded again. Continue?")) store(sendsDates);
    });
  };
  // With this as the context, Qt drops the queued call if the box is destroyed first.
  QMetaObject::invokeMethod(this, ask, Qt::QueuedConnection);
}

void DatesOption::store(bool sendsDates) {
  TDataModule1& site = editor_.site();
  site.database.update("ALRMSYS", {site.system()}, {{"SENDSTARTENDTIMETOPANEL", sendsDates ? "T" : "F"}});
  setChecked(sendsDates);
  // The lambda outlives this call, so the position is kept in a shared_ptr, where it lasts from
  // one step to the next.
  steps_.write([&site, next = std::make_shared<int>(1)] { return downloadNextUserWithDates(site, *next); });
  site.refresh.Send();
}
