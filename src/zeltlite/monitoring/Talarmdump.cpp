/*
 * Fills a grid with the ALARM records of the site's system, a column per field, goes to the given
 * event, and sends edits and deletions straight to the database under the row's SYSTEMNO and
 * ALARMNUMBER.
 */
#include "zeltlite/monitoring/Talarmdump.h"

#include <QShortcut>
#include <QVBoxLayout>

#include "core/site/TDataModule1.h"
#include "windows/dialogs/Questions.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/Buttons.h"

Talarmdump::Talarmdump(TDataModule1& site, int event, QWidget* parent) : QDialog(parent) {
  setWindowTitle("Dialog");
  setAttribute(Qt::WA_DeleteOnClose);
  resize(900, 400);

  TFlushTable events(site.database, "ALARM");
  events.setRange({site.system()});
  std::vector<RowColumn> columns;
  // A field of width 41 gets 300, one of width 40 still 150.
  for (const FieldSchema& field : events.table().fields)
    columns.push_back({field.name, field.name, field.width > 40 ? 300 : 150});
  auto* grid = new RowTable(events, columns);
  grid->setStore([&site](const Row& row, const QString& field, const QVariant& value) {
    site.database.update("ALARM", {row.value("SYSTEMNO"), row.value("ALARMNUMBER")}, {{field, value}});
  });
  grid->goTo({site.system(), event});
  connect(new QShortcut(QKeySequence("Ctrl+Del"), grid), &QShortcut::activated, this, [&site, grid] {
    const auto row = grid->currentRow();
    if (!row || !confirmed(grid, "Delete record?", Buttons::NoByDefault)) return;
    site.database.remove("ALARM", {row->value("SYSTEMNO"), row->value("ALARMNUMBER")});
    // The deletion went to the database directly, so the grid would otherwise still show the
    // record.
    grid->refresh();
  });

  auto* buttons = dialogButtons(this);
  auto* layout = new QVBoxLayout(this);
  layout->addWidget(grid);
  layout->addWidget(buttons);
}
