#pragma once

#include "reportlib/dialogs/SelectionDialog.h"

// Chooses the region of the muster list, or of the user location report.
class TMusterDlg : public SelectionDialog {
  Q_OBJECT

 public:
  // In the run's `more`; the region is nothing for "All". The run's `from` is the time from which a passage counts.
  static constexpr const char *kRegion = "REGION", *kRegionName = "REGIONNAME", *kOutside = "OUTSIDE",
                              *kWithoutRegion0 = "WITHOUTREGION0", *kSilence = "SILENCE";

  TMusterDlg(Workspace& workspace, const ReportRun& preset, bool UserLocationMode);

  static QDateTime seenSince(const QDateTime& now, int minutes);

 private:
  QString silence() const;
  void addRegions(bool withAll);
  void addTimeAndSide();
};
