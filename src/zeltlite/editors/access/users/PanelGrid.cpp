/*
 * Shows PanelRows as a table and turns keys, double clicks and the right mouse button into edits
 * or into pickWanted. The delegate notes the editor it opens in edit_, through which finishEdit
 * and dropEdit can commit or close it from outside. A model reset clears the current cell and the
 * selection, so keepPlace notes them before it and restorePlace looks them up again after it.
 */
#include "zeltlite/editors/access/users/PanelGrid.h"

#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include "core/records/UserAccess.h"
#include "windows/lists/RowTable.h"
#include "windows/widgets/EmptyHint.h"
#include "windows/widgets/OneLine.h"

namespace {

constexpr int kWidths[PanelRows::kColumns] = {200, 160, 160, 160, 80, 85, 180, 75};

class CellEdits : public QStyledItemDelegate {
 public:
  // The reference is to the grid's own edit_. Being a QPointer, it turns null by itself when the
  // view deletes the editor.
  CellEdits(QPointer<QWidget>& open, QObject* parent) : QStyledItemDelegate(parent), open_(open) {}

  QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& cell) const override {
    return open_ = cell.column() == PanelRows::Status ? createStatuses(parent) : createEdit(parent, cell.column());
  }
  void setEditorData(QWidget* editor, const QModelIndex& cell) const override {
    auto* statuses = qobject_cast<QComboBox*>(editor);
    if (!statuses) return QStyledItemDelegate::setEditorData(editor, cell);
    statuses->setCurrentIndex(statuses->findData(cell.data(Qt::EditRole).toInt()));
  }
  // A number that was merely looked at must not be written back: PanelRows::setData takes even an
  // equal site code or card number as newly typed, and that would replace raw data typed before.
  void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& cell) const override {
    if (auto* statuses = qobject_cast<QComboBox*>(editor))
      model->setData(cell, statuses->currentData());
    else if (static_cast<QLineEdit*>(editor)->isModified())
      QStyledItemDelegate::setModelData(editor, model, cell);
  }

 private:
  static QWidget* createStatuses(QWidget* parent) {
    using enum CardStatus;
    auto* statuses = new QComboBox(parent);
    for (const CardStatus status : {Active, InValid, Disabled, Void, Lost, Expired})
      statuses->addItem(cardStatusName(status), int(status));
    return statuses;
  }
  // A group goes up to 255: 199 fits the third branch and 249 the second, while 256 fits none. A
  // card number has at most nine digits after its zeros, which fits an int. Empty text matches
  // each pattern, so a cell can be cleared.
  static QWidget* createEdit(QWidget* parent, int column) {
    // Cards often have zeros printed before their number, and desk readers type them.
    const char* pattern = PanelRows::groupOf(column)     ? "(25[0-5]|2[0-4][0-9]|1?[0-9]{0,2})"
                          : column == PanelRows::RawData ? "[0-9.]{0,30}"
                                                         : "0*[0-9]{0,9}";
    auto* edit = new QLineEdit(parent);
    edit->setFrame(false);
    edit->setValidator(new OneLine(QRegularExpression(pattern), edit));
    return edit;
  }

  QPointer<QWidget>& open_;
};

}  // namespace

PanelGrid::PanelGrid(TDataModule1& site) : rows_(new PanelRows(site, this)) {
  setModel(rows_);
  setItemDelegate(new CellEdits(edit_, this));
  setEditTriggers(AnyKeyPressed | DoubleClicked);
  // With this on, the base class would move through the cells itself when focusNextPrevChild wants
  // to leave the grid at the end of a row.
  setTabKeyNavigation(false);
  setWordWrap(false);
  verticalHeader()->hide();
  verticalHeader()->setDefaultSectionSize(lineHeight() + 4);
  horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
  horizontalHeader()->setHighlightSections(false);
  for (int column = 0; column < PanelRows::kColumns; ++column) {
    setColumnWidth(column, kWidths[column]);
    if (PanelRows::groupOf(column)) horizontalHeader()->setSectionResizeMode(column, QHeaderView::Stretch);
  }
  new EmptyHint("This system has no Drovanteer yet.", this);
  // setModel has already connected the view's own reset, and slots run in the order of their
  // connection, so restorePlace comes after the view has been cleared.
  connect(rows_, &PanelRows::modelAboutToBeReset, this, &PanelGrid::keepPlace);
  connect(rows_, &PanelRows::modelReset, this, &PanelGrid::restorePlace);
}

// Panel numbers are kept because rows move: if panel 2 of panels 1 to 5 is deleted, a cell on
// panel 5 goes from row 4 to row 3. The current cell must come first, as restorePlace takes the
// front one for it.
void PanelGrid::keepPlace() {
  kept_.clear();
  if (rows_->rowCount() == 0) return;
  for (const QModelIndex& cell : QModelIndexList{currentIndex()} + selectedIndexes())
    kept_.push_back({cell.isValid() ? rows_->panelNumber(cell.row()) : 0, cell.column()});
}

// Another workplace may add, rename or delete a panel. The next key is still meant for the same one.
void PanelGrid::restorePlace() {
  // Nothing is kept if there were no rows before, as on the first load.
  if (kept_.empty()) return setCurrentIndex(rows_->index(0, PanelRows::AlarmGroup));
  const auto indexOf = [this](const Cell& cell) { return rows_->index(rows_->rowOf(cell.panel), cell.column); };
  selectionModel()->setCurrentIndex(indexOf(kept_.front()), QItemSelectionModel::NoUpdate);
  for (const Cell& cell : kept_) selectionModel()->select(indexOf(cell), QItemSelectionModel::Select);
}

QSize PanelGrid::sizeHint() const {
  const int around = 2 * frameWidth() + verticalScrollBar()->sizeHint().width();
  return {std::accumulate(std::begin(kWidths), std::end(kWidths), around), 8 * lineHeight()};
}

int PanelGrid::currentPanel() const {
  return currentIndex().isValid() ? rows_->panelNumber(currentIndex().row()) : 0;
}

// The current one always counts.
std::vector<int> PanelGrid::selectedRows() const {
  std::vector<int> selected;
  for (int row = 0; row < rows_->rowCount(); ++row)
    if (row == currentIndex().row() || selectionModel()->rowIntersectsSelection(row)) selected.push_back(row);
  return selected;
}

void PanelGrid::goTo(int panel, const QString& field) {
  selectionModel()->setCurrentIndex(rows_->index(rows_->rowOf(panel), PanelRows::columnOf(field)),
                                    QItemSelectionModel::ClearAndSelect);
}

// The commit has to come first, since closing with NoHint discards the typed text.
void PanelGrid::finishEdit() {
  if (isTypedInto() && edit_) commitData(edit_);
  dropEdit();
}

void PanelGrid::dropEdit() {
  if (isTypedInto() && edit_) closeEditor(edit_, QAbstractItemDelegate::NoHint);
}

// Delete passes a null value, which empties a group or card field but which setData ignores for a
// status. Paste opens the editor and hands it the event, so the pasted text meets the same
// validator as typed text.
void PanelGrid::keyPressEvent(QKeyEvent* event) {
  const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (isTypedInto() || !currentIndex().isValid())
    QTableView::keyPressEvent(event);
  else if (event->key() == Qt::Key_Delete)
    rows_->setData(currentIndex(), {});
  else if (isEnter)
    edit(currentIndex(), AllEditTriggers, nullptr);
  else if (event->matches(QKeySequence::Paste))
    edit(currentIndex(), AnyKeyPressed, event);
  else
    QTableView::keyPressEvent(event);
}

// Tab goes through the cells of a row and then on, or the next number would be typed onto a button.
bool PanelGrid::focusNextPrevChild(bool next) {
  // The focus leaves the grid at both ends of a row: forward from Status there is no further
  // column, and back from AlarmGroup comes Panel, which can't be edited.
  const QModelIndex cell = currentIndex().siblingAtColumn(currentIndex().column() + (next ? 1 : -1));
  if (!cell.isValid() || cell.column() == PanelRows::Panel) return QTableView::focusNextPrevChild(next);
  setCurrentIndex(cell);
  return true;
}

void PanelGrid::mouseDoubleClickEvent(QMouseEvent* event) {
  if (PanelRows::groupOf(indexAt(event->pos()).column()))
    emit pickWanted();
  else
    QTableView::mouseDoubleClickEvent(event);
}

// The position of the event isn't needed: a right click has made its cell current, and the menu
// key means the current cell anyway.
void PanelGrid::contextMenuEvent(QContextMenuEvent*) {
  if (PanelRows::groupOf(currentIndex().column())) emit pickWanted();
}
