/*
 * Shows the ALARM records of the current system in a table and keeps up with new ones. Signals of
 * stored events and of changes made elsewhere start a short timer, and its end makes the table
 * look for new rows; a refresh signal reloads it directly. Choosing a row opens the action window
 * on the full record. Rows that hold card data also get a tooltip and a menu to copy it.
 */
#include "zeltlite/monitoring/TEventLogDlg.h"

#include <QClipboard>
#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QHeaderView>
#include <QMenu>
#include <QShortcut>

#include "core/site/TDataModule1.h"
#include "core/work/InputHelp.h"
#include "windows/Workspace.h"
#include "windows/dialogs/TActionFrm.h"
#include "windows/widgets/EmptyHint.h"
#include "zeltlite/monitoring/Talarmdump.h"

namespace {

constexpr int kCardEvent = 75;

TFlushTable events(TDataModule1& site) {
  TFlushTable events(site.database, "ALARM");
  events.setRange({site.system()});
  events.setFields({"ALARMDATE", "ALARMDETAILS", "USERNAME", "COLOR", "DATA1", "DATA2", "DATA3", "DATA4", "DATA5",
                    "DATA6", "DATA7", "DATA8"});
  return events;
}

std::vector<RowColumn> columns() {
  std::vector<RowColumn> columns{
      {"Date", "ALARMDATE", 150}, {"Description", "ALARMDETAILS", 360, true}, {"USERNAME", "USERNAME", 110}};
  // Room for the widest byte value and some space around it, in the application's font.
  const int byteWidth = QFontMetrics(QGuiApplication::font()).horizontalAdvance(" 255  ");
  for (int i = 1; i <= 8; ++i) columns.push_back({QString("D%1").arg(i), QString("DATA%1").arg(i), byteWidth});
  return columns;
}

}  // namespace

TEventLogDlg::TEventLogDlg(Workspace& workspace)
    : RowTable(events(workspace.site()), columns()), workspace_(workspace) {
  setWindowTitle("Event Log");
  resize(614, 253);
  new EmptyHint("Nothing has happened yet.", this);
  TDataModule1& site = workspace.site();
  // Events come in bursts; one look every two seconds shows them all.
  constexpr int kBurst = 2000;
  newEvents_.setSingleShot(true);
  newEvents_.setInterval(kBurst);
  const auto lookSoon = [this] {
    // A running timer isn't started again, or a steady stream of events would put off the look for
    // good. Events after 0, 0.5 and 1.9 seconds are all shown at 2 seconds.
    if (!newEvents_.isActive()) newEvents_.start();
  };
  connect(&site.events, &EventLog::stored, this, lookSoon);
  connect(&site.database, &TMyDatabase::changedElsewhere, this, lookSoon);
  connect(&newEvents_, &QTimer::timeout, this, &RowTable::followNew);
  connect(&site.refresh, &TStdRefreshMsgSender::refresh, this, &RowTable::refresh);
  // Space chooses a row just while the table itself has the focus, so it stays usable elsewhere.
  new QShortcut(Qt::Key_Space, this, this, &RowTable::chooseCurrent, Qt::WidgetShortcut);
  connect(this, &RowTable::chosen, this, [this](const Row& event) {
    TDataModule1& site = workspace_.site();
    // The table loads a few fields only, so the whole record is read again by its key. If it has
    // been deleted meanwhile, the window gets an empty row.
    const Row whole = site.database.find("ALARM", {site.system(), event.integer("ALARMNUMBER")}).value_or(Row());
    auto* action = new TActionFrm(whole, inputHelp(site.database, whole), this);
    action->setAttribute(Qt::WA_DeleteOnClose);
    action->open();
  });
  connect(this, &RowTable::currentRowChanged, this,
          [this] { setToolTip(isCardEvent() ? "Right Click to copy Card Data to Clipboard" : ""); });
}

// False without a current row, which lets contextMenuEvent dereference currentRow() after this
// test.
bool TEventLogDlg::isCardEvent() const {
  const auto event = currentRow();
  return event && event->integer("DATA1") == kCardEvent;
}

void TEventLogDlg::contextMenuEvent(QContextMenuEvent* event) {
  if (!isCardEvent()) return;
  auto* menu = new QMenu(this);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  // The row is copied now, because the current row can change while the menu is open.
  connect(menu->addAction("Copy Card Data"), &QAction::triggered, this, [row = *currentRow()] {
    QStringList data;
    // From DATA8 down to DATA2; DATA1 is left out, as it merely marks the kind of event. Values 1
    // to 7 in DATA2 to DATA8 become "7.6.5.4.3.2.1".
    for (int i = 8; i >= 2; --i) data += QString::number(row.integer(QString("DATA%1").arg(i)));
    QGuiApplication::clipboard()->setText(data.join('.'));
  });
  menu->popup(event->globalPos());
}

// That window changes and deletes events, which not everybody may who reads them.
void TEventLogDlg::keyPressEvent(QKeyEvent* event) {
  // The test for a current row comes last and guards the dereference below. If one condition
  // fails, the key goes on to the table as usual.
  if (event->key() == Qt::Key_D && event->modifiers() == Qt::ControlModifier && workspace_.site().session.DebugMode &&
      workspace_.allowed("SystemCopy1") && currentRow())
    (new Talarmdump(workspace_.site(), currentRow()->integer("ALARMNUMBER"), this))->show();
  else
    RowTable::keyPressEvent(event);
}
