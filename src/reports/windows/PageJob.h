#pragma once

#include <QFileDevice>

#include "database/longwork/LongJob.h"
#include "reports/pages/PageFile.h"

// Pages that are yet to be made, on a thread of their own.
struct PageJob {
  QString title;
  std::optional<DatabaseAlias> database = {};  // the worker's
  std::function<void(LongJob::Worker&, PageFile&)> make = {};
  // Tells the operator why the pages couldn't be made, on the window's thread. Without it a box has the bare message.
  std::function<void(const DatabaseError&)> failed = {};
  QStringList printOptions = {};  // further arguments of lp
  QString withoutPrinter = {};  // told with the reason, before the operator is asked for a printer since there is none
  bool showsWholePage = false;  // at first, in the preview; else its whole width

  void start(LongJob& job, LongJob::Work work) const;
  void tellFailure(const DatabaseError& error, QWidget* parent) const;
  // What is saved tells what the database holds, so it is open to the same people.
  QFileDevice::Permissions permissions() const;
};
