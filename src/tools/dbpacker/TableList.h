#pragma once

#include <QStackedWidget>
#include <QStandardItemModel>

#include "tools/dbpacker/TPack.h"

class QListView;
class QTreeView;

// The tables of one database file, each with a check, in one of four views.
class TableList : public QStackedWidget {
  Q_OBJECT

 public:
  enum class View { Icon, SmallIcon, List, Report };

  TableList();

  void fill(const QString& file, const TPack::Sizes& sizes);  // all of them checked
  void setSizes(const TPack::Sizes& sizes);
  void setView(View view);

  QStringList checked() const;
  qint64 checkedBytes() const;

 signals:
  void checksChanged();

 private:
  void checkAll(Qt::CheckState state);

  QStandardItemModel tables_;
  QTreeView* report_;
  QListView* icons_;
};
