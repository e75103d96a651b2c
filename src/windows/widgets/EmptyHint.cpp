/*
 * Lays a label over the viewport of a list and shows it while the model has no rows. Signals of
 * the model switch it, and a filter on the viewport makes it follow each resize.
 */
#include "windows/widgets/EmptyHint.h"

#include <QEvent>

EmptyHint::EmptyHint(const QString& text, QAbstractItemView* list) : QLabel(text, list->viewport()), list_(list) {
  constexpr int kMargin = 12;
  setContentsMargins(kMargin, 0, kMargin, 0);
  setWordWrap(true);
  setAlignment(Qt::AlignCenter);
  setAttribute(Qt::WA_TransparentForMouseEvents);
  setForegroundRole(QPalette::PlaceholderText);
  const auto showIfEmpty = [this] { setVisible(list_->model()->rowCount() == 0); };
  // These connections belong to the model that the list has now, so it must be set before the hint
  // is made.
  for (const auto signal : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
    connect(list->model(), signal, this, showIfEmpty);
  connect(list->model(), &QAbstractItemModel::modelReset, this, showIfEmpty);
  list->viewport()->installEventFilter(this);
  setGeometry(list->viewport()->rect());
  showIfEmpty();
}

bool EmptyHint::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::Resize) setGeometry(list_->viewport()->rect());
  return false;
}
