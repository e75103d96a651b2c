#include "tools/dbpacker/PackWindow.h"

#include <QActionGroup>
#include <QMenuBar>
#include <QProgressBar>
#include <QStatusBar>
#include <QTreeWidget>
#include <numeric>

#include "machine/DatabaseAliases.h"
#include "tools/common/HelpTopics.h"
#include "tools/common/LogView.h"
#include "tools/dbpacker/TableList.h"
#include "windows/EscapeKey.h"
#include "windows/WithinScreen.h"
#include "windows/program/Help.h"
#include "windows/widgets/Buttons.h"

namespace {

constexpr int kWatchEvery = 200;  // milliseconds
const QString kRule(60, '=');
const QString kWholeFile =
    "The file is packed as a whole. The checks only choose the tables that \"Before\" and \"After\" count.";

QString now() {
  return QDateTime::currentDateTime().toString("dd/MM/yyyy HH:mm:ss");
}

void T_About(QWidget* parent) {
  QMessageBox::about(parent, "About", "MORVA Paradox Packing Tool.\nVersion 1.0");
}

}  // namespace

PackWindow::PackWindow()
    : aliases_(new QTreeWidget),
      tables_(new TableList),
      logs_(new QTabWidget),
      progressLog_(new LogView),
      errorLog_(new LogView),
      gauge_(new QProgressBar) {
  setWindowTitle("MORVA Pack Tables");
  offerHelp(this, kPackHelp);
  closedByEscape(this);
  addMenus();
  layOut();
  connect(aliases_, &QTreeWidget::currentItemChanged, this, &PackWindow::chooseAlias);
  connect(tables_, &TableList::checksChanged, this, &PackWindow::showChecked);
  connect(start_, &QPushButton::clicked, this, &PackWindow::start);
  connect(stop_, &QPushButton::clicked, this, &PackWindow::stop);
  connect(&measuring_, &LongJob::finished, this, &PackWindow::measured);
  connect(&packing_, &LongJob::finished, this, &PackWindow::finished);
  connect(&watchCopy_, &QTimer::timeout, this, [this] {
    if (const qint64 copied = QFileInfo(copy_).size(); copied > 0 && bytesInUse_ > 0) {
      gauge_->setMaximum(100);
      gauge_->setValue(int(std::min<qint64>(100, 100 * copied / bytesInUse_)));
    }
  });
  fillAliases();
}

void PackWindow::addMenus() {
  using View = TableList::View;
  QMenu* menu = menuBar()->addMenu("&View");
  auto* views = new QActionGroup(this);
  for (const auto& [caption, style] : {std::pair{"&Icon", View::Icon},
                                       {"&Small Icon", View::SmallIcon},
                                       {"&List", View::List},
                                       {"&Report", View::Report}}) {
    QAction* item = views->addAction(menu->addAction(caption, this, [this, view = style] { tables_->setView(view); }));
    item->setCheckable(true);
    item->setChecked(style == View::Report);
  }
  menuBar()->addMenu("&Help")->addAction("&About", this, [this] { T_About(this); });
}

void PackWindow::layOut() {
  aliases_->setHeaderHidden(true);
  note_->setWordWrap(true);
  logs_->addTab(progressLog_, "Progress");
  logs_->addTab(errorLog_, "Error Log");
  QPushButton* closing = pushButton("&Close", this, [this] { close(); });
  auto* row = new QHBoxLayout;
  row->addWidget(gauge_, 1);
  for (QPushButton* button : {start_, stop_, closing}) row->addWidget(button);

  setCentralWidget(new QWidget);
  auto* grid = new QGridLayout(centralWidget());
  grid->addWidget(aliases_, 0, 0, 3, 1);
  grid->addWidget(tables_, 0, 1);
  grid->addWidget(note_, 1, 1);
  grid->addWidget(logs_, 2, 1);
  grid->addLayout(row, 3, 0, 1, 2);
  grid->setColumnStretch(0, 1);
  grid->setColumnStretch(1, 4);
  grid->setRowStretch(0, 3);
  grid->setRowStretch(2, 2);
  for (QLabel* panel : {before_, after_, selected_, errors_}) statusBar()->addWidget(panel, 1);
  resizeWithinScreen(*this, {880, 600});
}

void PackWindow::fillAliases() {
  auto* root = new QTreeWidgetItem(aliases_, {"Databases"});
  root->setExpanded(true);
  QTreeWidgetItem* chosen = root;
  const QString site = siteAlias();
  for (const QString& name : aliasNames()) {
    auto* node = new QTreeWidgetItem(root, {name});
    if (name.compare(site, Qt::CaseInsensitive) == 0) chosen = node;
  }
  aliases_->setCurrentItem(chosen);
}

void PackWindow::chooseAlias() {
  const QTreeWidgetItem* node = aliases_->currentItem();
  alias_ = node && node->parent() ? findAlias(node->text(0)) : std::nullopt;
  isPackable_ = false;
  tables_->fill({}, {});
  note_->setText(alias_ ? "Reading the sizes..." : "Choose a database.");
  if (alias_)
    measuring_.start(*alias_, [this, alias = *alias_](LongJob::Worker& worker) {
      worker.post([this, alias, sizes = TPack::measure(worker, alias)] {
        if (!alias_) return;
        tables_->fill(alias.database, sizes);
        bytesInUse_ = std::accumulate(sizes.begin(), sizes.end(), qint64(0));
      });
    });
  showState();
}

void PackWindow::measured(const LongJob::Outcome& outcome) {
  isPackable_ = alias_ && outcome.succeeded();
  if (alias_) note_->setText(outcome.error ? outcome.error->message() : kWholeFile);
  showState();
}

void PackWindow::start() {
  progressLog_->clear();
  errorLog_->clear();
  logs_->setCurrentWidget(progressLog_);
  errors_->setText("Errors : 0");
  showChecked();
  progressLog_->add("Packing Started : " + now());
  progressLog_->add(kRule);
  packing_.start(*alias_, [this, alias = *alias_](LongJob::Worker& worker) {
    const TPack::Packed packed = TPack::Execute(worker, alias, [&](const QString& copy) {
      worker.post([this, copy] {
        copy_ = copy;
        watchCopy_.start(kWatchEvery);
      });
    });
    worker.post([this, packed] { showPacked(packed); });
    worker.post([this, sizes = TPack::measure(worker, alias)] { tables_->setSizes(sizes); });
  });
  showState();
}

void PackWindow::stop() {
  progressLog_->add("Terminating Pack...");
  packing_.cancel();
  stop_->setEnabled(false);
}

void PackWindow::showPacked(const TPack::Packed& packed) {
  progressLog_->add("   " + alias_->database);
  progressLog_->add(QString("The file had %1 bytes, and has %2 bytes now.").arg(packed.before).arg(packed.after));
}

void PackWindow::finished(const LongJob::Outcome& outcome) {
  watchCopy_.stop();
  if (outcome.error) {
    errorLog_->add(outcome.error->message() + " : " + QFileInfo(alias_->database).fileName());
    errors_->setText("Errors : 1");
    logs_->setCurrentWidget(errorLog_);
  }
  progressLog_->add(kRule);
  progressLog_->add("Packing Finished : " + now());
  after_->setText(QString("After : %1 bytes").arg(tables_->checkedBytes()));
  showState();
}

void PackWindow::showChecked() {
  before_->setText(QString("Before : %1 bytes").arg(tables_->checkedBytes()));
  after_->setText("After : 0 bytes");
  selected_->setText(QString("%1 Files Selected").arg(tables_->checked().size()));
}

void PackWindow::showState() {
  const bool isPacking = packing_.isRunning();
  if (isPacking) progressLog_->setFocus();  // or the keyboard would pass from a grey button to Close
  aliases_->setEnabled(!isPacking);
  tables_->setEnabled(!isPacking);
  start_->setEnabled(isPackable_ && !isPacking);
  stop_->setEnabled(isPacking);
  gauge_->setMaximum(isPacking ? 0 : 100);  // it moves by itself until the copy begins to grow
  gauge_->reset();
}
