/*
 * Asks for region, departments and sorting of the muster or user location report, and for the
 * muster also for a time and a side. The parts built here leave readers with the base dialog; on
 * Print these write the answers into the run's `more` and `from`, or refuse. The regions come from
 * a paged model that keeps one table cursor and reads on as the operator moves down. Print also
 * records why passages may be missing, judged at that moment, and turns the minutes into the clock
 * time from which passages count.
 */
#include "reportlib/dialogs/TMusterDlg.h"

#include <QComboBox>
#include <set>

#include "base/LocalTime.h"
#include "base/Texts.h"
#include "core/records/Panels.h"
#include "core/site/PanelCommunications.h"
#include "core/site/TDataModule1.h"
#include "database/TFlushTable.h"
#include "reportlib/Library.h"
#include "windows/Workspace.h"
#include "windows/lists/PagedRows.h"
#include "windows/widgets/bound/TRadioGroup_M.h"
#include "windows/widgets/bound/TVEdit.h"

namespace {

// A site may have a quarter of a million regions. The first row is "All", without fields, or region 0, which every site
// has.
class RegionTbl : public PagedRows<Row> {
 public:
  RegionTbl(TMyDatabase& database, int system, bool withAll, QObject* parent)
      : PagedRows(kPage, parent), regions_(database, "REGION") {
    regions_.setRange({system});
    Rows first = nextRegions(kPage);  // without any there is nothing to ask for, and no dialog
    // Less than a full page means that the table has ended. It has to be counted before the extra
    // row goes in: 999 regions and "All" make 1000, which would pass for a full page.
    const bool areAll = first.size() < kPage;
    first.insert(first.begin(), withAll ? Row() : Row{{"DEVICENO", 0}});
    replace(std::move(first), true, areAll);
  }

  int columnCount(const QModelIndex&) const override { return 1; }
  QVariant data(const QModelIndex& index, int role) const override {
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::EditRole)) return {};
    const Row& region = row(index.row());
    if (region.isEmpty()) return QString("All");
    // The row made up for region 0 has a number but no panel, and is known by that.
    if (region.isNothing("DROVANTEERNO")) return QString("0 (outside)");
    return QString("%1.%2 : %3").arg(region.text("DROVANTEERNO"), region.text("DEVICENO"), region.text("DESCRIPTION"));
  }

  // Those of all panels' regions that have the number: who is in any of them is listed.
  QString namesAt(int place) const {
    constexpr int kMost = 10;
    QStringList names{row(place).text("DESCRIPTION")};
    for (int other = 0; other < rowCount(); ++other)
      if (row(other).value("DEVICENO") == row(place).value("DEVICENO")) names += row(other).text("DESCRIPTION");
    // Regions without a description drop out here, so "All" gives an empty text. The chosen row's
    // own name goes in first and is met again in the loop, so the duplicates have to go before the
    // names are counted: 12 different ones become ten and "...".
    names.removeAll(QString());
    names.removeDuplicates();
    if (names.size() > kMost) names = names.first(kMost) + QStringList{"..."};
    return names.join(", ");
  }

 private:
  static constexpr int kPage = 1000;

  // The list starts with the system's first region, so nothing can come before it.
  Rows readAbove(int) override { return {}; }
  Rows readBelow(int count) final {
    Rows rows;
    // If reading fails, the rows stay empty and the exception doesn't reach the view that asked
    // for more.
    guarded("loadregions", {}, [&] { rows = nextRegions(count); });
    return rows;
  }
  // Goes on from where the cursor stopped, so the calls have to follow each other in the table's
  // order. Fewer rows than asked for mean that the end is reached.
  Rows nextRegions(int count) {
    Rows rows;
    while (int(rows.size()) < count && regions_.next()) rows.push_back(regions_.row());
    return rows;
  }

  TFlushTable regions_;
};

}  // namespace

TMusterDlg::TMusterDlg(Workspace& workspace, const ReportRun& preset, bool UserLocationMode)
    : SelectionDialog(workspace, UserLocationMode ? "User Location Report" : "Muster Report", preset) {
  setHelpTopic(94);
  addRegions(UserLocationMode);
  addDepartments();
  addSort();
  onPrint([this](ReportRun& run) {
    run.more.set(kSilence, silence());
    return true;
  });
  // Nothing here sets kOutside, kWithoutRegion0 or `from` for the user location report.
  if (UserLocationMode) return;
  setWindowTitle("Muster");
  addTimeAndSide();
}

void TMusterDlg::addRegions(bool withAll) {
  auto* RegionList = new QComboBox;
  // The combo box is the model's parent, so the model and its cursor go when the box does.
  auto* regions = new RegionTbl(workspace().site().database, run().system, withAll, RegionList);
  RegionList->setObjectName("RegionList");
  // Sizing to the contents would measure the rows one by one, which takes long with so many
  // regions.
  RegionList->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
  RegionList->setMinimumContentsLength(32);
  RegionList->setModel(regions);
  // An open list asks for more rows as it is scrolled. Stepping through the closed box with the
  // keys scrolls nothing, so reaching the last loaded row has to fetch the next page.
  connect(RegionList, &QComboBox::currentIndexChanged, regions, [regions](int index) {
    if (index == regions->rowCount() - 1) regions->fetchMore({});
  });
  addRow("&Region Number", RegionList);
  onPrint([=, this](ReportRun& run) {
    if (RegionList->currentIndex() < 0) return refuse(RegionList, "Please select a region.");
    const int chosen = RegionList->currentIndex();
    run.more.set(kRegion, regions->row(chosen).value("DEVICENO")).set(kRegionName, regions->namesAt(chosen));
    return true;
  });
}

// Why passages may not have come in; empty when all panels answer.
QString TMusterDlg::silence() const {
  const TDataModule1& site = workspace().site();
  if (!site.session.GlobalSystemLive) return "This system is not active, so its panels are not watched.";
  if (const QString refusal = workspace().lineRefusal(); !refusal.isEmpty())
    return refusal + " Whether they all answer is not known here.";
  std::set<int> silent, late;
  // Begins with all panels in use and strikes out those that answer. Because erase() gives 1 only
  // for a number still in the set, a panel that isn't in use can't be listed as late either.
  for (const Row& panel : panels(site.database, site.system(), 0, PanelUse::InUse))
    silent.insert(panel.integer("DROVANTEERNO"));
  for (const PanelState& panel : workspace().communications().SaveState())
    if (panel.mode != 0 && panel.onLine && panel.responding && silent.erase(panel.panel) && panel.catchingUp)
      late.insert(panel.panel);
  QStringList reasons;
  if (!workspace().communications().storesEvents()) reasons += "What the panels report can't be stored.";
  if (!silent.empty()) reasons += "Not answering: Drovanteer " + listed(silent) + '.';
  if (!late.empty()) reasons += "Still telling what happened earlier: Drovanteer " + listed(late) + '.';
  return reasons.join(' ');
}

// It opens on everybody inside, who are all that aren't in region 0: in a hurry Print at once is right.
void TMusterDlg::addTimeAndSide() {
  auto* TimeEditBox = new TVEdit;
  TimeEditBox->setObjectName("TimeEditBox");
  TimeEditBox->setFixedWidth(fontMetrics().horizontalAdvance("000000000000"));
  addRow("&Time (mins)", TimeEditBox);

  auto* InOutSelector = new TRadioGroup_M("Process for:", numbered({"Inside Region", "Outside Region"}), 1);
  auto* Region0Selector = new TRadioGroup_M("Region 0 (outside):", numbered({"Include", "Exclude"}), 1);
  auto* both = new QWidget;
  auto* row = new QHBoxLayout(both);
  row->setContentsMargins({});
  for (TRadioGroup_M* selector : {InOutSelector, Region0Selector}) row->addWidget(selector, 1);
  addRow(both);
  // The buttons are found in the order in which they were made, so the last one is "Outside
  // Region". Together with region 0 that means everybody inside.
  QRadioButton* outside = InOutSelector->findChildren<QRadioButton*>().last();
  outside->setChecked(true);
  Region0Selector->setValue(0);
  connect(outside, &QRadioButton::toggled, Region0Selector, &QWidget::setEnabled);

  onPrint([=, this](ReportRun& run) {
    const QString text = TimeEditBox->text().trimmed();
    bool isNumber = true;
    // An empty box counts as 0, which sets no time limit, while "1.5" or "abc" is refused.
    const int minutes = text.isEmpty() ? 0 : text.toInt(&isNumber);
    if (!isNumber || minutes < 0)
      return refuse(TimeEditBox, QString("Invalid time: \"%1\"\nTime is a mandatory field.\nMessage : %2")
                                     .arg(text, isNumber ? "It is less than 0." : "It is not a whole number."));
    run.more.set(kOutside, outside->isChecked()).set(kWithoutRegion0, Region0Selector->value() == 1);
    // Who is inside without a time is everybody there, however long ago he came. No database knows years before 1.
    constexpr int kCentury = 100 * 365 * 24 * 60;
    run.from = minutes > 0 ? seenSince(QDateTime::currentDateTime(), std::min(minutes, kCentury)) : QDateTime();
    return true;
  });
}

// Passages are stored with the time that a clock showed. Where summer time began or ended meanwhile, the earlier of the
// two readings misses nobody.
QDateTime TMusterDlg::seenSince(const QDateTime& now, int minutes) {
  // The LL is needed: 60 times the longest time, 52,560,000 minutes, is 3,153,600,000 and more
  // than an int holds.
  const qint64 seconds = -60LL * minutes;
  // Say the clock went back from 02:00 to 01:00 and now shows 01:30 for the second time. An hour
  // ago it showed 01:30 too, but 01:30 less an hour is 00:30, and that is taken. Where it went
  // forward, the first of the two is the earlier.
  const QDateTime start = std::min(onTheWall(now.addSecs(seconds)), onTheWall(now).addSecs(seconds));
  return localTime(start.date(), start.time());
}
