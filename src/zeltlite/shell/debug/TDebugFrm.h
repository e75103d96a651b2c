#pragma once

#include <QWidget>
#include <array>

#include "database/Row.h"

class QLabel;
class QPlainTextEdit;
class QTableWidget;

// The debug window: the lines of two channels in three levels, and the rows of any query.
class TDebugFrm : public QWidget {
  Q_OBJECT

 public:
  explicit TDebugFrm(QWidget* parent = nullptr);

  QSize sizeHint() const override { return {920, 420}; }
  void WriteLine(int channel, int level, const QString& text);
  void ShowQuery(const QString& name, const Rows& rows);

 private:
  std::array<QPlainTextEdit*, 5> memos_;
  QLabel* Label1;
  QTableWidget* DBGrid1;
};
